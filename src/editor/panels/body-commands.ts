import { MAX_BODIES } from "../../core/model/limits.ts";
import { Refusal } from "../../core/model/refusal.ts";
import { define } from "../../core/platform/commands.ts";
import { button, input } from "../../core/platform/elements.ts";
import type { EditorContext } from "../editor-context.ts";
import { asWorldBox, looseBox } from "../scene/bounds.ts";
import { BUSY, LOCKED, without } from "../state/body-edits.ts";
import { checkCopies, copyBeside, copyInGroup } from "../state/copies.ts";
import { withEnvelopeBox } from "../state/new-bodies.ts";

/** What copies and removes parts. While several are ticked, copying and removing mean all of them. */
export function setupBodyCommands(ctx: EditorContext): void {
  const { store } = ctx;

  function duplicate(): void {
    const body = store.current();
    if (!body) return;
    ctx.edit(
      (bodies) => {
        checkCopies(bodies, [body]);
        return [...bodies, copyBeside(body)];
      },
      { select: "added", asGiven: true, frame: "fit" },
    );
  }
  function duplicateSeveral(): void {
    const copied = store.selectedBodies().filter((body) => !body.locked);
    if (!copied.length || store.bodies().length + copied.length > MAX_BODIES) return;
    ctx.edit(
      (bodies) => {
        checkCopies(bodies, copied);
        return [...bodies, ...copied.map(copyInGroup)];
      },
      { select: "tick-added", asGiven: true },
    );
    ctx.toast(`Duplikováno dílů: ${copied.length}`);
  }
  function remove(): void {
    const body = store.current();
    if (!body) return;
    if (body.locked) throw new Refusal(LOCKED);
    ctx.edit((bodies) => without(bodies, [body]), { select: "last", frame: "fit" });
  }
  function removeSeveral(): void {
    const removed = store.selectedBodies().filter((body) => !body.locked);
    if (!removed.length) return;
    store.clearTicks();
    ctx.edit((bodies) => without(bodies, removed), { select: "last", frame: "fit" });
    ctx.toast(`Smazáno dílů: ${removed.length}`);
  }

  const areTicked = () => store.tickedCount() > 1;
  define("duplicateOne", { run: () => ctx.attempt(duplicate) });
  define("duplicate", { run: () => ctx.attempt(areTicked() ? duplicateSeveral : duplicate) });
  define("removeOne", { run: () => ctx.attempt(remove) });
  define("remove", { run: () => ctx.attempt(areTicked() ? removeSeveral : remove) });
  button("reference-create").onclick = () =>
    ctx.attempt(() => {
      const body = store.current();
      const mesh = body && ctx.meshOf(body.id);
      if (!mesh) return;
      if (ctx.exact().isBusy()) throw new Refusal(BUSY);
      const allowance = input("reference-clearance").valueAsNumber;
      const envelope = asWorldBox(looseBox(mesh));
      ctx.edit((bodies) => withEnvelopeBox(bodies, body, envelope, allowance), { select: "added", frame: "fit" });
      ctx.toast("Box podle vnější obálky vytvořen. Původní díl slouží jako podklad.");
    });
}
