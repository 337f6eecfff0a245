import { MAX_PAINTED } from "../../core/model/limits.ts";
import { Refusal } from "../../core/model/refusal.ts";
import { define } from "../../core/platform/commands.ts";
import { button, input } from "../../core/platform/elements.ts";
import { raise } from "../../core/platform/page-events.ts";
import type { EditorContext } from "../editor-context.ts";
import type { SurfaceHit } from "../scene/rays.ts";
import { withBody } from "../state/body-edits.ts";

/** Single faces in a colour of their own. `begins` ends what else uses the taps on the model. */
export function setupPaintCard(ctx: EditorContext, begins: () => void): { refresh(): void } {
  const { store, surfaceMode } = ctx;
  const toggle = button("paint-mode");

  function paint(key: string | undefined): void {
    const body = store.current();
    if (!body || !key) return;
    const faceColors = { ...body.faceColors, [key]: input("paint-color").value };
    if (Object.keys(faceColors).length > MAX_PAINTED) throw new Refusal("Nejvýše 10 000 barevných oblastí na těleso.");
    ctx.edit((bodies) => withBody(bodies, { ...body, faceColors }));
  }

  const brush = {
    name: "paint" as const,
    tap({ object, faceIndex }: SurfaceHit): void {
      const { id, faceKeys } = object.userData;
      if (id === store.current()?.id) ctx.attempt(() => paint(faceKeys()[faceIndex ?? -1]));
      else ctx.toast("Maluj na právě vybraném tělese.");
    },
  };
  const isOn = () => surfaceMode.active() === brush;

  async function paintOrStop(): Promise<void> {
    const body = store.current();
    if (!body) return;
    const starts = !isOn();
    begins();
    ctx.exact().bodySelected();
    if (starts) {
      surfaceMode.begin(brush, body.id);
      raise("trelmo:mobile-panel", { panel: "edit", open: false });
    }
    ctx.refresh();
    if (starts) await ctx.exact().ensureFaces();
    if (isOn() || ctx.exact().mode() !== "face") return;
    // Whoever has stopped while the faces were computed wants whole parts again.
    ctx.exact().bodySelected();
    ctx.refresh();
  }
  // Nobody waits for the kernel to be able to stop.
  define("paint", { isMode: true, isOn, run: () => void paintOrStop() });
  button("paint-apply").onclick = () =>
    ctx.attempt(() => {
      const face = ctx.exact().faceIndex();
      if (face === undefined) throw new Refusal("Nejprve vyber CAD plochu klepnutím nebo ze seznamu.");
      paint(`c:${face}`);
    });

  return {
    refresh() {
      toggle.textContent = isOn() ? "Ukončit malování" : "Zapnout malování ploch";
    },
  };
}
