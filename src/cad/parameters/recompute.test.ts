/*
 * Runs `recompute` with a fake editor over parts that each take another way through it: nothing to
 * do, a failing expression, a kernel that declines, a new shape, and a part that disappears
 * meanwhile.
 */
import { expect, test } from "vitest";
import { sampleBody } from "../../core/model/body-samples.ts";
import type { Bindings, Bodies, Body, RecipeNode } from "../../core/model/types.ts";
import { box } from "../recipe-samples.ts";
import { setParams } from "./expressions.ts";
import { recompute } from "./recompute.ts";

const part = (id: string, bindings?: Bindings): Body =>
  sampleBody({
    id,
    name: id,
    type: "cad",
    cad: { version: 1, engine: "", root: box(10, 10, 10) },
    ...(bindings && { bindings }),
  });

test("parts whose expressions give new numbers are computed, and one that fails keeps nobody waiting", async () => {
  setParams([{ name: "a", value: 10 }]);
  // With a = 10, "same" already measures 10 and its binding to step 7 finds no such step, so it is
  // skipped. "busy" and "gone" both get undefined from the editor, but only "busy" is still in the
  // snapshot afterwards and so counts as a failure.
  const bodies = [
    part("same", { "0|size.0": "a", "7|radius": "a" }),
    part("unknown", { "0|size.0": "b" }),
    part("busy", { "0|size.0": "a+1" }),
    part("changed", { "0|size.1": "a*2", "0|size.2": "a*3" }),
    part("changed too", { "0|size.0": "a*4" }),
    part("gone", { "0|size.0": "a*2" }),
  ];
  const rebuilt: [string, RecipeNode][] = [];
  const put: Bodies[] = [];
  const { count, failures } = await recompute({
    bodiesSnapshot: () => (rebuilt.length ? bodies.slice(0, -1) : bodies),
    async rebuilt(body, root) {
      if (!body.id.startsWith("changed")) return undefined;
      rebuilt.push([body.id, root]);
      return body;
    },
    putRebuilt: (parts) => put.push(parts),
  });
  // 10·2 and 10·3 replace the second and third size; sizes without a binding stay at 10.
  expect(rebuilt).toEqual([
    ["changed", box(10, 20, 30)],
    ["changed too", box(40, 10, 10)],
  ]);
  expect(put, "one undo step for all of them").toEqual([[bodies[3], bodies[4]]]);
  expect(count).toBe(2);
  expect(failures).toEqual([
    "unknown: Parametr „b“ neexistuje.",
    "busy: výpočet byl přerušen nebo je jádro zaneprázdněné, zkus to prosím znovu",
  ]);
});
