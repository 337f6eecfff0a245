/** The catalogue of preset shapes: inserts one, or changes the shape, size and parameters of a part that came from it. */

import { perAxis } from "../../core/model/axes.ts";
import { lookOf } from "../../core/model/look.ts";
import { PRESETS, presetBody, presetDefaults, presetError } from "../../core/model/preset-schema.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Body, PresetBody, PresetParams, Vec3 } from "../../core/model/types.ts";
import { attemptNow } from "../../core/platform/attempt.ts";
import { define } from "../../core/platform/commands.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, input, make } from "../../core/platform/elements.ts";
import { inLanguage } from "../../core/platform/i18n.ts";
import type { EditorContext } from "../editor-context.ts";
import { replacePart } from "../scene/replaced-part.ts";
import { BUSY, changed } from "../state/body-edits.ts";
import { checkRoom } from "../state/new-bodies.ts";
import { shipKit } from "../state/ship-kits.ts";

const DIMENSIONS = ["width", "height", "depth"] as const;
/** Every shape has a default for each of them. */
const PARAMETERS = Object.keys(presetDefaults("")) as (keyof ReturnType<typeof presetDefaults>)[];

export function setupPalette(ctx: EditorContext): { refresh(): void } {
  const box = dialog("shape-dialog");
  const name = input("shape-name");
  const submit = button("shape-submit");
  const field = (id: string) => input(`shape-${id}`);
  let shape = "heart";
  /** The part whose parameters are shown; none while a new one is made. */
  let editing: string | undefined;

  const choices = PRESETS.map((preset) => {
    const choice = make("button");
    choice.value = choice.dataset.shape = preset.id;
    choice.append(make("span", "", preset.icon), make("span", "", preset.name));
    choice.onclick = () => select(preset.id);
    return choice;
  });
  byId("shape-list").append(...choices);

  const showError = (reason: string) => {
    byId("shape-error").textContent = reason;
  };
  const size = () => perAxis((axis) => Number(field(DIMENSIONS[axis]).value));
  const parameters = (): PresetParams => Object.fromEntries(PARAMETERS.map((id) => [id, Number(field(id).value)]));

  function fill(lengths: Vec3, params: PresetParams): void {
    DIMENSIONS.forEach((id, axis) => {
      field(id).value = String(lengths[axis]);
    });
    for (const id of PARAMETERS) if (Object.hasOwn(params, id)) field(id).value = String(params[id]);
  }

  /** Starts from the catalogue's values; a name that the person gave stays. */
  function select(id: string): void {
    const [before, next] = [shape, id].map((each) => PRESETS.find((preset) => preset.id === each)!);
    shape = id;
    if (!editing || name.value === inLanguage(before!.name)) name.value = inLanguage(next!.name);
    fill(next!.size, presetDefaults(id));
    update();
  }

  function update(): void {
    for (const label of box.querySelectorAll<HTMLElement>("[data-shape-param]")) {
      label.hidden = !label.dataset.shapeParam?.split(" ").includes(shape);
    }
    // A ring is round, and as high as the rod that it is bent from.
    const isRing = shape === "torus";
    field("height").disabled = field("depth").disabled = isRing;
    if (isRing) {
      field("height").value = field("tube").value;
      field("depth").value = field("width").value;
    }
    const error = presetError(shape, size(), parameters());
    showError(error);
    submit.disabled = Boolean(error);
    for (const choice of choices) {
      const isChosen = choice.dataset.shape === shape;
      choice.classList.toggle("active", isChosen);
      choice.ariaPressed = String(isChosen);
    }
  }

  function open(part?: PresetBody): void {
    editing = undefined;
    select(part?.preset.shape ?? "heart");
    if (part) {
      editing = part.id;
      name.value = part.name;
      fill(part.size, part.preset.params);
      update();
    }
    byId("shape-title").textContent = editing ? "Upravit parametry tvaru" : "Vyber tvar a nastav rozměry";
    submit.textContent = editing ? "Uložit tvar" : "Vložit tvar";
    box.dataset.about = editing ?? "";
    openDialog(box);
  }

  /** False when the person would rather keep the old shape. */
  async function apply(body: Body): Promise<boolean> {
    if (ctx.exact().isBusy()) throw new Refusal(BUSY);
    const old = editing === undefined ? undefined : ctx.store.find(editing);
    if (editing !== undefined && !old) throw new Refusal("Upravovaný díl už v projektu není.");
    if (!old && !ctx.attempt(() => checkRoom(ctx.store.bodies()))) throw new Refusal("Projekt je plný.");
    ctx.surfaceMode.end();
    const after = { openPanel: true, staysOnBed: true };
    if (old) return replacePart(ctx, old, [reshaped(old, body)], { ...after, reach: Infinity });
    return ctx.edit((bodies) => [...bodies, body], { ...after, select: body, frame: true });
  }

  byId("shape-form", HTMLFormElement).oninput = update;
  byId("shape-form", HTMLFormElement).onsubmit = (event) => {
    event.preventDefault();
    attemptNow(async () => {
      if (!(await apply(presetBody(shape, size(), parameters(), name.value.trim())))) return;
      box.close();
      ctx.toast(editing ? "Parametry tvaru upraveny." : "Tvar vložen do projektu.");
    }, showError);
  };
  const chosen = () => {
    const part = ctx.store.current();
    return part?.type === "preset" ? part : undefined;
  };
  define("moreShapes", { run: () => open() });
  define("editShape", { isPossible: () => Boolean(chosen()), run: () => open(chosen()) });
  for (const kit of box.querySelectorAll<HTMLButtonElement>("[data-ship-part]")) {
    kit.onclick = () => {
      box.close();
      ctx.attempt(() => addShipParts(ctx, kit.dataset.shipPart ?? ""));
    };
  }
  return {
    refresh() {
      button("shape-edit").hidden = !chosen();
    },
  };
}

/** The old part in its new shape. */
const reshaped = (old: Body, { name, size, ...shape }: Body): Body =>
  changed({ ...shape, ...lookOf(old), name, size, pos: old.pos, rot: old.rot }, { mods: old.mods, taper: old.taper });

function addShipParts(ctx: EditorContext, kind: string): void {
  if (ctx.exact().isBusy()) throw new Refusal(BUSY);
  const parts = shipKit(kind);
  const [first] = parts;
  if (!first) return;
  checkRoom(ctx.store.bodies(), parts.length);
  ctx.edit((bodies) => [...bodies, ...parts], { select: first, frame: true, openPanel: true });
  ctx.toast(parts.length > 1 ? `Přidáno: ${first.name} (+symetrický pár)` : `Přidáno: ${first.name}`);
}
