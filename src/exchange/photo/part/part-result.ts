/** The fourth step: the draft as an exact solid, and how it gets into the project. */

import type { CadClient, CreateCadClient } from "../../../cad/cad-interface.ts";
import { add, turned } from "../../../core/geometry/vectors.ts";
import { cadBody } from "../../../core/model/cad-schema.ts";
import { lookOf } from "../../../core/model/look.ts";
import { photoRecipe } from "../../../core/model/photo-outline.ts";
import { withPercent } from "../../../core/model/phrases.ts";
import { Refusal, sentenceOf } from "../../../core/model/refusal.ts";
import type { Body, CadResult } from "../../../core/model/types.ts";
import { button, byId } from "../../../core/platform/elements.ts";
import { inLanguage } from "../../../core/platform/i18n.ts";
import { loadedOnce } from "../../../core/platform/loaded-once.ts";
import type { PartPreview } from "./part-preview.ts";
import type { PhotoDesk, PhotoHost } from "./photo-desk.ts";

const COLOR = "#4d8ada";

const previewModule = loadedOnce(() => import("./part-preview.ts"));

/**
 * Joins the CAD client, the 3D view and the project. build computes a solid from the draft and
 * keeps it in result; create turns that result into a body and hands it to the host; drop makes
 * both the result and a computation under way worthless.
 */
export function setupPartResult(desk: PhotoDesk, host: PhotoHost, createCADClient: CreateCadClient) {
  const client: CadClient = createCADClient({
    status(status, percent) {
      const text = status === "loading" ? "Spouštím přesné CAD jádro…" : "Počítám uzavřené těleso…";
      // Progress that arrives after a drop is ignored, as busy is false by then. The variable is
      // declared further down, so the client must not report before this setup has passed that
      // line.
      if (busy) say(withPercent(text, percent));
    },
  });
  let view: PartPreview | undefined;
  let shown = false;
  let busy = false;
  let creating = false;
  /** The finished solid, and the project that was open when it was begun. */
  let result: { solid: CadResult; project: string | undefined } | undefined;
  /** Counts computations; only the newest may land. */
  let generation = 0;

  function say(text: string) {
    byId("photo-model-loading").textContent = text;
  }

  function fail(message: string) {
    byId("photo-model-error").textContent = message;
    // An empty message hides the text together with the retry button.
    byId("photo-model-error").hidden = button("photo-retry").hidden = !message;
  }

  function drop() {
    // A build still waiting sees another number and lands nowhere. Its finally block then leaves
    // busy alone too, which is why busy is reset here.
    generation++;
    busy = false;
    result = undefined;
    fail("");
    client.cancel();
  }

  async function build() {
    drop();
    // Read after drop, which has just raised the counter; taken earlier, it would make this build
    // outdated from the start.
    const token = generation;
    const project = host.getProjectId();
    const isCurrent = () => token === generation && host.getProjectId() === project;
    busy = true;
    say("Počítám skutečný 3D díl…");
    byId("photo-model-summary").textContent = "";
    view?.clear();
    desk.refresh();
    try {
      const solid = await client.analyze(photoRecipe(desk.draft, desk.photo), { normalizeResult: true });
      const loaded = await loadView();
      // Asked after both waits, since the draft or the project may have changed during either. An
      // outdated solid must not reach the view or result.
      if (!isCurrent()) return;
      loaded.show(solid);
      result = { solid, project };
      byId("photo-model-summary").textContent = summaryOf(solid);
    } catch (error) {
      if (isCurrent()) fail(sentenceOf(error));
    } finally {
      // Tests only the counter, not the project: if the project changed and no newer build or drop
      // followed, this build still has to end its own busy state. After a newer one, busy belongs
      // to that.
      if (token === generation) {
        busy = false;
        desk.refresh();
      }
    }
  }

  async function loadView(): Promise<PartPreview> {
    if (view) return view;
    const { createPhotoPreview } = await previewModule();
    try {
      // Two builds can wait for the module at the same time; the second one takes the view that
      // the first has made instead of adding another canvas.
      view ??= createPhotoPreview(byId("photo-model-preview"));
      // The step may have been shown or hidden before there was a view, so it takes over the last
      // known state.
      view.setVisible(shown);
      return view;
    } catch {
      // Replaces whatever went wrong while the view was set up. A failed import happens before the
      // try and reaches build with its own error.
      throw new Refusal("3D zobrazení není dostupné. Aktualizuj Android System WebView.");
    }
  }

  async function create() {
    // creating blocks a second press while the host is still putting the first body in.
    if (!result || busy || creating) return;
    const { solid, project } = result;
    if (!project || host.getProjectId() !== project) return host.toast("Projekt se změnil. Vytvoř náhled znovu.");
    // Looked up before the host is called, because afterwards the new body could be found too and
    // the message would speak of an update.
    const earlier = madeBody();
    const body = partOf(solid, desk.draft.intent === "holder", earlier);
    creating = true;
    desk.refresh();
    try {
      await host.onCreate(body, project);
      host.toast(
        earlier
          ? "Díl byl aktualizován. Zkontroluj navazující detaily."
          : "Díl vložený do editoru. Můžeš upravovat a exportovat.",
      );
    } catch (error) {
      // The error is only told, not passed on, so that the check below still runs after a failure.
      host.toast(sentenceOf(error));
    }
    creating = false;
    // It may be in the model although it could not be saved yet; another try must not make a second one.
    if (host.getProjectId() === project && host.getExistingBody(body.id)) desk.save({ generatedBodyId: body.id });
    else desk.refresh();
  }

  /** The body that this draft made before, while it still exists. */
  function madeBody(): Body | undefined {
    const { generatedBodyId } = desk.draft;
    return generatedBodyId ? host.getExistingBody(generatedBodyId) : undefined;
  }

  button("photo-retry").onclick = () => void build();
  button("photo-model-iso").onclick = () => view?.fit();
  button("photo-model-top").onclick = () => view?.fit(true);

  return {
    build,
    create,
    drop,
    /** Another project's draft is shown. */
    forget() {
      drop();
      // A creation still awaited for the former project must not keep this one locked. Unlike drop
      // alone, forget also takes the old part off the view.
      creating = false;
      view?.clear();
    },
    setVisible(visible: boolean) {
      if (visible === shown) return;
      shown = visible;
      view?.setVisible(visible);
    },
    isCreating: () => creating,
    isReady: () => result !== undefined && !busy,
    isBusy: () => busy,
    isMade: () => madeBody() !== undefined,
    refresh() {
      byId("photo-model-loading").hidden = !busy;
    },
  };
}

/**
 * Makes the body for the project. With an earlier one it takes over that body's look, position and
 * rotation, otherwise it gets a new id, the default name and color.
 */
function partOf(solid: CadResult, isHolder: boolean, earlier: Body | undefined): Body {
  const name = inLanguage(isHolder ? "Držák z fotografie" : "Díl z fotografie");
  const body = cadBody(earlier ? lookOf(earlier) : { id: crypto.randomUUID(), name, color: COLOR }, solid);
  // A new part stands on the bed; an earlier one stays where it was put, on its underside.
  if (!earlier) return { ...body, pos: [0, body.size[1] / 2, 0], rot: [0, 0, 0] };
  const { pos, rot } = earlier;
  // The position is the middle of the body, so a changed height has to move it by half the
  // difference, along the body's own turned up axis. From a height of 10 to 16 it moves by 3, and
  // the underside stays in place.
  return { ...body, pos: add(pos, turned([0, (body.size[1] - earlier.size[1]) / 2, 0], rot)), rot };
}

function summaryOf({ size, volume, solidCount }: CadResult): string {
  const lengths = size.map((length) => length.toFixed(2)).join(" × ");
  // Cubic millimetres become cubic centimetres: a volume of 12500 is shown as 12.50.
  return `${lengths} mm · ${(volume / 1000).toFixed(2)} cm³ · ${solidCount} uzavřené těleso`;
}
