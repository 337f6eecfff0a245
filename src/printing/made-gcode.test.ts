import { expect, test } from "vitest";
import type { FullEditor } from "../editor/editor-interface.ts";
import { makeGcode, slicedPrint } from "./made-gcode.ts";

test("a price reckons with the printer's time factor once: the sliced hours come without it", async () => {
  const bodies = [] as const;
  const stats = { grams: 12, minutes: 90 };
  const editor = { bodiesSnapshot: () => bodies, slice: async () => ({ stats }) } as unknown as FullEditor;
  await makeGcode(editor, "", { timeFactor: 1.5 }, {});
  expect(slicedPrint(editor)).toMatchObject({ grams: 12, hours: 1 });
});
