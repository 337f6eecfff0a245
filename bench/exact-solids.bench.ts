/*
 * Times the exact CAD kernel on typical recipes: rounding, long histories, changed sizes, listing
 * topology and engraving, and at the end the quick mesh preview. Recipes and the edges or faces
 * they refer to are prepared at the top level, mostly by analysing an earlier stage, so the
 * benchmarks time just the last step. One measurement is of memory and is printed, not timed.
 */
import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import openLibrary from "manifold-3d";
import { bench } from "vitest";
import { historySteps, withValues } from "../src/cad/history/history-steps.ts";
import { KeptSolids } from "../src/cad/kernel/kept-solids.ts";
import { KernelScope } from "../src/cad/kernel/kernel.ts";
import { analyzeRecipe } from "../src/cad/kernel/recipe-analyze.ts";
import { loadKernel } from "../src/cad/kernel/sample-kernel.ts";
import { box as solidBox } from "../src/cad/kernel/solids.ts";
import { compound, edgesOf, facesOf } from "../src/cad/kernel/topology.ts";
import { previewMesh } from "../src/cad/mesh-csg.ts";
import { box, cut, drilledPlate, faceTowards, placed, rod } from "../src/cad/recipe-samples.ts";
import { openFont, textLoops } from "../src/cad/text-outline.ts";
import type { RecipeNode } from "../src/core/model/types.ts";

/** Slow enough that a few runs tell the time. */
const FEW = { time: 0, iterations: 5, warmupTime: 0, warmupIterations: 1 };

const oc = await loadKernel();
const drilledBox = cut(box(40, 40, 40), rod(10, 50));
const { edges } = analyzeRecipe(oc, drilledBox);
/**
 * The box reaches from -20 to 20, so an upright edge has its middle at (±20, 0, ±20). Edges along
 * x have theirs at x = 0, those along z at y = ±20, and neither pass.
 */
const upright = edges.filter(({ type, mid }) => type === "LINE" && mid[1] === 0 && Math.abs(mid[0]) === 20);
const rounded = { kind: "fillet", source: drilledBox, radius: 3, edges: upright } as const;

bench("round four edges of a drilled box (under 200 ms)", () => void analyzeRecipe(oc, rounded), FEW);

// This build of the kernel frees little: its heap grows with the work done.
const worn = await loadKernel();
// The radius grows from 1 to 4.996, so no recipe comes twice.
for (let i = 0; i < 1000; i++) analyzeRecipe(worn, { ...rounded, radius: 1 + i / 250 });
// WebAssembly memory never shrinks, so the size after the loop is also the peak.
console.log(`Heap after 1,000 roundings (under 300 MB): ${Math.round(worn.wasmMemory.buffer.byteLength / 2 ** 20)} MB`);

const history = drilledPlate(79);
bench("a history of 79 holes", () => void analyzeRecipe(oc, history), { ...FEW, iterations: 3 });

const kept = new KeptSolids();
/**
 * The same `kept` goes into both analyses and the new cut builds on the very root returned here,
 * so that what was stored for the 60 holes can serve the next one.
 */
const { root: sixtyHoles } = analyzeRecipe(oc, drilledPlate(60), {}, kept);
const oneMore = cut(sixtyHoles, placed(rod(2, 8), [0, 0, 0]));
bench("one more hole in a part with 60 (under 150 ms)", () => void analyzeRecipe(oc, oneMore, {}, kept), FEW);

/** Rounded upright edges, hollow, with a pocket in its front. */
function enclosure(): RecipeNode {
  const block = box(80, 30, 50);
  // An edge is upright when its ends agree in x and z and so differ in y alone.
  const sides = analyzeRecipe(oc, block).edges.filter(({ start, end }) => start[0] === end[0] && start[2] === end[2]);
  const round: RecipeNode = { kind: "fillet", source: block, radius: 6, edges: sides };
  // Each face is looked up on the solid of the step before, because rounding and hollowing change
  // the faces that a later step can refer to.
  const open = faceTowards(analyzeRecipe(oc, round), [0, 1, 0]);
  const hollow: RecipeNode = { kind: "shell", source: round, thickness: 2, face: open };
  const face = faceTowards(analyzeRecipe(oc, hollow), [0, 0, 1]);
  // A pocket 1 deep in a wall of 2 doesn't break through.
  const sizes = { width: 20, depth: 8, height: 1, u: 4, v: 0 };
  return { kind: "feature", source: hollow, mode: "cut", profile: "rectangle", face, ...sizes };
}
const before = enclosure();
/**
 * Only the block's width changes, from 80 to 100. Its edges were looked up at x = ±40 and now lie
 * at ±50, so the analysis also gets the recipe from before.
 */
const wider = withValues(before, historySteps(before)[0]!.path, { "size.0": 100 });
bench(
  "make a finished enclosure wider (under 400 ms)",
  () => void analyzeRecipe(oc, wider, { revises: { before } }),
  FEW,
);

const scope = new KernelScope(await loadKernel());
/**
 * 834 cubes with 12 edges each make 10,008 edges.
 */
const manyEdges = compound(
  scope,
  Array.from({ length: 834 }, () => solidBox(scope, [1, 1, 1])),
);
bench(
  "list the faces and edges of a part with 10,000 edges (under 150 ms)",
  () => {
    facesOf(scope, manyEdges);
    edgesOf(scope, manyEdges);
  },
  FEW,
);

const fontFile = createRequire(import.meta.url).resolve("@expo-google-fonts/open-sans/700Bold/OpenSans_700Bold.ttf");
const text = "Příliš žluťoučký kůň úpěl ďábel";
const { loops, width, height } = textLoops(await openFont(readFileSync(fontFile)), text, 8);
const plate = box(250, 5, 30);
/**
 * Width and depth are those of the text itself, so the letters keep their proportions.
 */
const engraved: RecipeNode = {
  kind: "feature",
  source: plate,
  face: faceTowards(analyzeRecipe(oc, plate), [0, 1, 0]),
  mode: "cut",
  profile: "text",
  text,
  loops,
  width,
  depth: height,
  height: 1,
  u: 0,
  v: 0,
};
bench("engrave 30 letters (under 4 s)", () => void analyzeRecipe(oc, engraved), FEW);

const library = await openLibrary();
// Manifold needs this call once before its classes can be used.
library.setup();
const drilled = drilledPlate(200);
bench("preview a plate with 200 holes (under 600 ms)", () => void previewMesh(library, drilled), FEW);
