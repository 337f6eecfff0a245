import { MAX_BODIES } from "../../core/model/limits.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Body } from "../../core/model/types.ts";
import { button, input } from "../../core/platform/elements.ts";
import type { After, EditorContext } from "../editor-context.ts";
import { asWorldBox, looseBox } from "../scene/bounds.ts";
import { BUSY } from "../state/body-edits.ts";
import { checkCopies, copyBeside, copyInGroup, mirroredCopy, nameOfMirrored } from "../state/copies.ts";
import { withEnvelopeBox } from "../state/new-bodies.ts";

/** Buttons that make new parts from selected ones. */
export function setupBodyCommands(ctx: EditorContext): void {
  const { store } = ctx;

  function copy(make: (body: Body) => Body, frame: After["frame"]): void {
    const body = store.current();
    if (!body) return;
    ctx.edit(
      (bodies) => {
        checkCopies(bodies, [body]);
        return [...bodies, make(body)];
      },
      { select: "added", ...(frame && { frame }) },
    );
  }

  /** Answers how many copies there are now. Without room for all of them there is none. */
  function copySeveral(make: (body: Body) => Body, after: After = {}): number {
    const copied = store.selectedBodies().filter((body) => !body.locked);
    if (!copied.length || store.bodies().length + copied.length > MAX_BODIES) return 0;
    ctx.edit(
      (bodies) => {
        checkCopies(bodies, copied);
        return [...bodies, ...copied.map(make)];
      },
      { ...after, select: "tick-added" },
    );
    return copied.length;
  }

  button("duplicate").onclick = () => ctx.attempt(() => copy(copyBeside, "fit"));
  button("mirror-x").onclick = () =>
    ctx.attempt(() => {
      if (!store.current()) return;
      copy((body) => mirroredCopy(body, nameOfMirrored(body)), "keep-direction");
      ctx.toast("Vytvořena zrcadlová kopie podle osy X");
    });
  button("multi-mirror").onclick = () =>
    ctx.attempt(() => {
      const count = copySeveral((body) => mirroredCopy(body), { frame: "keep-direction" });
      if (count) ctx.toast(`Zrcadleno dílů: ${count}`);
    });
  button("multi-duplicate").onclick = () =>
    ctx.attempt(() => {
      const count = copySeveral(copyInGroup);
      if (count) ctx.toast(`Duplikováno dílů: ${count}`);
    });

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
