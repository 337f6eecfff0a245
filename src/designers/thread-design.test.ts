/*
 * Builds real meshes from the thread design and checks them by size, by refusals and by solid
 * geometry. The fit is tested by placing the nut on the bolt's thread, pushing it aside and
 * measuring the volume the two share.
 */
import openLibrary from "manifold-3d";
import { expect, test } from "vitest";
import { type SolidShop, solidInside, withSolids } from "../core/geometry/solids.ts";
import { decodePositions } from "../core/model/mesh-data.ts";
import type { MeshBody, Vec3 } from "../core/model/types.ts";
import { type FieldValues, initialValues } from "./design-template.ts";
import { threadDesign, usualGap } from "./thread-design.ts";

const library = await openLibrary();
// The library's classes can't be used before this call, so it runs ahead of the tests.
library.setup();

const built = (values: FieldValues = {}): MeshBody[] =>
  threadDesign.build({ ...initialValues(threadDesign), ...values }).map((part) => {
    if (!("body" in part) || part.body.type !== "mesh") throw new Error("not a ready mesh");
    return part.body;
  });

/** The library refuses a surface with gaps. Its centre stands where it is moved to. */
const solid = (shop: SolidShop, { mesh, size }: MeshBody, to: Vec3 = [0, 0, 0]) => {
  // Stored positions are shares of the body's size; each coordinate is multiplied by the size
  // along its own axis, picked by i % 3.
  const positions = decodePositions(mesh).map((value, i) => value * size[i % 3]!);
  return shop.keep(solidInside(shop, positions).translate(to));
};

test("a bolt and its nut stand side by side on the bed", () => {
  const [bolt, nut] = built();
  // The bolt's y of 14.6 is half its height of 29.2, so its lower end touches the bed.
  expect(bolt).toMatchObject({ name: "Šroub M8", type: "mesh", pos: [0, 14.6, 0], mesh: { triangles: 15_072 } });
  expect(nut).toMatchObject({ name: "Matice M8", type: "mesh", pos: [17.2, 3.2, 0], mesh: { triangles: 4_224 } });
  expect(bolt!.size.map((length) => length.toFixed(3))).toEqual(["13.200", "29.200", "15.242"]);
  expect(built({ diameter: "3", gap: 0.15, parts: "nut" })[0]!.size[0]).toBeCloseTo(5.15);
});

test.each([
  ["3", 0.5, 0.05],
  ["8", 1.25, 0.25],
  ["20", 2.5, 0.5],
])("the nut of an M%s × %s bolt has %s mm of play", (diameter, pitch, gap) => {
  const [bolt, nut] = built({ diameter, gap, length: 30 }) as [MeshBody, MeshBody];
  withSolids(library, (shop) => {
    // The bolt was built with length 30, so what remains of its height is the head.
    const head = bolt.size[1] - 30;
    // Whole turns up from the head, seen from the middle of the bolt.
    const height = head + 4 * pitch + nut.size[1] / 2 - bolt.size[1] / 2;
    const shank = solid(shop, bolt);
    const overlap = (aside: number) =>
      shop.keep(library.Manifold.intersection(shank, solid(shop, nut, [aside, height, 0]))).volume();
    // An empty bolt would overlap nothing and let the next check pass for no reason.
    expect(shank.volume()).toBeGreaterThan(0);
    // The flat sides of both threads take a little of it.
    expect(overlap(0.7 * gap)).toBeCloseTo(0);
    // Together the two checks bracket the play: an M8 nut with gap 0.25 moves 0.175 aside freely
    // but cuts into the bolt at 0.3.
    expect(overlap(1.2 * gap)).toBeGreaterThan(0.001);
  });
});

test.each([3, 4, 5, 6, 8, 10, 12, 16, 20])("an M%d nut can't slide off its bolt", (diameter) => {
  const usual = usualGap(String(diameter));
  expect(built({ diameter, gap: usual })).toHaveLength(2);
  expect(() => built({ diameter, gap: 1 })).toThrow(`Závit M${diameter} by nedržel.`);
});

// Each row spoils one value and leaves the others at their defaults. NaN needs its own row because
// comparisons with it are false, so a plain range check could let it through.
test.each<FieldValues>([{ diameter: 7 }, { length: 2.9 }, { length: 100.5 }, { gap: 0.04 }, { gap: Number.NaN }])(
  "a thread that cannot be made says why: %j",
  (values) => {
    expect(() => built(values)).toThrow("Zkontroluj velikost závitu, délku a vůli.");
  },
);
