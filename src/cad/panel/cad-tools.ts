/** The exact tools of the editor: what is picked on the selected part, and the operations that turn it into a new solid. */
import "./cad-panel.css";
import { isMeshLike, localRecipe, placedRecipe } from "../../core/model/cad-schema.ts";
import { hasPaintedFaces, isReshaped } from "../../core/model/exact-surface.ts";
import { refuseLocked } from "../../core/model/parts.ts";
import { Refusal, sentenceOf } from "../../core/model/refusal.ts";
import type { Bodies, Body, CadResult, FaceReference, RecipeNode } from "../../core/model/types.ts";
import { byId } from "../../core/platform/elements.ts";
import type { ExactGeometry, ExactHost, PickMode } from "../../editor/tools-interface.ts";
import { createCADClient } from "../cad-client.ts";
import type { CadStatus } from "../cad-interface.ts";
import { kernelText } from "../kernel-texts.ts";
import { knownSolids as results } from "../part-client.ts";
import { storeSolid } from "../stored-solids.ts";
import { createWorkNote } from "../work-note/work-note.ts";
import { setupBooleanDialog } from "./boolean-dialog.ts";
import { setupEdgeDialog } from "./edge-dialog.ts";
import { createEditorLock } from "./editor-lock.ts";
import { holeTool, mirroredBody, nextBody, nextColors, withinLimits } from "./exact-steps.ts";
import { createExactWork } from "./exact-work.ts";
import { setupFeatureDialog } from "./feature-dialog.ts";
import type { PanelContext, PickedPart } from "./panel-context.ts";
import { setupPanelView } from "./panel-view.ts";
import { createSurfaceLoader } from "./surface-loader.ts";

/**
 * The face and the edges are held as places in the result's lists, not as the kernel's ids, so
 * they mean something only together with the result they were picked on. That is why a change of
 * part or shape has to clear them.
 */
interface Picks {
  readonly mode: PickMode;
  readonly face?: number | undefined;
  readonly edges: ReadonlySet<number>;
}

const NO_EDGES: ReadonlySet<number> = new Set();
/**
 * The refusal in toggleEdge spells this number out in its text, so the two have to change
 * together.
 */
const MAX_EDGES = 32;

/** The dialogs that cover the model while a step is computed for them. */
const DIALOGS =
  "#cad-edge-dialog, #cad-feature-dialog, #cad-boolean-dialog, #shell-dialog, #draft-dialog, #params-dialog";

export function setupCADTools(host: ExactHost): ExactGeometry {
  const client = createCADClient({ status: showStatus });
  const lock = createEditorLock();
  let picks: Picks = { mode: "body", edges: NO_EDGES };

  // Called when a job begins and again when it ends or is reset. The lock comes first in both
  // cases, so what is drawn next already meets the fields in their new state. The start redraws
  // just the panel, the end asks the host for a full render.
  const work = createExactWork(client, (isBusy) => {
    lock(isBusy);
    showNotes();
    if (isBusy) refresh();
    else host.render();
  });
  // These callbacks reach for the note and the context that are made further down, so the loader
  // must not call them while it is still being created.
  const loader = createSurfaceLoader({
    ...host,
    status: showStatus,
    progress: (done, all) => beside.say(`Počítám geometrii… ${done} / ${all}`),
    changed: showNotes,
    // A rejected promise inside attempt takes a loading failure along the same path as a failed
    // step: one line in the panel and a toast.
    failed: (error) => void context.attempt(() => Promise.reject(error)),
  });
  // What the stop button ends is decided when it is pressed: the running job if there is one,
  // otherwise the loading of surfaces.
  const beside = createWorkNote("#cad-panel, #viewport-work", () => (work.isBusy() ? work : loader).stop());
  const above = createWorkNote(DIALOGS, work.stop);

  // Both notes get the text whether or not they are in sight; showNotes decides that apart from
  // the wording.
  function showStatus(status: CadStatus, percent?: number) {
    byId("cad-status").dataset.state = status;
    // The panel may be out of sight.
    const isAtWork = status === "loading" || status === "working";
    byId("viewport-status").hidden = !isAtWork;
    document.body.classList.toggle("kernel-at-work", isAtWork);
    for (const note of [beside, above]) note.say(kernelText(status, percent));
  }
  // Loading surfaces in the background shows the note beside the model but not the one over the
  // dialogs, because the dialogs wait for jobs alone.
  function showNotes() {
    beside.show(work.isBusy() || loader.isLoading());
    above.show(work.isBusy());
  }

  // Whatever is not named falls back to nothing picked, so pick({}) clears everything and picking
  // a face drops the edges. It does not draw; choose does.
  function pick(next: Partial<Picks>) {
    picks = { mode: "body", edges: NO_EDGES, ...next };
  }
  function choose(next: Partial<Picks>) {
    pick(next);
    host.render();
  }

  // Undefined without a selected part or while its result is not known. A face number outside the
  // result gives no face, and unknown edge numbers drop out. Edges come in the order of the
  // result, not in the order of picking.
  function picked(): PickedPart | undefined {
    const body = host.current();
    const result = body && results.of(body);
    if (!result) return undefined;
    const face = picks.face === undefined ? undefined : result.faces[picks.face];
    return { body, result, face, edges: result.edges.filter(({ index }) => picks.edges.has(index)) };
  }

  /** The part that a result becomes. Its solid is known from now on. */
  function solidPart(body: Body, result: CadResult): Body {
    results.keep(result);
    void storeSolid(result);
    return nextBody(body, result);
  }
  // The picks go before the commit, since their numbers belong to the old solid and anything drawn
  // by the commit would read them against the new one. Trimming comes last, when the host's list
  // already holds the new parts.
  function put(next: Bodies, how?: { staysOnBed: boolean }) {
    pick({});
    host.commit(next, how);
    results.trim(host.getBodies());
  }

  const context: PanelContext = {
    host,
    picked,
    isBusy: work.isBusy,
    stop: work.stop,
    showError,
    // An answer of true without a question means that the part has nothing to lose by the step.
    async agrees(body) {
      if (!isReshaped(body)) return true;
      const text = "Přesný krok vychází ze základního tvaru. Zúžení a živé modifikátory z dílu zmizí.";
      return host.ask("Pokračovat bez modifikátorů?", text, "Pokračovat");
    },
    // A refusal of a locked part is thrown before any work starts. Undefined means that nothing
    // may be applied: other work was running, the work was reset, or the dialog was closed
    // meanwhile. Kernel failures are thrown to the caller.
    async solve(body, root, { box, revises } = {}) {
      refuseLocked(body);
      // A painted part sends its recipe from before the step, so that the faces of the result can
      // be traced back to the painted ones. A caller that passes its own revises replaces this.
      const before = hasPaintedFaces(body) ? { before: localRecipe(body) } : undefined;
      const options = { normalizeResult: true, revises: revises ?? before };
      box?.addEventListener("close", work.stop);
      try {
        const result = await work.run(() => client.analyze(withinLimits(root), options));
        // The dialog's state is asked directly, because its close event arrives later than the
        // closing and may not have stopped the work in time.
        return box && !box.open ? undefined : result;
      } finally {
        // Without this, closing the same dialog later would cancel work that has nothing to do
        // with this call.
        box?.removeEventListener("close", work.stop);
      }
    },
    // The result takes the place of the part with the same id, while the used-up part is dropped
    // by identity. With parts A, B, C, body A and used C, the list becomes the new A and B.
    apply(body, result, used) {
      const made = solidPart(body, result);
      put(host.getBodies().flatMap((each) => (each === used ? [] : each.id === body.id ? made : each)));
    },
    // A failure of the action ends here as a message, so callers may leave the promise unawaited.
    // The earlier message is cleared first, or it would outlast a step that succeeds.
    async attempt(act) {
      showError("");
      try {
        await act();
      } catch (error) {
        const message = sentenceOf(error);
        showError(message);
        host.toast(message);
      }
    },
  };

  const edgeDialog = setupEdgeDialog(context);
  const openFeature = setupFeatureDialog(context);
  const openBoolean = setupBooleanDialog(context);
  const view = setupPanelView({
    // Going back to the whole part needs no geometry and happens at once. Faces and edges may have
    // to be computed first.
    chooseMode: (mode) => (mode === "body" ? choose({}) : void beginPicking(mode)),
    chooseFace: (face) => choose({ mode: "face", face }),
    toggleEdge,
    openEdges: edgeDialog.open,
    openFeature,
    openBoolean,
  });

  function refresh() {
    const body = host.current();
    const state = { body, bodies: host.getBodies(), ...picks, picked: picked(), isBusy: work.isBusy() };
    view.show(state);
  }

  // Works on a copy, so a refused pick leaves the old set as it was. Deleting tells whether the
  // edge was there: if not, it is added. With 32 edges picked, one more is refused, and the
  // refresh brings the panel back to the 32 that still hold.
  function toggleEdge(index: number) {
    if (work.isBusy()) return;
    const edges = new Set(picks.edges);
    if (!edges.delete(index)) edges.add(index);
    if (edges.size > MAX_EDGES) {
      host.toast("Pro jednu operaci vyber nejvýše 32 hran.");
      refresh();
    } else choose({ mode: "edge", edges });
  }

  // Belongs to the latest call. If a second one begins before the first has ended, the first finds
  // another promise here and leaves it alone, so whoever reads it still waits for the newer one.
  let preparing: Promise<void> | undefined;
  async function beginPicking(mode: PickMode) {
    const begun = prepare(mode);
    preparing = begun;
    await begun;
    if (preparing === begun) preparing = undefined;
  }

  /** Makes the faces and edges of the selected part known, so that they can be picked. */
  async function prepare(mode: PickMode) {
    const body = host.current();
    if (!body || isMeshLike(body)) return;
    await work.whenIdle();
    // The selection may have changed during the wait, and another waiter woken at the same moment
    // may have started a job already. Parts are compared by identity, so an edited part counts as
    // another one too.
    if (host.current() !== body || work.isBusy()) return;
    await context.attempt(async () => {
      if (!results.of(body)) {
        await client.load();
        if (host.current() !== body) return;
        const result = await work.run(() => client.analyze(localRecipe(body)));
        // Stopped by a reset or overtaken by other work: the mode stays as it was.
        if (!result) return;
        results.keep(result);
        results.trim(host.getBodies());
      }
      choose({ mode });
    });
  }

  /** The part with one more step, as long as it stays the selected one. */
  async function stepOnSelected(body: Body, step: RecipeNode): Promise<boolean> {
    // False covers a declined question, a computation without a result and a selection that
    // changed while the kernel worked; the part is left untouched in each case. Failures are
    // thrown on to the caller.
    if (!(await context.agrees(body))) return false;
    const result = await context.solve(body, placedRecipe(body, step));
    if (!result || host.current() !== body) return false;
    context.apply(body, result);
    return true;
  }

  // A face that lacks a centre or a normal is refused with the same sentence as a missing one, as
  // the step could not refer to it.
  function pickedPlane(refusal: string): { body: Body; face: FaceReference } {
    const part = picked();
    const { center, normal } = part?.face ?? {};
    if (!part || !center || !normal) throw new Refusal(refusal);
    return { body: part.body, face: { center, normal } };
  }

  return {
    isBusy: () => work.isBusy() || edgeDialog.isOpen(),
    async whenReady(signal) {
      loader.resume();
      const isWaiting = loader.isLoading() || work.isBusy() || edgeDialog.isOpen();
      // Each of the three can begin again while another is awaited, so all are asked anew after
      // every round. An aborted signal ends the loop.
      while (!signal?.aborted && (loader.isLoading() || work.isBusy() || edgeDialog.isOpen())) {
        await loader.whenLoaded(signal);
        await work.whenIdle(signal);
        await edgeDialog.whenClosed(signal);
      }
      // Tells whether there was anything to wait for at the start, not whether it has finished.
      return isWaiting;
    },
    mode: () => picks.mode,
    preparing: () => preparing,
    dataFor: results.of,
    faceIndex: () => picks.face,
    edgeIndices: () => picks.edges,
    // The caller gives the kernel's id of the face, the picks keep its index. A part that is not
    // selected, or an id that the result does not know, changes nothing.
    pickFace(body, faceId) {
      if (body.id !== host.current()?.id || work.isBusy()) return;
      const face = results.of(body)?.faces.find(({ id }) => id === faceId);
      if (face) choose({ mode: "face", face: face.index });
    },
    pickEdge(body, edgeId) {
      if (body.id !== host.current()?.id) return;
      const edge = results.of(body)?.edges.find(({ id }) => id === edgeId);
      if (edge) toggleEdge(edge.index);
    },
    bodySelected() {
      pick({});
      const body = host.current();
      if (body && loader.isMissing(body)) loader.resume();
    },
    reset() {
      // The dialog closes first and takes its preview along. After work.reset a job still under
      // way yields undefined, so it cannot bring its result into the new project.
      edgeDialog.close();
      work.reset();
      loader.reset();
      pick({});
    },
    refresh,
    hydrate: loader.load,
    ensureFaces: () => prepare("face"),
    // Computes the next shape just to learn which painted faces live on; its result is not kept.
    // An unpainted part costs no computation.
    async colorsFor(body, next) {
      if (!hasPaintedFaces(body)) return undefined;
      const revises = { before: localRecipe(body) };
      const result = await work.run(() => client.analyze(localRecipe(next), { revises }));
      return result && nextColors(body, result);
    },
    // The recipe sent is that of the original, and the mirrored solid comes back. That result is
    // kept like the result of a step, but the copy is handed to the caller and not committed here.
    async mirrored(body, copy) {
      await work.whenIdle();
      const result = await work.run(() => client.analyze(localRecipe(body), { mirrors: true }));
      if (!result) return undefined;
      results.keep(result);
      void storeSolid(result);
      return mirroredBody(body, copy, result);
    },
    async cutHole(body, hole, signal) {
      if (host.current() !== body) return false;
      const tool = holeTool(body.size[1], hole);
      signal?.addEventListener("abort", work.stop);
      return stepOnSelected(body, { kind: "boolean", op: "cut", left: localRecipe(body), right: tool });
    },
    async shellSelected(thickness) {
      const { body, face } = pickedPlane("Nejdřív vyber rovnou plochu, která má zůstat otevřená.");
      return stepOnSelected(body, { kind: "shell", source: localRecipe(body), thickness, face });
    },
    async draftSelected(angle) {
      const { body, face } = pickedPlane("Nejdřív vyber rovnou plochu, od které se má úkos měřit (třeba spodek).");
      return stepOnSelected(body, { kind: "draft", source: localRecipe(body), angle, face });
    },
    // Gives the new part back without committing it, so that several can be rebuilt and then put
    // in place together by putRebuilt. A part deleted during the computation yields undefined;
    // here the id decides, so a part changed meanwhile still counts.
    async rebuilt(body, root, removed) {
      await work.whenIdle();
      const bound = body.type === "cad" ? Object.keys(body.bindings ?? {}) : [];
      const revises = { before: localRecipe(body), removed, bound };
      const result = await context.solve(body, placedRecipe(body, root), { revises });
      return result && host.getBodies().some(({ id }) => id === body.id) ? solidPart(body, result) : undefined;
    },
    // One commit for all parts. They are matched by id, so a rebuilt part that is no longer in the
    // list is left out.
    putRebuilt(parts) {
      const made = new Map(parts.map((part) => [part.id, part]));
      put(
        host.getBodies().map((body) => made.get(body.id) ?? body),
        { staysOnBed: true },
      );
    },
  };
}

/** The panel and its dialogs show the same message, as only one of them is in sight. */
function showError(message: string): void {
  for (const line of document.querySelectorAll("#cad-error, [data-cad-error]")) line.textContent = message;
}
