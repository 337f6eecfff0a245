/** A rectangle, a circle or a text on a flat face of the part, pulled out of it or cut into it. */

import { localRecipe, placedRecipe } from "../../core/model/cad-schema.ts";
import { rounded } from "../../core/model/numbers.ts";
import { Refusal, refusalOf } from "../../core/model/refusal.ts";
import type { FeatureNode, FlatProfile, Vec2 } from "../../core/model/types.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import { byId, dialog, input, onSubmit, select } from "../../core/platform/elements.ts";
import { loadedOnce } from "../../core/platform/loaded-once.ts";
import { on } from "../../core/platform/page-events.ts";
import type { TextOutline } from "../cad-interface.ts";
import { followDrawingHand, remembered } from "../drawing-hand.ts";
import { dragged } from "../drawn-shape.ts";
import { drawnAsSeen, middleOffset, seenFace } from "../recipe-frames.ts";
import { paintTopView } from "../top-view.ts";
import { throughDepth } from "./exact-steps.ts";
import { faceOutline, type Line } from "./face-outline.ts";
import { attachHolePresets } from "./hole-sizes.ts";
import type { PanelContext } from "./panel-context.ts";

export type FeatureKind = "add" | "cut" | "hole" | "text";
type Profile = FeatureNode["profile"];

interface Start {
  readonly mode: FeatureNode["mode"];
  readonly profile: Profile;
  readonly width: number;
  readonly depth: number;
  readonly height: number;
}

const STARTS: Record<FeatureKind, Start> = {
  add: { mode: "add", profile: "rectangle", width: 20, depth: 15, height: 5 },
  cut: { mode: "cut", profile: "rectangle", width: 20, depth: 15, height: 5 },
  hole: { mode: "cut", profile: "circle", width: 8, depth: 15, height: 5 },
  text: { mode: "cut", profile: "text", width: 20, depth: 8, height: 1 },
};

const lettering = loadedOnce(() => import("../text-outline.ts"));

/** Millimetres of the face that the drawing shows across. */
const SPAN = 200;
const TEXT_DELAY_MS = 150;

export function setupFeatureDialog({ host, ...panel }: PanelContext): (kind: FeatureKind) => void {
  const box = dialog("cad-feature-dialog");
  const canvas = byId("cad-profile-canvas", HTMLCanvasElement);
  const form = byId("cad-feature-form", HTMLFormElement);
  const mode = select("cad-feature-mode");
  const profile = select("cad-feature-profile");
  const text = input("cad-feature-text");
  const width = input("cad-feature-width");
  const depth = input("cad-feature-depth");
  const height = input("cad-feature-height");
  const offset = [input("cad-feature-u"), input("cad-feature-v")] as const;
  const through = input("cad-feature-through");
  let outline: TextOutline | undefined;
  let ground = new Path2D();
  let textTimer: ReturnType<typeof setTimeout> | undefined;

  attachHolePresets(width, profile);
  const isText = () => profile.value === "text";
  const center = (): Vec2 => [offset[0].valueAsNumber || 0, offset[1].valueAsNumber || 0];

  function open(kind: FeatureKind) {
    const part = panel.picked();
    const face = part?.face;
    if (!face?.normal) {
      host.toast(
        face
          ? "Na tuhle plochu nejde kreslit – vyber rovnou plochu."
          : "Nejdřív klikni na plochu dílu ve 3D, pak zvol operaci.",
      );
      return;
    }
    ground = linesPath(faceOutline(part!.result, face, seenFace(face.normal, part!.body)));
    const start = STARTS[kind];
    mode.value = start.mode;
    profile.value = start.profile;
    through.checked = kind === "hole";
    width.value = String(start.width);
    depth.value = String(start.depth);
    height.value = String(start.height);
    for (const field of offset) field.value = "0";
    byId("cad-feature-title").textContent = `Skica na ploše ${face.index + 1}`;
    panel.showError("");
    // Every step counts the faces anew.
    const place = [...face.normal, ...(face.middle ?? face.center)].map((each) => rounded(each, 2));
    box.dataset.for = `${host.current()?.id} ${place} ${kind}`;
    openDialog(box);
    update();
  }

  function update() {
    depth.disabled = profile.value === "circle";
    width.disabled = isText();
    byId("cad-feature-text-wrap").hidden = !isText();
    through.disabled = mode.value !== "cut";
    if (through.disabled) through.checked = false;
    height.disabled = through.checked;
    clearTimeout(textTimer);
    if (isText()) textTimer = setTimeout(() => void shapeText(), TEXT_DELAY_MS);
    draw();
  }

  /** The letters as they would be engraved now; their reader and font are loaded with the first wish. */
  async function letters(): Promise<TextOutline> {
    const { loadFont, textLoops } = await lettering();
    return textLoops(await loadFont(), text.value, depth.valueAsNumber);
  }

  async function shapeText() {
    const wanted = [text.value, depth.value].join();
    const shaped = await letters().catch((error: unknown) =>
      refusalOf(error, "Písmo se nepodařilo načíst. Zkus to znovu."),
    );
    // The font may have been loading while the person typed on.
    if (!isText() || wanted !== [text.value, depth.value].join()) return;
    outline = shaped instanceof Refusal ? undefined : shaped;
    panel.showError(shaped instanceof Refusal ? shaped.message : "");
    if (outline) width.value = String(rounded(outline.width, 1));
    draw();
  }

  function draw() {
    const [u, v] = center();
    if (isText()) {
      paintTopView(canvas, { span: SPAN, ground, ...(outline && { outline: lettersPath(outline, [u, v]) }) });
      return;
    }
    const across = width.valueAsNumber || 1;
    const up = profile.value === "circle" ? across : depth.valueAsNumber || 1;
    const sketch = { profile: profile.value as FlatProfile, center: [u, -v] as Vec2, width: across, depth: up };
    paintTopView(canvas, { span: SPAN, ground, sketch });
  }

  const endStroke = followDrawingHand({
    canvas,
    span: () => SPAN,
    isBusy: panel.isBusy,
    place: ([x, y]) => [Math.round(x), Math.round(-y)],
    begin() {
      const writeBack = remembered([...offset, width, depth]);
      return () => {
        writeBack();
        draw();
      };
    },
    draw(from, to) {
      const drawn = isText() ? undefined : dragged(profile.value as FlatProfile, from, to, 1);
      const [u, v] = drawn?.center ?? to;
      offset[0].value = String(u);
      offset[1].value = String(v);
      if (drawn) width.value = String(drawn.width);
      if (drawn && !depth.disabled) depth.value = String(drawn.depth);
      draw();
    },
  });

  async function profileFields() {
    if (!isText()) {
      const across = width.valueAsNumber;
      const isCircle = profile.value === "circle";
      return {
        profile: profile.value as FlatProfile,
        width: across,
        depth: isCircle ? across : depth.valueAsNumber,
      };
    }
    const shaped = await letters();
    return {
      profile: "text",
      text: shaped.text,
      loops: shaped.loops,
      width: side(shaped.width),
      depth: side(shaped.height),
    } as const;
  }

  async function submit() {
    const part = panel.picked();
    if (!part?.face?.normal || panel.isBusy()) return;
    const { body } = part;
    const { center, normal, middle = center } = part.face;
    const isCut = mode.value === "cut";
    const sketch = {
      kind: "feature",
      mode: isCut ? "cut" : "add",
      ...(await profileFields()),
      height: through.checked ? throughDepth(body) : height.valueAsNumber,
    } as const;
    const [right, up] = offset.map((field) => field.valueAsNumber);
    const seen = seenFace(normal, body);
    const step = drawnAsSeen(localRecipe(body), { center, normal, middle }, seen, (source, face) => {
      const start = middleOffset(face);
      return { ...sketch, source, face, u: start.u + right!, v: start.v + up! };
    });
    if (!(await panel.agrees(body))) return;
    const result = await panel.solve(body, placedRecipe(body, step), { box });
    if (!result) return;
    box.close();
    panel.apply(body, result);
    host.toast(doneText(sketch));
  }

  form.oninput = update;
  onSubmit("cad-feature-form", () => panel.attempt(submit));
  box.onclose = endStroke;
  new ResizeObserver(() => box.open && draw()).observe(canvas);
  on("zelvorn:sharpness", () => box.open && draw());
  return open;
}

/** Sizes that a recipe may hold; a text brings its own. */
const side = (length: number): number => Math.min(1000, Math.max(0.1, length));

function linesPath(lines: readonly Line[]): Path2D {
  const path = new Path2D();
  for (const [from, to] of lines) {
    path.moveTo(from[0], -from[1]);
    path.lineTo(to[0], -to[1]);
  }
  return path;
}

function lettersPath({ loops }: TextOutline, [u, v]: Vec2): Path2D {
  const path = new Path2D();
  for (const loop of loops) {
    for (const [i, [x, y]] of loop.entries()) {
      if (i) path.lineTo(u + x, -v - y);
      else path.moveTo(u + x, -v - y);
    }
    path.closePath();
  }
  return path;
}

function doneText({ profile, mode }: Pick<FeatureNode, "profile" | "mode">): string {
  const isCut = mode === "cut";
  if (profile === "text") return isCut ? "Text vygravírován do plochy." : "Vystouplý text vytvořen.";
  return isCut ? "Výřez vytvořen přesným CAD jádrem." : "Skica vytažena z vybrané plochy.";
}
