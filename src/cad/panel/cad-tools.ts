/** The exact tools of the editor: what is picked on the selected part, and the operations that turn it into a new solid. */
import "./cad-panel.css";
import { isMeshLike, localRecipe, placedRecipe, recipeKey } from "../../core/model/cad-schema.ts";
import { isReshaped, needsExactSurface } from "../../core/model/exact-surface.ts";
import { Refusal, sentenceOf } from "../../core/model/refusal.ts";
import type { Body, CadResult, FaceReference, RecipeNode } from "../../core/model/types.ts";
import { byId } from "../../core/platform/elements.ts";
import { unlessAborted } from "../../core/platform/waiting.ts";
import type { ExactGeometry, ExactHost, PickMode } from "../../editor/tools-interface.ts";
import { createCADClient } from "../cad-client.ts";
import type { CadStatus } from "../cad-interface.ts";
import { knownSolids as results } from "../part-client.ts";
import { KERNEL_TEXTS } from "../work-note/kernel-texts.ts";
import { createWorkNote } from "../work-note/work-note.ts";
import { setupBooleanDialog } from "./boolean-dialog.ts";
import { setupEdgeDialog } from "./edge-dialog.ts";
import { createEditorLock } from "./editor-lock.ts";
import { holeTool, isPainted, nextBody, withinLimits } from "./exact-steps.ts";
import { createExactWork } from "./exact-work.ts";
import { setupFeatureDialog } from "./feature-dialog.ts";
import type { PanelContext, PickedPart } from "./panel-context.ts";
import { setupPanelView } from "./panel-view.ts";

interface Picks {
  readonly mode: PickMode;
  readonly face?: number | undefined;
  readonly edges: ReadonlySet<number>;
}

const NO_EDGES: ReadonlySet<number> = new Set();
const MAX_EDGES = 32;
const NEXT_TRY_MS = 10_000;

/** Where this kernel's work is shown: beside the model, and in the dialogs that cover it. */
const PLACES =
  "#cad-panel, #viewport-work, #cad-edge-dialog, #cad-feature-dialog, #cad-boolean-dialog, #shell-dialog, #draft-dialog, #params-dialog";

export function setupCADTools(host: ExactHost): ExactGeometry {
  let status: CadStatus = "idle";
  const client = createCADClient({
    status(next) {
      status = next;
      byId("cad-status").dataset.state = status;
      note.say(KERNEL_TEXTS[status]);
    },
  });
  const lock = createEditorLock();
  /** Parts that the kernel could not compute; asking again would lock the editor after every edit. */
  const refused = new Set<string>();
  let picks: Picks = { mode: "body", edges: NO_EDGES };

  const work = createExactWork(client, (isBusy) => {
    lock(isBusy);
    note.show(isBusy);
    if (isBusy) refresh();
    else host.render();
  });
  const note = createWorkNote(PLACES, work.stop);

  function pick(next: Partial<Picks>) {
    picks = { mode: "body", edges: NO_EDGES, ...next };
  }
  function choose(next: Partial<Picks>) {
    pick(next);
    host.render();
  }

  function picked(): PickedPart | undefined {
    const body = host.current();
    const result = body && results.of(body);
    if (!result) return undefined;
    const face = picks.face === undefined ? undefined : result.faces[picks.face];
    return { body, result, face, edges: result.edges.filter(({ index }) => picks.edges.has(index)) };
  }

  const context: PanelContext = {
    host,
    picked,
    isBusy: work.isBusy,
    stop: work.stop,
    showError,
    async agrees(body) {
      if (!isReshaped(body)) return true;
      const text = "Přesný krok vychází ze základního tvaru. Zúžení a živé modifikátory z dílu zmizí.";
      return host.ask("Pokračovat bez modifikátorů?", text, "Pokračovat");
    },
    async solve(body, root, { box, revises } = {}) {
      const before = isPainted(body) ? { before: localRecipe(body) } : undefined;
      const options = { normalizeResult: true, revises: revises ?? before };
      box?.addEventListener("close", work.stop);
      try {
        const result = await work.run(() => client.analyze(withinLimits(root), options));
        return box && !box.open ? undefined : result;
      } finally {
        box?.removeEventListener("close", work.stop);
      }
    },
    apply(body, result, used) {
      const made = nextBody(body, result);
      results.keep(result);
      pick({});
      host.commit(host.getBodies().flatMap((each) => (each === used ? [] : each.id === body.id ? made : each)));
      results.trim(host.getBodies());
    },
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
    chooseMode: (mode) => (mode === "body" ? choose({}) : void prepare(mode)),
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

  function toggleEdge(index: number) {
    if (work.isBusy()) return;
    const edges = new Set(picks.edges);
    if (!edges.delete(index)) edges.add(index);
    if (edges.size > MAX_EDGES) {
      host.toast("Pro jednu operaci vyber nejvýše 32 hran.");
      refresh();
    } else choose({ mode: "edge", edges });
  }

  /** Makes the faces and edges of the selected part known, so that they can be picked. */
  async function prepare(mode: PickMode) {
    const body = host.current();
    if (!body || isMeshLike(body)) return;
    await work.whenIdle();
    if (host.current() !== body || work.isBusy()) return;
    await context.attempt(async () => {
      if (!results.of(body)) {
        await client.load();
        if (host.current() !== body) return;
        const result = await work.run(() => client.analyze(localRecipe(body)));
        if (!result) return;
        results.keep(result);
        results.trim(host.getBodies());
      }
      choose({ mode });
    });
  }

  /** Another part of the same recipe may be stored with the right size. */
  const claim = (body: Body) => `${body.size} ${recipeKey(body)}`;
  const waiting = () =>
    host.getBodies().filter((body) => needsExactSurface(body) && !results.of(body) && !refused.has(claim(body)));

  // Whoever has not asked for more than to see the parts must not find the editor locked while 22 MB are on their way.
  let isKernelMissing = false;
  let nextTry: ReturnType<typeof setTimeout> | undefined;

  /** Without a connection the parts wait for their surfaces until the kernel can be loaded; the person is told once. */
  async function loadKernel(): Promise<boolean> {
    clearTimeout(nextTry);
    try {
      await client.load();
      isKernelMissing = false;
      return true;
    } catch (error) {
      const isKnown = isKernelMissing;
      isKernelMissing = error instanceof Refusal && error.reason === "not-loaded";
      clearTimeout(nextTry);
      if (isKernelMissing) nextTry = setTimeout(() => void hydrate(), NEXT_TRY_MS);
      if (!isKnown) await context.attempt(() => Promise.reject(error));
      return false;
    }
  }

  /** One part that cannot be computed must not keep the others from being shown; it is reported at the end. */
  async function hydrate() {
    results.trim(host.getBodies());
    if (work.isBusy() || !waiting().length) return;
    if (!(await loadKernel()) || work.isBusy()) return;
    await context.attempt(async () => {
      const failure = await work.run(async (job) => {
        let first: unknown;
        let done = 0;
        for (let [body, ...others] = waiting(); body; [body, ...others] = waiting()) {
          try {
            const answer = client.analyze(localRecipe(body));
            const count = ++done + others.length;
            if (count > 1 && status === "working") note.say(`Počítám geometrii… ${done} / ${count}`);
            results.keep(checkedSize(body, await answer));
            host.render();
          } catch (error) {
            if (job.isStopped) throw error;
            refused.add(claim(body));
            first ??= error;
          }
        }
        results.trim(host.getBodies());
        return first;
      });
      if (failure) throw failure;
    });
  }

  /** The part with one more step, as long as it stays the selected one. */
  async function stepOnSelected(body: Body, step: RecipeNode): Promise<boolean> {
    if (!(await context.agrees(body))) return false;
    const result = await context.solve(body, placedRecipe(body, step));
    if (!result || host.current() !== body) return false;
    context.apply(body, result);
    return true;
  }

  function pickedPlane(refusal: string): { body: Body; face: FaceReference } {
    const part = picked();
    const { center, normal } = part?.face ?? {};
    if (!part || !center || !normal) throw new Refusal(refusal);
    return { body: part.body, face: { center, normal } };
  }

  return {
    isBusy: () => work.isBusy() || edgeDialog.isOpen(),
    async whenReady(signal) {
      // It tells of its failures itself.
      await unlessAborted(hydrate(), signal).catch(() => {});
      while (!signal?.aborted && (work.isBusy() || edgeDialog.isOpen())) {
        await work.whenIdle(signal);
        await edgeDialog.whenClosed(signal);
      }
    },
    mode: () => picks.mode,
    dataFor: results.of,
    faceIndex: () => picks.face,
    edgeIndices: () => picks.edges,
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
    bodySelected: () => pick({}),
    reset() {
      edgeDialog.close();
      work.reset();
      clearTimeout(nextTry);
      isKernelMissing = false;
      refused.clear();
      pick({});
    },
    refresh,
    hydrate,
    ensureFaces: () => prepare("face"),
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
    async rebuildBody(body, root, removed) {
      await work.whenIdle();
      const bound = body.type === "cad" ? Object.keys(body.bindings ?? {}) : [];
      const revises = { before: localRecipe(body), removed, bound };
      const result = await context.solve(body, placedRecipe(body, root), { revises });
      if (!result || !host.getBodies().some(({ id }) => id === body.id)) return false;
      context.apply(body, result);
      return true;
    },
  };
}

/** The panel and its dialogs show the same message, as only one of them is in sight. */
function showError(message: string): void {
  for (const line of document.querySelectorAll("#cad-error, [data-cad-error]")) line.textContent = message;
}

/** A stored part is drawn, printed and measured by its stored size, so both must agree. */
function checkedSize({ size }: Body, result: CadResult): CadResult {
  if (result.size.every((length, axis) => Math.abs(length - size[axis]!) <= 0.0001)) return result;
  throw new Refusal("Rozměry uloženého CAD dílu neodpovídají jeho geometrii. Použij platnou zálohu.");
}
