/*
 * Lets the selected part be changed by live modifiers, which stay on the body as data, and by two
 * lasting steps that put a new part in its place. Live changes go through one function that checks
 * the lock, makes the edit and resets the controls after a refusal. Baking and hollowing are
 * asynchronous and go through replacePart instead. The refresh carries the state of the part back
 * into the controls, and also decides which of them can be used.
 */
import { displayedTriangles } from "../../core/geometry/display-geometry.ts";
import { hasLiveMods } from "../../core/model/mods-schema.ts";
import { Refusal } from "../../core/model/refusal.ts";
import { sameDocument } from "../../core/model/same-document.ts";
import type { Body, LiveMods } from "../../core/model/types.ts";
import { attempt } from "../../core/platform/attempt.ts";
import { define } from "../../core/platform/commands.ts";
import { button, byId, input, select } from "../../core/platform/elements.ts";
import { showValue } from "../../core/platform/number-field.ts";
import type { After, EditorContext } from "../editor-context.ts";
import { bakedPart, TOO_LARGE, unitSurface } from "../scene/baked-part.ts";
import { replacePart } from "../scene/replaced-part.ts";
import { changed, withBody } from "../state/body-edits.ts";
import { arrayFor, withMods, withTaper } from "../state/modifiers.ts";
import type { ModellingTools } from "../tools-interface.ts";
import { setupSlider } from "./slider.ts";

/** Twenty copies of a large mesh would fill the memory, and do so again at every start of the app. */
const MAX_DISPLAYED = 1_000_000;
/**
 * Used twice: for the refusal thrown here on too many triangles, and as the message handed to the
 * edit for an invalid result.
 */
const OVER_LIMITS = "Takový modifikátor překročí limity projektu.";

/** The card "Modifikátory": what changes a part's shape and can be taken back, and what makes it permanent. */
export function setupModifiersCard(
  ctx: EditorContext,
  buildShell: ModellingTools["buildShellMeshBody"],
): { refresh(): void } {
  const { store } = ctx;
  const live = byId("mod-live", HTMLFieldSetElement);
  const subdiv = select("mod-subdiv");
  // The order is relied on below, where values are read from the fields and written back by
  // position.
  const row = ["count", "dx", "dy", "dz"].map((id) => input(`mod-array-${id}`));

  /** One undo step on the selected part. A refusal leaves the part, and so the controls go back to what it has. */
  function change(edit: (body: Body) => Body, after: After = {}, done = ""): void {
    const body = store.current();
    if (!body || body.locked) return;
    const isDone = ctx.attempt(() => {
      // Runs inside the attempt, so that a refusal thrown while the new body is made is caught
      // like one from the edit itself.
      const next = edit(body);
      // If the edit changes nothing, the same array is returned, so there is no new list of bodies
      // for the store.
      ctx.edit((bodies) => (sameDocument(next, body) ? bodies : withBody(bodies, next)), {
        staysOnBed: true,
        ...after,
      });
    });
    if (!isDone) refresh(true);
    else if (done) ctx.toast(done);
  }

  function setMods(patch: LiveMods): void {
    change(
      (body) => {
        const next = withMods(body, patch);
        // Counted on the finished candidate before it reaches the project, so an oversized one is
        // not built first. Exactly a million triangles still pass.
        if (displayedTriangles(next) > MAX_DISPLAYED) throw new Refusal(OVER_LIMITS);
        return next;
      },
      { invalid: OVER_LIMITS },
    );
  }

  // The taper sits on the body itself and not among the mods, so it takes its own way: 25 on the
  // slider becomes 0.25.
  const taper = setupSlider("mod-taper", " %", (value) => change((body) => withTaper(body, value / 100)));
  const twist = setupSlider("mod-twist", "°", (value) => setMods({ twist: value }));
  const bend = setupSlider("mod-bend", "°", (value) => setMods({ bend: value }));
  const noise = setupSlider("mod-noise", " mm", (value) => setMods({ noise: value }));
  subdiv.onchange = () => setMods({ subdiv: Number(subdiv.value) });
  for (const field of row) {
    field.onchange = () => {
      const body = store.current();
      // An emptied field gives 0, not the default beside it, as Number turns an empty text into 0.
      // Those defaults only satisfy the types.
      const [count = 1, dx = 0, dy = 0, dz = 0] = row.map(({ value }) => Number(value));
      if (body) setMods({ array: arrayFor(body, { count, dx, dy, dz }) });
      // The stored row may differ from what was typed, as when a distance is filled in for a new
      // count. The forced refresh writes the stored values into all four fields.
      refresh(true);
    };
  }

  button("mod-live-reset").onclick = () =>
    change((body) => changed(body, { mods: undefined }), {}, "Živé modifikátory vypnuty.");
  async function bake(): Promise<void> {
    const body = store.current();
    if (!body) return;
    // Modifiers and taper are taken off here, while the baked part is made from the body that
    // still has them. Leaving them on the result would apply them a second time.
    const plain = changed(body, { mods: undefined, taper: undefined });
    if (!(await replacePart(ctx, plain, [bakedPart(body)], { invalid: TOO_LARGE }))) return;
    ctx.toast("Modifikátory použity: díl je teď síť s výsledným tvarem.");
  }
  button("mod-live-apply").onclick = () => attempt(bake);

  async function hollow(): Promise<void> {
    const body = store.current();
    if (!body) return;
    const mesh = ctx.meshOf(body.id);
    if (!mesh || mesh.userData.pending) throw new Refusal("Počkej na načtení geometrie dílu.");
    // The 2 stands in only for an empty field; a typed 0 is a text that counts as given and goes
    // on to buildShell.
    const wall = Number(input("mod-shell-wall").value || 2);
    const shell = await buildShell(body, unitSurface(mesh), { wall, openTop: input("mod-shell-open").checked });
    // Building the shell takes time. If another part was selected or this one was edited
    // meanwhile, the current body is a different object and the result is dropped without a
    // message.
    if (store.current() !== body) return;
    // The allowed difference grows with the height: for a part 20 high it is 0.02 * 20 + 0.1, so
    // 0.5.
    const isDone = await replacePart(ctx, body, [shell], {
      invalid: "Výsledný plášť přesahuje limity projektu.",
      // An opening at the very top takes a little of the height.
      within: 0.02 * body.size[1] + 0.1,
    });
    if (isDone) ctx.toast(`Vytvořen dutý plášť (stěna ${wall} mm)`);
  }
  // With nothing selected the command still counts as possible, and hollow then returns without
  // doing anything. Only a locked part rules it out.
  define("hollow", { isPossible: () => !store.current()?.locked, run: () => attempt(hollow) });

  // Shows the current part in the controls. The forced form is for moments when a control may hold
  // a value the part did not take.
  function refresh(anyway = false): void {
    const body = store.current();
    if (!body) return;
    const { mods = {}, locked = false, mirrorX = false } = body;
    const isExact = body.type === "cad";
    const isLive = hasLiveMods(mods);
    const busy = ctx.exact().isBusy();
    button("mod-apply-mirror").hidden = !mirrorX;
    taper.show(Math.round((body.taper ?? 0) * 100), anyway);
    twist.show(mods.twist ?? 0, anyway);
    bend.show(mods.bend ?? 0, anyway);
    noise.show(mods.noise ?? 0, anyway);
    subdiv.value = String(mods.subdiv ?? 0);
    const { count = 1, dx = 0, dy = 0, dz = 0 } = mods.array ?? {};
    [count, dx, dy, dz].forEach((value, i) => {
      showValue(row[i]!, String(value), anyway);
    });
    // Disabling the fieldset disables the controls inside it in one go. The taper gets its own
    // switch below, as it also has to wait while the kernel is busy.
    live.disabled = isExact || locked;
    input("mod-taper").disabled = live.disabled || busy;
    // Only the mods count as live here; a taper on its own enables neither button.
    button("mod-live-reset").disabled = button("mod-live-apply").disabled = !isLive;
    byId("mod-live-note").textContent = note(isExact, isLive);
  }
  return { refresh };
}

/**
 * The exact part comes first, so its note is shown even if the body happens to carry modifiers.
 */
function note(isExact: boolean, isLive: boolean): string {
  if (isExact) return "U přesného CAD dílu živé modifikátory nejdou (použij Upravit síť nebo Dutý plášť).";
  return isLive ? "Modifikátory se počítají živě z původního tvaru; export i tisk je obsahují." : "";
}
