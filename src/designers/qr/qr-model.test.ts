import openLibrary, { type Manifold } from "manifold-3d";
import { expect, test } from "vitest";
import { readQr } from "../../../tests/read-qr.ts";
import { solidInside, withSolids } from "../../core/geometry/solids.ts";
import { rounded } from "../../core/model/numbers.ts";
import { buildPlaqueParts } from "./plaque.ts";
import { qrMatrix } from "./qr-matrix.ts";
import { buildQrModel, type QrModelRequest, type QrModelResult } from "./qr-model.ts";
import { captionBitmap } from "./runs.ts";
import { buildOnePieceStand, buildSplitStandFoot, coveredByFoot } from "./stands.ts";

const library = await openLibrary();
library.setup();

const TEXT = "WIFI:T:WPA;S:Dílna;P:tajné heslo;H:false;;";
const matrix = qrMatrix(TEXT);
const ink = Array.from({ length: 14 }, () => Array.from({ length: 60 }, (_, x) => x % 6 < 2 || x > 57));
const caption = captionBitmap(ink);

const sizeOf = ({ metrics: { x, y, z } }: QrModelResult) => [x, y, z].map((length) => rounded(length, 2));
const model = (request: Partial<QrModelRequest>) => buildQrModel(library, { matrix, width: 60, ...request });

/** What a camera sees that looks down on the raised layer. */
function fromAbove({ parts, metrics }: QrModelResult): ImageData {
  const [side, fine] = [600, 3];
  const scale = (0.9 * side * fine) / Math.max(metrics.x, metrics.z);
  const ink = new Float32Array(side * side);
  const { positions } = parts.find(({ colorRole }) => colorRole === "accent")!;
  for (let i = 0; i < positions.length; i += 9) {
    const isTop = [1, 4, 7].every((y) => positions[i + y]! > metrics.y - 0.001);
    if (!isTop) continue;
    const at = (corner: number) => positions[i + corner]! * scale + (side * fine) / 2;
    const [x, z] = [[0, 3, 6].map(at), [2, 5, 8].map(at)] as [number[], number[]];
    const isLeft = (a: number, b: number, px: number, pz: number) =>
      (x[b]! - x[a]!) * (pz - z[a]!) - (z[b]! - z[a]!) * (px - x[a]!) <= 0;
    for (let pz = Math.ceil(Math.min(...z)); pz < Math.max(...z); pz++) {
      for (let px = Math.ceil(Math.min(...x)); px < Math.max(...x); px++) {
        if (!isLeft(0, 1, px, pz) || !isLeft(1, 2, px, pz) || !isLeft(2, 0, px, pz)) continue;
        ink[Math.floor(pz / fine) * side + Math.floor(px / fine)]! += 1 / fine ** 2;
      }
    }
  }
  const data = Uint8ClampedArray.from({ length: 4 * side * side }, (_, i) =>
    i % 4 === 3 ? 255 : 255 * (1 - ink[i >> 2]!),
  );
  return { data, width: side, height: side, colorSpace: "srgb" } as ImageData;
}

test.each<[string, Partial<QrModelRequest>, size: number[]]>([
  ["tag", {}, [60, 3.6, 60]],
  ["low tag with a caption", { captionBitmap: caption, relief: 0.4 }, [60, 3, 72.6]],
  ["key ring without a frame", { holeStyle: "top", showFrame: false }, [60, 3.6, 66.5]],
  ["small plate for a wall", { holeStyle: "corners", width: 30 }, [30, 3.6, 30]],
  ["small plate for a wall without a frame", { holeStyle: "corners", width: 30, showFrame: false }, [30, 3.6, 30]],
  ["smallest tag", { width: 25, cornerRadius: 18 }, [25, 3.6, 25]],
  ["largest tag with a caption", { width: 220, captionBitmap: caption }, [220, 3.6, 266.2]],
])("a %s is closed, has its size, and can be scanned", async (_, request, size) => {
  const tag = model(request);
  expect(sizeOf(tag)).toEqual(size);
  const volumes = tag.parts.map(({ positions }) =>
    withSolids(library, (shop) => solidInside(shop, positions).volume()),
  );
  expect(volumes.every((volume) => volume > 0)).toBe(true);
  expect(volumes.reduce((a, b) => a + b) / 1000).toBeCloseTo(tag.metrics.volumeCm3, 3);
  expect(await readQr(fromAbove(tag))).toBe(TEXT);
});

test.each([
  ["stand-split", [66, 12, 114.2], ["base", "accent", "stand"]],
  ["stand-one", [60, 69.16, 36.27], ["base", "accent"]],
] as const)("a %s rests on the bed, has no holes for hanging, and every part is closed", (style, size, roles) => {
  const stand = model({ style, captionBitmap: caption, holeStyle: "corners" });
  const { parts } = stand;
  expect(parts.map(({ colorRole }) => colorRole)).toEqual(roles);
  expect(sizeOf(stand)).toEqual(size);
  const heights = parts.flatMap(({ positions }) => [...positions.filter((_, i) => i % 3 === 1)]);
  expect(heights.reduce((a, b) => Math.min(a, b))).toBeCloseTo(0, 5);
  withSolids(library, (shop) => {
    const [base, ...others] = parts.map(({ positions }) => solidInside(shop, positions));
    // Only the one-piece stand has a hole, which saves material.
    expect(base!.genus()).toBe(style === "stand-one" ? 1 : 0);
    expect(base!.decompose()).toHaveLength(1);
    expect(others.every((solid) => solid.volume() > 0)).toBe(true);
  });
});

const spec = {
  matrix,
  baseT: 2.6,
  cornerRadius: 5,
  showFrame: true,
  holeStyle: "none",
  captionBitmap: caption,
} as const;

test.each([
  [25, 1, 70],
  [60, 1, 55],
  [60, 10, 82],
  [220, 2, 70],
])("a plate %i mm wide with a relief of %i mm fits its foot at %i°", (width, relief, angle) => {
  withSolids(library, (shop) => {
    const plaque = buildPlaqueParts(shop, { ...spec, width, relief, covered: coveredByFoot(width, angle) });
    const { foot, depth } = buildSplitStandFoot(shop, plaque, angle);
    const slot = Math.max(10.5, Math.min(16, 0.2 * width)) + 5.2;
    const pushedIn = (solid: Manifold) =>
      solid
        .translate([0, plaque.plateH / 2 - slot / 2, -1.3])
        .rotate([angle, 0, 0])
        .translate([0, -0.14 * depth, 2.8 + slot / 2]);
    for (const solid of [plaque.base, plaque.accent]) {
      expect(library.Manifold.intersection(pushedIn(solid), foot).volume()).toBeCloseTo(0, 3);
    }
  });
});

test("the gussets of the one-piece stand hold the plate", () => {
  withSolids(library, (shop) => {
    const plaque = buildPlaqueParts(shop, { ...spec, width: 60, relief: 1 });
    const { body } = buildOnePieceStand(shop, plaque, 70);
    // A level cut above the foot goes through the plate with both gussets in one piece.
    expect(body.slice(8).decompose()).toHaveLength(1);
  });
});
