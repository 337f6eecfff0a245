/**
 * Finds the solids of the project's exact parts: first those that were computed before, then one after the other while the
 * person works on. The part that is looked at comes first.
 */
import { localRecipe, recipeKey } from "../../core/model/cad-schema.ts";
import { needsExactSolid } from "../../core/model/exact-surface.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Body, CadResult } from "../../core/model/types.ts";
import type { ExactHost } from "../../editor/tools-interface.ts";
import { createCADClient } from "../cad-client.ts";
import type { ShowCadStatus } from "../cad-interface.ts";
import { knownSolids } from "../part-client.ts";
import { storedSolid, storeSolid, trimStoredSolids } from "../stored-solids.ts";

interface LoaderHost extends Pick<ExactHost, "current" | "getBodies" | "render"> {
  readonly status: ShowCadStatus;
  /** How many parts are done, as soon as there are several. */
  progress(done: number, all: number): void;
  /** Called when loading begins and when it ends. */
  changed(): void;
  failed(error: unknown): void;
}

interface SurfaceLoader {
  isLoading(): boolean;
  /** Begins what is missing, but for what the person has stopped. */
  load(): void;
  /** Goes on with what was stopped, too. */
  resume(): void;
  /** Whether this part still waits for its surface. */
  isMissing(body: Body): boolean;
  /** Ends early when the signal is aborted. */
  whenLoaded(signal?: AbortSignal): Promise<void>;
  stop(): void;
  /** Another project is shown. */
  reset(): void;
}

const BETWEEN_DRAWINGS_MS = 700;
const NEXT_TRY_MS = 10_000;

/** Another part of the same recipe may be stored with the right size. */
const claim = (body: Body) => `${body.size} ${recipeKey(body)}`;

export function createSurfaceLoader(host: LoaderHost): SurfaceLoader {
  const client = createCADClient({ status: host.status });
  /** Parts that the kernel could not compute; asking again would keep it busy after every edit. */
  const refused = new Set<string>();
  let running: { isOver: boolean; readonly done: Promise<void> } | undefined;
  let isStopped = false;
  let isKernelMissing = false;
  let nextTry: ReturnType<typeof setTimeout> | undefined;

  const isMissing = (body: Body) => needsExactSolid(body) && !knownSolids.of(body) && !refused.has(claim(body));
  const missing = () => host.getBodies().filter(isMissing);

  /** Without a connection the parts wait for their surfaces until the kernel can be loaded; the person is told once. */
  function waitForKernel(error: unknown) {
    if (!isKernelMissing) host.failed(error);
    isKernelMissing = true;
    nextTry = setTimeout(load, NEXT_TRY_MS);
  }

  async function loadAll(isOver: () => boolean) {
    const before = await Promise.all(
      missing().map(async (body) => ({ body, solid: await storedSolid(localRecipe(body)) })),
    );
    const found = before.filter(({ body, solid }) => solid && isRightSize(body, solid));
    for (const { solid } of found) if (solid) knownSolids.keep(solid);
    if (isOver()) return;
    if (found.length) host.render();

    let failure: unknown;
    let done = 0;
    let shown = 0;
    for (let left = missing(); left.length && !isOver(); left = missing()) {
      const body = left.find((each) => each === host.current()) ?? left.find(({ hidden }) => !hidden) ?? left[0]!;
      try {
        const answer = client.analyze(localRecipe(body));
        if (++done + left.length > 2) host.progress(done, done + left.length - 1);
        const solid = await answer;
        isKernelMissing = false;
        if (!isRightSize(body, solid)) throw new Refusal(WRONG_SIZE);
        knownSolids.keep(solid);
        void storeSolid(solid);
        // Drawing the editor takes longer than a small part.
        if (isOver() || (body !== host.current() && Date.now() - shown < BETWEEN_DRAWINGS_MS)) continue;
        host.render();
        shown = Date.now();
      } catch (error) {
        if (isOver()) return;
        if (error instanceof Refusal && error.reason === "not-loaded") return waitForKernel(error);
        refused.add(claim(body));
        failure ??= error;
      }
    }
    if (done && !isOver()) host.render();
    if (done) void trimStoredSolids();
    knownSolids.trim(host.getBodies());
    if (failure && !isOver()) host.failed(failure);
  }

  function load() {
    clearTimeout(nextTry);
    knownSolids.trim(host.getBodies());
    if (running || isStopped || !missing().length) return;
    const own = { isOver: false, done: Promise.resolve() };
    running = own;
    host.changed();
    own.done = loadAll(() => own.isOver).finally(() => {
      if (running === own) end();
    });
  }

  function end() {
    if (!running) return;
    running.isOver = true;
    running = undefined;
    host.changed();
  }

  return {
    isLoading: () => running !== undefined,
    load,
    resume() {
      isStopped = false;
      load();
    },
    isMissing,
    async whenLoaded(signal) {
      const aborted = new Promise((resolve) => signal?.addEventListener("abort", resolve, { once: true }));
      while (running && !signal?.aborted) await Promise.race([running.done, aborted]);
    },
    stop() {
      if (!running) return;
      isStopped = true;
      end();
      client.cancel();
    },
    reset() {
      end();
      client.cancel();
      clearTimeout(nextTry);
      isStopped = isKernelMissing = false;
      refused.clear();
    },
  };
}

const WRONG_SIZE = "Rozměry uloženého CAD dílu neodpovídají jeho geometrii. Použij platnou zálohu.";

/** A stored part is drawn, printed and measured by its stored size, so both must agree. */
const isRightSize = ({ size }: Body, solid: CadResult): boolean =>
  solid.size.every((length, axis) => Math.abs(length - size[axis]!) <= 0.0001);
