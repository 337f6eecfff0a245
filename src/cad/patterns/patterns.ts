/** The dialog that multiplies the selected part into a row or onto a circle. */
import "./patterns.css";
import { length, scaled, subtract } from "../../core/geometry/vectors.ts";
import { perAxis, withAxis } from "../../core/model/axes.ts";
import { isWithin } from "../../core/model/checks.ts";
import { rounded } from "../../core/model/numbers.ts";
import { counted } from "../../core/model/phrases.ts";
import { Refusal, sentenceOf } from "../../core/model/refusal.ts";
import { sameDocument } from "../../core/model/same-document.ts";
import type { Bodies, Body, Vec3 } from "../../core/model/types.ts";
import { attemptNow } from "../../core/platform/attempt.ts";
import { define } from "../../core/platform/commands.ts";
import { openDialog, TO_BE_CONTINUED } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, input, onSubmit, select, showFields, showText } from "../../core/platform/elements.ts";
import type { PatternHost } from "../../editor/tools-interface.ts";
import { type PatternOptions, planPattern, radiusAbout } from "./pattern-plan.ts";

const WAIT = "Počkej na dokončení CAD výpočtu.";
const DEFAULT_RADIUS = 40;

export function setupPatternTools({ current, getBodies, isBusy, commit, toast }: PatternHost): { close(): void } {
  const box = dialog("pattern-dialog");
  const mode = select("pattern-mode");
  const axis = select("pattern-axis");
  const count = input("pattern-count");
  const step = input("pattern-step");
  const radius = input("pattern-radius");
  const angle = input("pattern-angle");
  const rotate = input("pattern-rotate");
  const center = ["x", "y", "z"].map((letter) => input(`pattern-center-${letter}`));
  /** The selected part as it was when the dialog opened. */
  let source: Body | undefined;

  const isCircular = () => mode.value === "circular";
  const numbers = () => perAxis((i) => Number(center[i]!.value));
  const options = (): PatternOptions => ({
    mode: mode.value as PatternOptions["mode"],
    count: count.valueAsNumber,
    axis: Number(axis.value),
    step: step.valueAsNumber,
    center: numbers(),
    angle: angle.valueAsNumber,
    rotate: rotate.checked,
  });
  const radiusNow = () => radiusAbout(source!.pos, numbers(), Number(axis.value));

  function setCenter(place: Vec3) {
    for (const [i, field] of center.entries()) field.value = String(rounded(place[i]!, 6));
  }

  function showRadius() {
    radius.value = String(rounded(radiusNow(), 6));
  }

  /** Beside the part, where a circle of the given radius finds room. */
  function setDefaultCenter() {
    const side = axis.value === "0" ? 1 : 0;
    setCenter(moved(source!.pos, side, -(Number(radius.value) || DEFAULT_RADIUS)));
  }

  /** Keeps the direction in which the centre lies, and takes over the distance. */
  function alignRadius() {
    const wanted = radius.valueAsNumber;
    if (!isWithin(wanted, Number.MIN_VALUE, 10_000)) return;
    const around = Number(axis.value);
    const { pos } = source!;
    const old = numbers();
    const away = withAxis(subtract(pos, old), around, 0);
    const distance = length(away);
    const direction = distance < 1e-6 ? moved([0, 0, 0], (around + 2) % 3, 1) : scaled(away, 1 / distance);
    const place = subtract(pos, scaled(direction, wanted));
    setCenter(withAxis(place, around, old[around]!));
  }

  function update() {
    const circular = isCircular();
    byId("pattern-axis-label").textContent = circular ? "Osa otáčení" : "Směr řady";
    showFields("pattern-linear-fields", !circular);
    showFields("pattern-circle-fields", circular);
    let error = "";
    let summary = "";
    let copies: Bodies = [];
    try {
      checkFilled();
      const wanted = options();
      ({ copies } = planPattern(getBodies(), source!.id, wanted));
      summary = summaryOf(wanted);
    } catch (refusal) {
      error = sentenceOf(refusal);
    }
    showPreview(copies);
    byId("pattern-summary").textContent = summary;
    showText("pattern-error", error);
    button("pattern-submit").disabled = Boolean(error) || isBusy();
  }

  function checkFilled() {
    if (!isCircular()) {
      if (!step.value) throw new Refusal("Zadej rozteč.");
    } else if (!isWithin(radius.valueAsNumber, 0.001, 10_000) || [angle, ...center].some(({ value }) => !value)) {
      throw new Refusal("Vyplň střed, poloměr a úhel.");
    }
  }

  function summaryOf({ count: pieces, step: gap, angle: whole }: PatternOptions): string {
    const spread = isCircular() ? `poloměr ${radiusNow().toFixed(2)} mm · úhel ${whole}°` : `rozteč ${gap} mm`;
    const details = source!.reference ? `${spread} · všechny budou podklady` : spread;
    return `${counted(pieces, "piece")} celkem · ${counted(pieces - 1, "copy")} · ${details}. Zpět odstraní celé pole jedním krokem.`;
  }

  function showPreview(copies: Bodies) {
    const around = Number(axis.value);
    const plane = isCircular() ? [0, 1, 2].filter((each) => each !== around) : [around, (around + 1) % 3];
    const dots = copies.length ? previewDots([source!, ...copies], plane as [number, number]) : [];
    box.querySelector("#pattern-preview")!.replaceChildren(...dots);
  }

  function open() {
    if (isBusy()) {
      toast(WAIT);
      return;
    }
    source = current();
    if (!source) return;
    const [width] = source.size;
    mode.value = "linear";
    axis.value = "0";
    count.value = "4";
    step.value = String(Math.min(1000, width + 5));
    radius.value = String(Math.max(DEFAULT_RADIUS, Math.min(1000, width * 1.5)));
    angle.value = "360";
    rotate.checked = false;
    setDefaultCenter();
    byId("pattern-source").querySelector("span")!.textContent = source.name;
    update();
    box.dataset.for = source.id;
    openDialog(box);
  }

  function create() {
    if (isBusy()) throw new Refusal(WAIT);
    const now = current();
    if (!source || !now || !sameDocument(now, source)) throw new Refusal("Zdrojový díl se změnil. Otevři pole znovu.");
    const { copies, next } = planPattern(getBodies(), source.id, options());
    commit(next, copies.at(-1)!.id);
    box.close();
    toast(`Vytvořeno ${copies.length} kopií. Celé pole lze vrátit jedním krokem.`);
  }

  mode.onchange = () => {
    if (isCircular()) {
      axis.value = "1";
      setDefaultCenter();
    }
    update();
  };
  axis.onchange = () => {
    if (isCircular()) {
      setDefaultCenter();
      showRadius();
    }
    update();
  };
  radius.oninput = () => {
    alignRadius();
    update();
  };
  for (const field of center) {
    field.oninput = () => {
      if (center.every(({ value }) => value)) showRadius();
      update();
    };
  }
  for (const field of [count, step, angle, rotate]) field.oninput = update;
  onSubmit("pattern-form", () => attemptNow(create, (refusal) => showText("pattern-error", refusal)));
  define("pattern", { run: open });
  return { close: () => box.close(TO_BE_CONTINUED) };
}

const moved = (point: Vec3, axis: number, by: number): Vec3 => withAxis(point, axis, point[axis]! + by);

/** The centres of the parts, as large as the drawing allows; the first one is the source. */
function previewDots(parts: Bodies, plane: readonly [number, number]): SVGElement[] {
  const [across, up] = [spreadAlong(parts, plane[0]), spreadAlong(parts, plane[1])];
  const scale = Math.min(312 / across.extent, 90 / up.extent);
  return parts.map((_, i) => {
    const dot = document.createElementNS("http://www.w3.org/2000/svg", "circle");
    dot.setAttribute("cx", String(180 + (across.values[i]! - across.middle) * scale));
    dot.setAttribute("cy", String(65 - (up.values[i]! - up.middle) * scale));
    dot.setAttribute("r", i ? "4" : "6");
    dot.setAttribute("fill", i ? "#f59e0b" : "#2dd4bf");
    return dot;
  });
}

function spreadAlong(parts: Bodies, axis: number) {
  const values = parts.map(({ pos }) => pos[axis]!);
  const [min, max] = [Math.min(...values), Math.max(...values)];
  return { values, extent: Math.max(1, max - min), middle: (min + max) / 2 };
}
