/*
 * Joins two edits of one sample body and expects both to stay, without a dispute.
 */
import { expect, test } from "vitest";
import { sampleBody } from "./body-samples.ts";
import { joinModels } from "./document-join.ts";

test("a part that was moved in one window and given a look in another has both", () => {
  const model = (change: Parameters<typeof sampleBody>[0]) => ({ bodies: [sampleBody(change)], photoDraft: null });
  // These must all be in LOOK: other fields are joined as one shape, where they would compete with
  // the moved pos.
  const look = { mirrorX: true, material: { metalness: 1 }, color: "#112233" };
  const { document, disputes } = joinModels({
    common: model({}),
    later: model({ pos: [50, 5, 0] }),
    earlier: model(look),
  });
  expect(document.bodies).toEqual([sampleBody({ ...look, pos: [50, 5, 0] })]);
  expect(disputes).toEqual([]);
});
