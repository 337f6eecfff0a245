import { expect, test, vi } from "vitest";
import { Refusal } from "../../core/model/refusal.ts";
import { supportChecks } from "./support-checks.ts";

const part = (height = 0) => ({ id: "a", name: "Kostka", corners: new Float64Array(9).fill(height) });

/** What the worker says. */
function answer(told: object): void {
  vi.stubGlobal(
    "Worker",
    class {
      onmessage?: (event: object) => void;
      postMessage = ({ id }: { id: number }) => queueMicrotask(() => this.onmessage?.({ data: { id, ...told } }));
      terminate() {}
    },
  );
}

test.each([
  ["a surface with gaps", part, { message: "Povrch modelu není uzavřený.", isRefusal: true }, /podpěry: Povrch modelu/],
  [
    "a fault of ours",
    part,
    { message: "undefined is not a function", isRefusal: false },
    /podpěry: Výpočet se nepodařilo dokončit/,
  ],
  [
    "a part that isn't there yet",
    () => {
      throw new Refusal("Nejdřív dokonči načtení přesné geometrie.");
    },
    undefined,
    /podpěry: Nejdřív dokonči/,
  ],
])("%s never counts as parts that stand", async (_, printed, error, text) => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  answer({ error });
  const editor = { printedParts: () => [printed()], standOnBed() {} };
  expect(await supportChecks(editor, "", "of the scene")).toEqual([
    { level: "warn", text: expect.stringMatching(text) },
  ]);
});

test("the offline slicer says that it puts a model that hovers on the bed", async () => {
  answer({ answer: { badStarts: [], overhangs: "none" } });
  const editor = { printedParts: () => [part(20)], standOnBed() {} };
  expect(await supportChecks(editor, "", "under the model")).toEqual([
    { level: "ok", text: "Model visí 20 mm nad podložkou, v G-code na ní stojí." },
    { level: "ok", text: "Bez převisů, podpěry nejsou potřeba." },
  ]);
});
