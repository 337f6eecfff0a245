import { czechNumber } from "../../core/model/numbers.ts";
import type { Body } from "../../core/model/types.ts";
import { button, byId, input } from "../../core/platform/elements.ts";
import { showValue } from "../../core/platform/number-field.ts";
import type { EditorContext } from "../editor-context.ts";
import { changed, withBody } from "../state/body-edits.ts";

/** The selected part's name, colour and simple switches. */
export function setupPartBasics(ctx: EditorContext): { refresh(): void } {
  const { store } = ctx;
  const name = input("body-name");
  const color = input("color");
  const smooth = input("mesh-smooth");
  const reference = input("reference-flag");
  const liveMirror = input("mod-live-mirror");

  /** Changes the selected part, when there is one. */
  function change(changes: (body: Body) => Parameters<typeof changed>[1] | undefined) {
    ctx.attempt(() => {
      const body = store.current();
      const next = body && changes(body);
      if (next) ctx.edit((bodies) => withBody(bodies, changed(body, next)));
    });
  }

  color.onchange = () => change(() => ({ color: color.value }));
  name.onchange = () => {
    const old = store.current()?.name ?? "";
    const text = name.value.trim().slice(0, 100) || old;
    name.value = text;
    if (text !== old) change(() => ({ name: text }));
  };
  smooth.onchange = () => change(({ type }) => (type === "mesh" ? { smooth: smooth.checked || undefined } : undefined));
  reference.onchange = () => change(() => ({ reference: reference.checked }));
  button("paint-clear").onclick = () => change((body) => (body.faceColors ? { faceColors: undefined } : undefined));
  liveMirror.onchange = () => {
    change(({ locked }) => (locked ? undefined : { mirrorX: liveMirror.checked || undefined }));
    refresh();
    if (store.current()?.locked) return;
    ctx.toast(
      liveMirror.checked ? "Živé zrcadlení X zapnuto — pravá i levá strana se mění společně" : "Živé zrcadlení vypnuto",
    );
  };

  function refresh() {
    const body = store.current();
    byId("properties").hidden = !body;
    reference.checked = !!body?.reference;
    if (!body) return;
    showValue(name, body.name);
    color.value = body.color;
    liveMirror.checked = !!body.mirrorX;
    byId("mesh-tools").hidden = body.type !== "mesh";
    smooth.checked = !!body.smooth;
    const triangles = czechNumber(body.type === "mesh" ? body.mesh.triangles : 0);
    byId("mesh-info").textContent =
      body.type === "mesh" && body.sculpted
        ? `Tvarovaná síť · ${triangles} trojúhelníků`
        : `STL síť · ${triangles} trojúhelníků`;
  }
  return { refresh };
}
