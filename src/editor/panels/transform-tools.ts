import { AXES, type Axis } from "../../core/model/axes.ts";
import { czechNumber } from "../../core/model/numbers.ts";
import { Refusal, sentenceOf } from "../../core/model/refusal.ts";
import type { Body } from "../../core/model/types.ts";
import type { CommandName } from "../../core/platform/command-table.ts";
import { define } from "../../core/platform/commands.ts";
import { button, byId, input, select } from "../../core/platform/elements.ts";
import { showValue } from "../../core/platform/number-field.ts";
import { on } from "../../core/platform/page-events.ts";
import type { EditorContext } from "../editor-context.ts";
import { boundsOf, displayedBounds } from "../scene/world-bounds.ts";
import { BUSY, withBody } from "../state/body-edits.ts";
import { fieldText, unitFactor } from "../state/display-units.ts";
import {
  type Anchor,
  AXIS_NAMES,
  alignedBody,
  centredBody,
  exactly,
  limits,
  sameTransform,
  type Transform,
  transformedBody,
  withinTurn,
  withTransform,
} from "../state/transform-rules.ts";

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
  const alignAxes = [...panel.querySelectorAll<HTMLInputElement>("[data-align-axis]")];
  const value = input("transform-value");
  const step = input("transform-step");
  const target = select("align-target");
  const feedback = byId("transform-feedback");

  let mode: Transform = "pos";
  let axis: Axis = 0;
  /** Millimetres and degrees. */
  const steps = { length: 1, angle: 15 };
  /** The part that the feedback speaks about. */
  let spokenOf: string | undefined;

  const kind = () => (mode === "rot" ? "angle" : "length");
  const unit = () => (mode === "rot" ? "°" : ctx.settings().unit);
  /** Millimetres or degrees in one unit of the fields. */
  const factor = () => (mode === "rot" ? 1 : unitFactor(ctx.settings().unit));
  const shown = (stored: number) => fieldText(stored / factor());

  /**
   * What a button does to the selected part: `change` returns what to say, or undefined. A refusal stands on the feedback
   * line too, as a toast goes by.
   */
  function act(change: (body: Body) => string | undefined): void {
    const body = store.current();
    if (ctx.exact().isBusy() || !body) {
      ctx.toast(body ? BUSY : "Nejprve vyber těleso.");
      return;
    }
    ctx.attempt(() => {
      try {
        feedback.textContent = change(body) ?? feedback.textContent;
      } catch (error) {
        feedback.textContent = sentenceOf(error);
        throw error;
      }
    });
    refresh(true);
  }

  /** Takes a changed part over; returns whether anything has changed. */
  const commit = (body: Body, next: Body) => !sameTransform(body, next) && ctx.edit((bodies) => withBody(bodies, next));

  function apply(next: number): void {
    act((body) => {
      const proportional = input("mesh-proportional").checked;
      const changed = transformedBody(body, { mode, axis, value: next, proportional });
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

  /** Moves the part so that its box stands somewhere else, and says whether it stood there already. */
  function fixture(name: CommandName, move: (body: Body) => Body, done: string, already: string): void {
    define(name, { run: () => act((body) => (commit(body, move(body)) ? done : already)) });
  }
  const box = (body: Body) => boundsOf(body, ctx.meshOf(body.id));
  const put = (body: Body, along: Axis, shift: number) =>
    transformedBody(body, { mode: "pos", axis: along, value: body.pos[along] + shift });

  fixture(
    "toBed",
    (body) => {
      const lowest = box(body).min[1];
      if (!Number.isFinite(lowest)) throw new Refusal("Nelze určit spodní plochu dílu.");
      return put(body, 1, -lowest);
    },
    "Díl posazen na podložku (Y = 0).",
    "Díl už leží na podložce (Y = 0).",
  );
  fixture(
    "toAxisX",
    (body) => {
      const { min, max } = box(body);
      return put(body, 0, -(min[0] + max[0]) / 2);
    },
    "Díl vystředěn na osu X = 0.",
    "Díl už leží na ose symetrie X = 0.",
  );
  fixture(
    "toCentre",
    (body) => centredBody(body, box(body)),
    "Díl vystředěn na střed podložky (X = 0, Z = 0).",
    "Díl už je uprostřed podložky (X = 0, Z = 0).",
  );
  fixture(
    "resetTurn",
    (body) => withTransform(body, "rot", [0, 0, 0]),
    "Otočení je vynulované.",
    "Otočení už je nulové.",
  );
  define("turn90", {
    run: () =>
      act((body) => {
        const angle = withinTurn(exactly(body.rot[axis] + 90));
        if (!commit(body, transformedBody(body, { mode: "rot", axis, value: angle }))) return undefined;
        return `Otočeno o +90° kolem osy ${AXIS_NAMES[axis]} (${angle}°).`;
      }),
  });

  button("align-apply").onclick = () => {
    const body = store.current();
    const other = store.find(target.value);
    if (!body || !other || ctx.exact().isBusy()) return;
    try {
      const chosen = AXES.filter((at) => alignAxes[at]?.checked);
      if (!chosen.length) throw new Refusal("Vyber alespoň jednu osu.");
      const [own, its] = [body, other].map(({ id }) => displayedBounds(ctx.meshOf(id)));
      if (!own || !its) throw new Refusal("Počkej na načtení obou dílů.");
      commit(body, alignedBody(body, own, its, select("align-anchor").value as Anchor, chosen));
      feedback.textContent = "Díl je zarovnaný.";
    } catch (error) {
      feedback.textContent = sentenceOf(error);
    }
  };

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

  const alignment = byId("align-panel", HTMLDetailsElement);
  /** Two hundred names would slow down every selection, so they are listed only while somebody sees them. */
  function listTargets(): void {
    alignment.hidden = store.bodies().length < 2;
    if (!alignment.open) return;
    const others = store.bodies().filter((body) => body !== store.current());
    const before = target.value;
    target.replaceChildren(...others.map(({ id, name }) => new Option(name, id, false, id === before)));
  }

  alignment.ontoggle = listTargets;

  function refresh(anyway = false): void {
    const body = store.current();
    panel.hidden = !body;
    if (!body) return;
    const busy = ctx.exact().isBusy();
    const isFixed = mode === "size" && (body.type === "cad" || body.type === "preset");
    if (spokenOf !== body.id) feedback.textContent = "";
    spokenOf = body.id;
    listTargets();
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
    for (const control of [...modes, ...axes, button("align-apply")]) control.disabled = busy;
  }
  return { refresh };
}
