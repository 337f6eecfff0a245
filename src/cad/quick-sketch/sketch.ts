/**
 * One dialog for two quick tools: a rectangle or circle that is drawn on the bed and pulled up, and a round hole that is
 * placed on a part. It collects and checks the numbers; the editor acts.
 */
import "./sketch.css";
import { FARTHEST } from "../../core/model/limits.ts";
import { rounded, toStep } from "../../core/model/numbers.ts";
import { sentenceOf } from "../../core/model/refusal.ts";
import { holeError, holesOf, profileOf } from "../../core/model/through-holes.ts";
import type { Body, FlatProfile, Hole, Vec2 } from "../../core/model/types.ts";
import { define } from "../../core/platform/commands.ts";
import { holdOpen, openDialog } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, input, onSubmit, select, showFields, showText } from "../../core/platform/elements.ts";
import { on } from "../../core/platform/page-events.ts";
import { hasMouse } from "../../core/platform/pc-layout.ts";
import type { HoleSection, SketchHost } from "../../editor/tools-interface.ts";
import { CANCELLED } from "../cad-client.ts";
import { followDrawingHand, remembered } from "../drawing-hand.ts";
import { dragged } from "../drawn-shape.ts";
import { gridStep, paintSection, paintTopView } from "../top-view.ts";
import { createWorkNote } from "../work-note/work-note.ts";
import { depthError, firstDiameter, spanOfBody, spanOfSketch } from "./sketch-rules.ts";

const TEXTS = {
  sketch: { step: "SKICA → VYTAŽENÍ", title: "Nakresli svůj první profil" },
  hole: { step: "ÚPRAVA TĚLESA → DÍRA", title: "Kruhová díra" },
};

export function setupSketch({ current, toast, getSettings, create, cut, holeOutline, sectionAt }: SketchHost): void {
  const box = dialog("sketch-dialog");
  const canvas = byId("sketch-canvas", HTMLCanvasElement);
  const fields = {
    width: input("sketch-width"),
    depth: input("sketch-depth"),
    height: input("sketch-height"),
    holeDepth: input("hole-depth"),
    diameter: input("hole-diameter"),
    x: input("hole-x"),
    z: input("hole-z"),
  };
  const holeKind = select("hole-mode");
  let profile: FlatProfile = "rectangle";
  let center: Vec2 = [0, 0];
  let span = 200;
  /** While a hole is being made. */
  let drilling: AbortController | undefined;
  const note = createWorkNote("#sketch-dialog", () => drilling?.abort());
  /** The part that is drilled; without one the dialog draws a sketch. */
  let target: Body | undefined;
  let footprint: Path2D | undefined;

  const isBlind = () => holeKind.value === "blind";
  const hole = (): Hole => ({
    x: fields.x.valueAsNumber,
    z: fields.z.valueAsNumber,
    diameter: fields.diameter.valueAsNumber,
  });
  const shape = () => ({ center, width: fields.width.valueAsNumber, depth: fields.depth.valueAsNumber });
  const sectionUnder = ({ x, z }: Hole) => (target && isBlind() ? sectionAt(target, x, z) : undefined);

  function open(body?: Body) {
    target = body;
    footprint = body && !profileOf(body) ? holeOutline(body) : undefined;
    const texts = TEXTS[body ? "hole" : "sketch"];
    byId("sketch-step").textContent = texts.step;
    byId("sketch-title").textContent = texts.title;
    byId("sketch-instruction").textContent = body
      ? "Klepni do pohledu shora pro umístění středu. Zadej průměr v mm."
      : `${hasMouse() ? "Táhni myší" : "Táhni prstem"} po mřížce. Přichycení ${getSettings().snap} mm.`;
    byId("profile-tools").hidden = Boolean(body);
    showFields("sketch-fields", !body);
    showFields("hole-fields", Boolean(body));
    showFields("hole-mode-panel", Boolean(body));
    if (body) {
      holeKind.value = "through";
      fields.holeDepth.value = String(body.size[1] / 2);
      write(fields.diameter, firstDiameter(body));
      write(fields.x, 0);
      write(fields.z, 0);
      span = spanOfBody(body);
    } else fitSketch();
    box.dataset.for = body?.id ?? "";
    openDialog(box);
    draw();
  }

  function fitSketch() {
    const { width, depth } = shape();
    span = spanOfSketch({ center, width: width || 0, depth: depth || 0 });
  }

  function draw() {
    const section = sectionUnder(hole());
    paintTopView(canvas, {
      span,
      ...(target
        ? {
            drilled: { body: target, footprint, profile: profileOf(target), holes: [...holesOf(target), hole()] },
          }
        : { sketch: { ...shape(), profile } }),
    });
    if (target) showFields("hole-depth-panel", isBlind());
    paintSection(
      byId("hole-section", HTMLCanvasElement),
      section && fields.holeDepth.valueAsNumber / section.thickness,
    );
    const error = errorNow(section);
    showSummary(error || summary(section), Boolean(error));
    showText("sketch-caption", `Pohled shora · X → · Z ↓ · dílek ${gridStep(span)} mm`);
    showText("sketch-submit", submitText());
    button("sketch-submit").disabled = Boolean(drilling || error);
  }

  function submitText(): string {
    if (!target) return "Vytáhnout do 3D";
    return isBlind() ? "Vytvořit díru do hloubky" : "Vytvořit díru skrz těleso";
  }

  function errorNow(section: HoleSection | undefined): string {
    if (!target) {
      const { width, depth, height } = fields;
      const sizes = profile === "circle" ? [width, height] : [width, depth, height];
      const areGood = sizes.every(({ valueAsNumber }) => valueAsNumber >= 1 && valueAsNumber <= 1000);
      return areGood ? "" : "Zadej rozměry od 1 do 1 000 mm.";
    }
    if (![fields.diameter, fields.x, fields.z].every((field) => field.validity.valid)) {
      return "Zadej střed a průměr od 1 do 1 000 mm.";
    }
    const depthFault = isBlind() ? depthError(fields.holeDepth.valueAsNumber, section) : "";
    return depthFault || (profileOf(target) ? holeError(target, [...holesOf(target), hole()]) : "");
  }

  function summary(section: HoleSection | undefined): string {
    if (!target) {
      const { width, depth } = shape();
      return `${width} × ${depth} mm → výška ${fields.height.valueAsNumber} mm`;
    }
    if (!section) return `Ø ${hole().diameter} mm · skrz celou výšku ${target.size[1]} mm`;
    const depth = fields.holeDepth.valueAsNumber;
    return `Hloubka ${depth} mm · pod středem zbývá ${rounded(section.thickness - depth, 3)} mm`;
  }

  function showSummary(text: string, isError = false) {
    showText("sketch-summary", text);
    byId("sketch-summary").classList.toggle("invalid", isError);
  }

  // Drawing
  const onGrid = (value: number) =>
    Math.min(FARTHEST, Math.max(-FARTHEST, rounded(toStep(value, getSettings().snap), 3)));

  function drawTo(from: Vec2, to: Vec2) {
    if (target) {
      write(fields.x, to[0]);
      write(fields.z, to[1]);
    } else {
      const drawn = dragged(profile, from, to, getSettings().snap);
      center = drawn.center;
      write(fields.width, drawn.width);
      write(fields.depth, drawn.depth);
    }
    draw();
  }

  const endStroke = followDrawingHand({
    canvas,
    span: () => span,
    isBusy: () => Boolean(drilling),
    place: ([x, z]) => [onGrid(x), onGrid(z)],
    begin(at) {
      const [middle, writeBack] = [center, remembered(Object.values(fields))];
      if (target) drawTo(at, at);
      return () => {
        center = middle;
        writeBack();
        draw();
      };
    },
    draw: drawTo,
  });

  // The other controls
  const profiles = [...byId("profile-tools").querySelectorAll<HTMLButtonElement>("[data-profile]")];
  for (const choice of profiles) {
    choice.onclick = () => {
      profile = choice.dataset.profile as FlatProfile;
      for (const each of profiles) each.ariaPressed = String(each === choice);
      fields.depth.disabled = profile === "circle";
      followTyping();
    };
  }
  for (const share of box.querySelectorAll<HTMLButtonElement>("[data-share]")) {
    share.onclick = () => {
      const section = sectionUnder(hole());
      if (section) fields.holeDepth.value = String(rounded(section.thickness * Number(share.dataset.share), 6));
      draw();
    };
  }
  function followTyping() {
    if (!target) {
      if (profile === "circle") fields.depth.value = fields.width.value;
      fitSketch();
    }
    draw();
  }

  async function submit() {
    if (drilling) return;
    const section = sectionUnder(hole());
    const error = errorNow(section);
    if (error) toast(error);
    else if (target) await drill(target, section);
    else {
      const { width, depth } = shape();
      const height = fields.height.valueAsNumber;
      if (create({ profile, width, depth, height, x: center[0], z: center[1] })) box.close();
    }
  }

  async function drill(body: Body, section: HoleSection | undefined) {
    const job = new AbortController();
    setDrilling(job);
    showSummary("Vytvářím díru…");
    let refusal = "";
    try {
      const blind = section && { depth: fields.holeDepth.valueAsNumber, top: section.top };
      if (await cut({ ...hole(), ...blind }, body, job.signal)) box.close();
    } catch (error) {
      refusal = job.signal.aborted ? CANCELLED : sentenceOf(error);
    }
    setDrilling(undefined);
    draw();
    if (refusal) showSummary(refusal, true);
  }

  function setDrilling(job: AbortController | undefined) {
    drilling = job;
    note.show(Boolean(job));
    button("sketch-submit").disabled = Boolean(job);
    holdOpen(box, Boolean(job));
  }

  const form = byId("sketch-form", HTMLFormElement);
  form.oninput = followTyping;
  onSubmit("sketch-form", submit);
  form.onkeydown = ({ key, target }) => {
    // The browser itself does nothing while the button is disabled, and the person would not learn why.
    if (key === "Enter" && target instanceof HTMLInputElement && button("sketch-submit").disabled) void submit();
  };
  box.onclose = endStroke;
  new ResizeObserver(() => box.open && draw()).observe(canvas);
  on("zelvorn:sharpness", () => box.open && draw());
  define("sketch", { run: () => open() });
  define("hole", { run: () => open(current()) });
}

function write(field: HTMLInputElement, value: number) {
  field.value = String(rounded(value, 1));
}
