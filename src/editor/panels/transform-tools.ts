import type { Axis } from "../../core/model/axes.ts";
import { czechNumber } from "../../core/model/numbers.ts";
import { sentenceOf } from "../../core/model/refusal.ts";
import type { Body } from "../../core/model/types.ts";
import { button, byId, input } from "../../core/platform/elements.ts";
import { showValue } from "../../core/platform/number-field.ts";
import { on } from "../../core/platform/page-events.ts";
import type { EditorContext } from "../editor-context.ts";
import { BUSY, withBody } from "../state/body-edits.ts";
import { fieldText, unitFactor } from "../state/display-units.ts";
import { AXIS_NAMES, limits, sameTransform, type Transform, transformedBody } from "../state/transform-rules.ts";
import { setupAlignment } from "./alignment.ts";
import { type Act, definePlacingCommands } from "./placing-commands.ts";

const DONE: Record<Transform, (axis: string, value: string) => string> = {
  pos: (axis, value) => `Pozice ${axis}: ${value}`,
  rot: (axis, value) => `Otočení ${axis}: ${value}`,
  size: (axis, value) => `Rozměr ${axis}: ${value}`,
};
const DIRECTIONS = ["do strany", "nahoru a dolů", "dopředu a dozadu"] as const;
const LENGTHS = ["Šířka", "Výška", "Hloubka"] as const;

/** The panel "PŘESNÉ ÚPRAVY": what the gizmo drags, it types; and fixtures that put a part in its place. */
export function setupTransformTools(ctx: EditorContext): { refresh(): void } {
  const { store } = ctx;
  const panel = byId("transform-tools");
  const modes = [...panel.querySelectorAll<HTMLButtonElement>("[data-transform-mode]")];
  const axes = [...panel.querySelectorAll<HTMLButtonElement>("[data-transform-axis]")];
  const presets = [...byId("transform-presets").querySelectorAll("button")];
  const value = input("transform-value");
  const step = input("transform-step");
  const feedback = byId("transform-feedback");

  let mode: Transform = "pos";
  let axis: Axis = 0;
  /** Millimetres and degrees. */
  const steps = { length: 1, angle: 15 };
  /** The part that the feedback speaks about, as it was then. */
  let spokenOf: Body | undefined;

  const kind = () => (mode === "rot" ? "angle" : "length");
  const unit = () => (mode === "rot" ? "°" : ctx.settings().unit);
  /** Millimetres or degrees in one unit of the fields. */
  const factor = () => (mode === "rot" ? 1 : unitFactor(ctx.settings().unit));
  const shown = (stored: number) => fieldText(stored / factor());

  function say(text: string): void {
    feedback.textContent = text;
  }
  /** What a button does to the selected part. A refusal stands on the feedback line too, as a toast goes by. */
  const act: Act = (change) => {
    const body = store.current();
    if (ctx.exact().isBusy() || !body) {
      ctx.toast(body ? BUSY : "Nejprve vyber těleso.");
      return;
    }
    ctx.attempt(() => {
      try {
        const done = change(body);
        if (!done) return;
        say(done);
        // Menus and the tools over the model have the same buttons.
        if (!feedback.checkVisibility()) ctx.toast(done);
      } catch (error) {
        say(sentenceOf(error));
        throw error;
      }
    });
    refresh(true);
  };

  /** Takes a changed part over; returns whether anything has changed. */
  const commit = (body: Body, next: Body) =>
    !sameTransform(body, next) && ctx.edit((bodies) => withBody(bodies, next), { staysOnBed: true });

  function apply(next: number): void {
    act((body) => {
      const proportional = input("mesh-proportional").checked;
      const changed = transformedBody(body, { mode, axis, value: next, proportional }, ctx.settings().unit);
      if (!commit(body, changed)) return undefined;
      return DONE[mode](AXIS_NAMES[axis], `${shown(changed[mode][axis])} ${unit()}`);
    });
  }
  function applyTyped(): void {
    if (!Number.isNaN(value.valueAsNumber)) {
      apply(value.valueAsNumber * factor());
      return;
    }
    ctx.toast("Zadej hodnotu.");
    refresh(true);
  }

  /** Takes over the typed step; false when it is none. */
  function readStep(): boolean {
    const typed = step.valueAsNumber * factor();
    const isAllowed = typed > 0 && typed <= (mode === "rot" ? 360 : 1000);
    if (isAllowed) steps[kind()] = typed;
    else if (mode === "rot") ctx.toast("Krok musí být větší než 0 a nejvýše 360°.");
    else ctx.toast("Krok musí být větší než 0 a nejvýše 1 000 mm.");
    return isAllowed;
  }
  function stepBy(sign: 1 | -1): void {
    const body = store.current();
    if (readStep()) apply((body?.[mode][axis] ?? 0) + sign * steps[kind()]);
  }

  definePlacingCommands(ctx, act, commit, () => axis);
  const alignment = setupAlignment(ctx, commit, say);

  /** Another mode or axis starts with a clean line. */
  function turnTo(nextMode: Transform, nextAxis: Axis): void {
    [mode, axis] = [nextMode, nextAxis];
    feedback.textContent = "";
    refresh(true);
  }
  on("trelmo:edit-dimension", (along) => {
    turnTo("size", along);
    // Under a finger the keyboard would cover the part.
    if (!matchMedia("(pointer: fine)").matches) return;
    value.focus();
    value.select();
  });
  on("trelmo:transform-mode", (next) => turnTo(next, axis));
  for (const choice of modes) choice.onclick = () => turnTo(choice.dataset.transformMode as Transform, axis);
  for (const choice of axes) choice.onclick = () => turnTo(mode, Number(choice.dataset.transformAxis) as Axis);
  button("transform-apply").onclick = applyTyped;
  button("transform-minus").onclick = () => stepBy(-1);
  button("transform-plus").onclick = () => stepBy(1);
  // Whoever turns to something else means what was typed, with or without "Použít".
  value.onchange = applyTyped;
  step.onchange = () => {
    if (readStep()) refresh(true);
  };
  presets.forEach((preset, i) => {
    preset.onclick = () => {
      steps[kind()] = (presetSteps()[i] ?? 1) * factor();
      refresh(true);
    };
  });
  const presetSteps = () => (mode === "rot" ? [1, 15, 90] : [0.1, 1, 10]);

  function describe(): string {
    const name = AXIS_NAMES[axis];
    if (mode === "rot") return `Otočení kolem osy ${name} ve stupních.`;
    if (mode === "size") return `${LENGTHS[axis]} dílu ve směru jeho vlastní osy ${name}.`;
    return `Poloha dílu od nuly pracovní plochy. Osa ${name} vede ${DIRECTIONS[axis]}. Tlačítka − a + posunou díl o zadaný krok.`;
  }
  function note(body: Body, isFixed: boolean): string {
    if (isFixed) {
      return body.type === "cad"
        ? "Rozměry CAD dílu měň další modelovací operací; posun a otočení jsou dostupné."
        : "Rozměry a tvar změníš tlačítkem „Upravit parametry tvaru“.";
    }
    const [min, max] = limits(body, mode).map((limit) => czechNumber(limit / factor(), 8));
    return `Rozsah ${min} až ${max} ${unit()}.`;
  }

  function refresh(anyway = false): void {
    const body = store.current();
    panel.hidden = !body;
    if (!body) return;
    const busy = ctx.exact().isBusy();
    const isFixed = mode === "size" && (body.type === "cad" || body.type === "preset");
    if (spokenOf !== body) feedback.textContent = "";
    spokenOf = body;
    alignment.refresh();
    for (const choice of modes) choice.ariaPressed = String(choice.dataset.transformMode === mode);
    for (const choice of axes) choice.ariaPressed = String(choice.dataset.transformAxis === String(axis));
    for (const id of ["transform-unit", "transform-step-unit"]) byId(id).textContent = unit();
    showValue(value, shown(body[mode][axis]), anyway);
    showValue(step, shown(steps[kind()]), anyway);
    presets.forEach((preset, i) => {
      preset.textContent = `${presetSteps()[i]} ${unit()}`;
    });
    byId("transform-description").textContent = describe();
    byId("transform-size-note").textContent = note(body, isFixed);
    byId("transform-size-note").hidden = false;

    const entry = ["apply", "minus", "plus"].map((id) => button(`transform-${id}`));
    for (const control of [value, step, ...entry, ...presets]) control.disabled = busy || isFixed;
    for (const control of [...modes, ...axes]) control.disabled = busy;
    byId("transform-rot90").textContent = `↻ Otočit +90° kolem ${AXIS_NAMES[axis]}`;
  }
  return { refresh };
}
