import { MAX_BODIES } from "../../core/model/limits.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Bodies } from "../../core/model/types.ts";
import { define } from "../../core/platform/commands.ts";
import { button, input } from "../../core/platform/elements.ts";
import type { EditorContext } from "../editor-context.ts";
import { asWorldBox, looseBox } from "../scene/bounds.ts";
import { BUSY, without } from "../state/body-edits.ts";
import { checkCopies, copyBeside, copyInGroup } from "../state/copies.ts";
import { withEnvelopeBox } from "../state/new-bodies.ts";

/** What copies and removes parts. While several are selected, copying and removing mean all of them. */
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
      { select: "added", asGiven: true, frame: true },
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
      { select: "also-added", asGiven: true },
    );
    ctx.toast(`Duplikováno dílů: ${copied.length}`);
  }
  function remove(removed: Bodies): void {
    const { length: before } = store.bodies();
    if (!removed.length) return;
    ctx.edit((bodies) => without(bodies, removed), { select: "last" });
    if (removed.length > 1) ctx.toast(`Smazáno dílů: ${before - store.bodies().length}`);
  }
  function removeOne(): void {
    const body = store.current();
    if (body) remove([body]);
  }

  const areSeveral = () => store.selectedBodies().length > 1;
  define("duplicateOne", { run: () => ctx.attempt(duplicate) });
  define("duplicate", { run: () => ctx.attempt(areSeveral() ? duplicateSeveral : duplicate) });
  define("removeOne", { run: () => ctx.attempt(removeOne) });
  define("remove", { run: () => ctx.attempt(() => remove(store.selectedBodies())) });
  button("reference-create").onclick = () =>
    ctx.attempt(() => {
      const body = store.current();
      const mesh = body && ctx.meshOf(body.id);
      if (!mesh) return;
      if (ctx.exact().isBusy()) throw new Refusal(BUSY);
      const allowance = input("reference-clearance").valueAsNumber;
      const envelope = asWorldBox(looseBox(mesh));
      ctx.edit((bodies) => withEnvelopeBox(bodies, body, envelope, allowance), { select: "added", frame: true });
      ctx.toast("Box podle vnější obálky vytvořen. Původní díl slouží jako podklad.");
    });
}
