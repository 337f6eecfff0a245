import { beforeEach, expect, test, vi } from "vitest";
import { cadBody, localRecipe } from "../../core/model/cad-schema.ts";
import type { Body, CadResult, RecipeNode } from "../../core/model/types.ts";
import { box } from "../recipe-samples.ts";
import { createSurfaceLoader } from "./surface-loader.ts";

/** The kernel answers when it is told to. */
class TrialWorker {
  static asked: { root: RecipeNode; answer(): void }[] = [];
  onmessage?: (event: { data: object }) => void;
  postMessage({ id, request: { root } }: { id: number; request: { root: RecipeNode } }) {
    const answer = () => this.onmessage?.({ data: { id, answer: solidOf(root) } });
    TrialWorker.asked.push({ root, answer });
  }
  terminate() {}
}

const solidOf = (root: RecipeNode) => {
  const empty = new Float32Array();
  const mesh = { triangles: new Uint32Array(), vertices: empty, normals: empty, faceGroups: [] };
  const size = root.kind === "primitive" ? root.size : [1, 1, 1];
  return { root, origin: [0, 0, 0], size, mesh, edgeMesh: { lines: empty, edgeGroups: [] } } as unknown as CadResult;
};
const part = (width: number): Body =>
  cadBody({ id: `${width}`, name: `${width}`, color: "#ffffff" }, solidOf(box(width, 10, 10)));

beforeEach(() => {
  vi.stubGlobal("Worker", TrialWorker);
  vi.stubGlobal("fetch", async () => new Response());
  vi.spyOn(WebAssembly, "compileStreaming").mockResolvedValue({} as WebAssembly.Module);
  return () => vi.unstubAllGlobals();
});

test("the selected part comes first, and what was stopped goes on when somebody needs it", async () => {
  const bodies = [part(10), part(20), part(30)];
  let selected = bodies[1];
  const nothing = () => {};
  const failed = vi.fn();
  const loader = createSurfaceLoader({
    current: () => selected,
    getBodies: () => bodies,
    render: nothing,
    status: nothing,
    progress: nothing,
    changed: nothing,
    failed,
  });
  const nextAsked = async (count: number) => {
    await vi.waitUntil(() => TrialWorker.asked.length === count);
    return TrialWorker.asked.at(-1)!;
  };
  loader.load();
  const first = await nextAsked(1);
  expect(first.root).toEqual(localRecipe(bodies[1]!));
  first.answer();
  expect((await nextAsked(2)).root).toEqual(localRecipe(bodies[0]!));

  loader.stop();
  // An edit is followed by this; it doesn't begin again what the person has just stopped.
  loader.load();
  expect(loader.isLoading()).toBe(false);
  selected = bodies[2];
  loader.resume();
  const ready = loader.whenLoaded();
  (await nextAsked(3)).answer();
  expect(loader.isMissing(bodies[0]!)).toBe(true);
  (await nextAsked(4)).answer();
  await ready;
  expect(TrialWorker.asked.slice(2).map(({ root }) => root)).toEqual([bodies[2]!, bodies[0]!].map(localRecipe));
  expect(bodies.some(loader.isMissing)).toBe(false);
  expect(failed).not.toHaveBeenCalled();
});
