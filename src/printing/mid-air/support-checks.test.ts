import { expect, test, vi } from "vitest";
import { Refusal } from "../../core/model/refusal.ts";
import { supportChecks } from "./support-checks.ts";

const part = () => ({ id: "a", name: "Kostka", corners: new Float64Array(9) });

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
  vi.stubGlobal(
    "Worker",
    class {
      onmessage?: (event: object) => void;
      postMessage = ({ id }: { id: number }) => queueMicrotask(() => this.onmessage?.({ data: { id, error } }));
      terminate() {}
    },
  );
  const editor = { printedParts: () => [printed()], standOnBed() {} };
  expect(await supportChecks(editor, "", "of the scene")).toEqual([
    { level: "warn", text: expect.stringMatching(text) },
  ]);
});
