/** What the browser runs for `editor.bench.ts`: the editor alone, with the heaviest project that is allowed. */
import "../src/core/look/look.css";
import { createCADClient } from "../src/cad/cad-client.ts";
import { setupHistory } from "../src/cad/history/history.ts";
import { setupCADTools } from "../src/cad/panel/cad-tools.ts";
import { setupPatternTools } from "../src/cad/patterns/patterns.ts";
import { setupSketch } from "../src/cad/quick-sketch/sketch.ts";
import { encodePositions } from "../src/core/model/mesh-data.ts";
import { defaults } from "../src/core/model/preferences.ts";
import type { Body, ModelComment, ProjectRecord } from "../src/core/model/types.ts";
import { button, byId, input } from "../src/core/platform/elements.ts";
import { raise } from "../src/core/platform/page-events.ts";
import { setupEditor } from "../src/editor/editor.ts";
import { setupComments } from "../src/editor/panels/comments.ts";
import { export3MF } from "../src/exchange/color-3mf-client.ts";
import { exportMeshesToGLB } from "../src/exchange/glb.ts";
import { buildTubeMeshBody } from "../src/mesh/build/tube-body.ts";
import { setupPlaneCut } from "../src/mesh/cut/plane-cut.ts";
import { cutMeshHole } from "../src/mesh/hole/mesh-hole-client.ts";
import { createMeshTools } from "../src/mesh/mesh-tools.ts";
import { sliceInWorker } from "../src/printing/slicer/slicer-client.ts";
import { setupDesktopShell } from "../src/shells/desktop-shell.ts";
import { setupMobileEditor } from "../src/shells/mobile-editor.ts";

// Visible only for the frames: drawing without a graphics card would cost more than everything that is measured.
const editor = setupEditor({
  // The callbacks do nothing and the settings are the defaults, so neither saving nor messages
  // count in the measurements.
  toast() {},
  getSettings: () => defaults,
  onChange() {},
  createCADClient,
  writers: { export3MF, exportMeshesToGLB, slice: sliceInWorker },
  tools: {
    ...{ setupCADTools, setupHistory, setupPatternTools, setupSketch, cutMeshHole, setupPlaneCut, buildTubeMeshBody },
    ...createMeshTools({ loadWith: (_, load) => load, projectId: () => "", saved: async () => {} }),
  },
});
// This script runs in place of the app's own start, so the screens are switched here by hand.
for (const id of ["app", "editor-screen", "editor-content"]) byId(id).hidden = false;
for (const id of ["boot", "editor-no-project"]) byId(id).hidden = true;

const KINDS = ["box", "cylinder", "sphere", "cone"] as const;
const common = { rot: [0, 0, 0], color: "#63b5a0" } as const;
/**
 * Parts 10 wide stand 14 apart in rows of 15, so they never touch: part 16 is a box at x = -86, z
 * = -76. The cast only satisfies the type of `KINDS`; the index runs from 0 to 3.
 */
const primitive = (_: unknown, i: number): Body => ({
  ...common,
  id: `${i}`,
  type: KINDS[(i % 4) as 0],
  name: `Díl ${i}`,
  size: [10, 10, 10],
  pos: [(i % 15) * 14 - 100, 5, Math.floor(i / 15) * 14 - 90],
});

/** A globe of this many triangles. */
function globe(triangles: number): Body {
  // Two triangles fill one square of the grid. For 200,000 triangles this gives 317 rings, whose
  // 100,489 squares are enough for the 100,000 needed; the last few stay empty.
  const rings = Math.ceil(Math.sqrt(triangles / 2));
  const corner = (i: number, j: number) => {
    const [around, down] = [(i / rings) * 2 * Math.PI, (j / rings) * Math.PI];
    return [Math.sin(down) * Math.cos(around), Math.cos(down), Math.sin(down) * Math.sin(around)].map((x) => x / 2);
  };
  const corners = new Float32Array(triangles * 9);
  for (let t = 0; t < triangles; t++) {
    // Triangles 2q and 2q + 1 share square q. Triangle 635 belongs to square 317, so i = 1 and j =
    // 0, and being odd it takes the half with the corner (i, j + 1).
    const [i, j] = [Math.floor(t / 2 / rings), Math.floor(t / 2) % rings];
    const last = t % 2 ? [corner(i + 1, j + 1), corner(i, j + 1)] : [corner(i + 1, j), corner(i + 1, j + 1)];
    corners.set([...corner(i, j), ...last.flat()], t * 9);
  }
  const mesh = { encoding: "float32-le", triangles, positions: encodePositions(corners) } as const;
  return {
    ...common,
    id: `globe ${triangles}`,
    type: "mesh",
    name: "Globus",
    size: [50, 50, 50],
    pos: [0, 60, 0],
    mesh,
  };
}

/** Shows 200 parts, and with `heavy` 300,000 triangles of meshes among them. */
function load(heavy: boolean, edges: boolean) {
  // The globes count among the 200 parts: the heavy project has 198 primitives and two globes.
  const meshes = heavy ? [globe(200_000), globe(100_000)] : [];
  editor.load([...Array.from({ length: 200 - meshes.length }, primitive), ...meshes]);
  raise("trelmo:view-set", { edges });
}

/**
 * Shared by `select` and `recolor` and never reset, so a run goes on where the last one stopped
 * instead of repeating its choices.
 */
let step = 0;
function select(times: number) {
  const rows = document.querySelectorAll<HTMLElement>("#objects .object");
  // 37 and 198 have no common divisor, so 198 clicks in a row reach 198 different rows: 0, 37, 74
  // and so on, with 24 after 185.
  for (let i = 0; i < times; i++) rows[(step++ * 37) % 198]?.click();
}
function recolor(times: number) {
  const color = input("color");
  for (let i = 0; i < times; i++) {
    // Runs from #000010 to #000089, always six digits, and differs from the colour set just
    // before. Assigning a value fires no event, hence the one sent by hand.
    color.value = `#0000${10 + (step++ % 80)}`;
    color.dispatchEvent(new Event("change"));
  }
}

/** Shows 200 parts with their sizes and 300 comments, from another side in every frame; the triangles are not drawn. */
function turn(frames: number) {
  const { drawElements, drawArrays } = WebGL2RenderingContext.prototype;
  const waiting: FrameRequestCallback[] = [];
  const later = window.requestAnimationFrame;
  // Replaced before the editor becomes visible, so that its first frame already lands in `waiting`
  // and draws no triangles.
  Object.assign(WebGL2RenderingContext.prototype, { drawElements() {}, drawArrays() {} });
  window.requestAnimationFrame = (draw) => waiting.push(draw);
  editor.setVisible(true);
  comments.toggle(true);
  for (let i = 0; i < frames; i++) {
    button(i % 2 ? "iso" : "front").click();
    // Takes out the frames asked for so far. A callback that asks for another frame puts it into
    // the emptied list for the next round; without the splice such a callback would keep this loop
    // running forever.
    for (const draw of waiting.splice(0)) draw(performance.now());
  }
  comments.toggle(false);
  editor.setVisible(false);
  // Put back only after the editor is hidden, so that a frame requested while hiding doesn't reach
  // the browser.
  window.requestAnimationFrame = later;
  Object.assign(WebGL2RenderingContext.prototype, { drawElements, drawArrays });
}
const pinned = Array.from(
  { length: 300 },
  (_, i): ModelComment => ({ id: `${i}`, text: "Zesílit", pos: [(i % 20) * 10 - 100, 10, (i % 15) * 10 - 75], at: i }),
);
const comments = setupComments({
  editor,
  // Only the comments are filled in, hence the cast; whatever else is read from this project is
  // undefined.
  getProject: () => ({ document: { comments: pinned } }) as unknown as ProjectRecord,
  saveComments() {},
  getUser: () => "",
  getAccount: () => "",
  toast() {},
});

/** Pictures for the cards of as many projects, with 20 parts each. */
async function thumbnails(count: number) {
  if (!editor.available) return;
  // One picture after another, each starting a part later than the last: the first shows parts 0
  // to 19, the second 1 to 20.
  for (let i = 0; i < count; i++)
    await editor.thumbnail(Array.from({ length: 20 }, (_, part) => primitive(_, part + i)));
}
/** What leaves the editor; the files are written elsewhere. */
const exported = {
  // Without an available editor these give false instead of a promise, which the caller must allow
  // for.
  stl: () => editor.available && editor.exportSTL(),
  triangles: () => editor.available && editor.printTriangles(),
  glb: () => editor.available && editor.exportGLB(),
  color3mf: () => editor.available && editor.export3MF("Model"),
};
/** What the workspace of a PC adds to the editor's own work, with the layout that follows. */
const workspace = {
  start() {
    // Nothing here undoes the two setups, so `start` is meant to run once in a page, before
    // `select` and `cross`.
    setupMobileEditor(editor);
    setupDesktopShell(editor);
  },
  async select(times: number) {
    const part = { busy: false, mesh: false, params: false, parametric: false, exact: false, resizable: true };
    for (let i = 0; i < times; i++) {
      // Raised by hand, so the editor itself selects nothing. The mode alternates so that each
      // event differs from the one before.
      raise("trelmo:selection", { ...part, body: true, mode: i % 2 ? "face" : "body", face: false, edges: 0 });
      // Lets the work that listeners put off to a microtask run first; reading the rectangle then
      // forces the layout, which would otherwise fall outside the measured time.
      await Promise.resolve();
      document.body.getBoundingClientRect();
    }
  },
  /** The window becomes too narrow for a PC's workspace, or wide enough again. */
  async cross(times: number) {
    for (let i = 0; i < times; i++) {
      // An even number of crossings leaves the class as it was, so the next run starts from the
      // same state.
      document.documentElement.classList.toggle("pc");
      await Promise.resolve();
      document.body.getBoundingClientRect();
    }
  },
};
// A module's names are not global, and the benchmarks call these from outside by text. It stands
// last because `window.load` is also the sign that the page is ready.
Object.assign(window, { load, select, recolor, turn, thumbnails, exported, workspace });
