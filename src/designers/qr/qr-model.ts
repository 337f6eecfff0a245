/** A QR code as solids for the printer: a flat tag, or a stand for the desk in one or two pieces. */
import type { Manifold, ManifoldToplevel } from "manifold-3d";
import { type SolidShop, trianglesOf, withSolids } from "../../core/geometry/solids.ts";
import { spread } from "../../core/geometry/surface.ts";
import { type Metrics, meshMetrics } from "../shown-part.ts";
import { buildPlaqueParts, type Finest, type Plaque, type PlaqueSpec } from "./plaque.ts";
import { buildOnePieceStand, buildSplitStandFoot, coveredByFoot } from "./stands.ts";

export type QrStyle = "tag" | "stand-split" | "stand-one";
/** Which of the two colours a part is printed in: the plate's, or the code's. */
type ColorRole = "base" | "accent" | "stand";

type ModelSettings = Omit<PlaqueSpec, "matrix" | "covered"> & {
  readonly style: QrStyle;
  /** Of a standing plate, in degrees from the desk. */
  readonly angle: number;
};
export type QrModelRequest = Pick<PlaqueSpec, "matrix"> & Partial<ModelSettings>;

export interface QrModelPart {
  readonly name: string;
  readonly colorRole: ColorRole;
  readonly triangles: number;
  /** Nine numbers for each triangle; Y points up. */
  readonly positions: Float32Array<ArrayBuffer>;
}

export interface QrModelResult {
  readonly parts: readonly QrModelPart[];
  readonly metrics: Metrics;
  readonly finest: Finest;
}

const DEFAULTS: ModelSettings = {
  width: 50,
  relief: 1,
  baseT: 2.6,
  style: "tag",
  angle: 70,
  cornerRadius: 4.5,
  showFrame: true,
  holeStyle: "none",
};

type Piece = readonly [name: string, colorRole: ColorRole, solid: Manifold];

export function buildQrModel(lib: ManifoldToplevel, request: QrModelRequest): QrModelResult {
  return withSolids(lib, (shop) => {
    const { keep } = shop;
    const { pieces, finest } = piecesOf(shop, { ...DEFAULTS, ...request });
    // The library's solids have Z up.
    const turned = pieces.map(([, , solid]) => keep(solid.rotate([-90, 0, 0])));
    const { min, max } = keep(lib.Manifold.compose(turned)).boundingBox();
    const parts = pieces.map(([name, colorRole], i): QrModelPart => {
      const placed = keep(turned[i]!.translate([-(min[0] + max[0]) / 2, -min[1], -(min[2] + max[2]) / 2]));
      const { position, index } = trianglesOf(placed);
      return { name, colorRole, triangles: index.length / 3, positions: spread(position, index) };
    });
    const metrics = meshMetrics(parts.map(({ positions }) => ({ corners: positions, pos: [0, 0, 0] })));
    return { parts, metrics, finest };
  });
}

function piecesOf(shop: SolidShop, spec: PlaqueSpec & ModelSettings): { pieces: Piece[]; finest: Finest } {
  const { style, width, angle } = spec;
  const covered = style === "stand-split" ? coveredByFoot(width, angle) : spec.covered;
  const plaque = buildPlaqueParts(shop, {
    ...spec,
    ...(style !== "tag" && { holeStyle: "none" }),
    ...(covered && { covered }),
  });
  return { pieces: styled(shop, plaque, style, angle), finest: plaque.finest };
}

function styled(shop: SolidShop, plaque: Plaque, style: QrStyle, angle: number): Piece[] {
  if (style === "stand-split") {
    const { foot, depth } = buildSplitStandFoot(shop, plaque, angle);
    const beside = shop.keep(foot.translate([0, -(plaque.plateH / 2 + depth / 2 + 8), 0]));
    return [
      ["QR deska — základna", "base", plaque.base],
      ["QR kód + rámeček", "accent", plaque.accent],
      ["Stolní základna", "stand", beside],
    ];
  }
  if (style === "stand-one") {
    const { body, accent } = buildOnePieceStand(shop, plaque, angle);
    return [
      ["QR stojánek — tělo", "base", body],
      ["QR kód + rámeček", "accent", accent],
    ];
  }
  return [
    ["QR štítek — základna", "base", plaque.base],
    ["QR kód + rámeček", "accent", plaque.accent],
  ];
}
