/** Follows a recipe from its leaves up and gives the kernel's solid. Every refusal is a sentence for the user. */
import type { TopoDS_Face, TopoDS_Shape, TopoDS_Wire } from "replicad-opencascadejs";
import { add, dot, scaled } from "../../core/geometry/vectors.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type {
  FaceReference,
  FeatureNode,
  Hole,
  LoftSection,
  PresetParams,
  RecipeNode,
  Vec2,
  Vec3,
} from "../../core/model/types.ts";
import { faceBasis, isNear, sameEdge } from "../recipe-frames.ts";
import { nestLoops } from "../text-nesting.ts";
import { hollowed } from "./hollow.ts";
import type { KernelScope } from "./kernel.ts";
import { letteringOf } from "./lettering.ts";
import { volumeOf } from "./measures.ts";
import { chamfered, cut, cutByAll, filleted, fused } from "./operations.ts";
import { cleanLoop, polygon, presetSides, profileSides, type Side } from "./outline.ts";
import {
  box,
  cone,
  cylinder,
  ellipsoid,
  lofted,
  moved,
  prism,
  revolved,
  sphere,
  taperedPrism,
  turned,
} from "./solids.ts";
import { tilted } from "./tilted-sides.ts";
import {
  compound,
  edgeDescriptor,
  edgesOf,
  faceCentre,
  faceNormal,
  facesOf,
  solidsOf,
  surfaceType,
} from "./topology.ts";
import { ellipse, face, ORIGIN, offsetOutlines, type Plane, wire } from "./wires.ts";

type Kind = RecipeNode["kind"];
type NodeOf<K extends Kind> = Extract<RecipeNode, { readonly kind: K }>;

/**
 * The mapped type demands a builder for each kind of node, so a new kind won't compile until it is
 * entered here. Fillet and chamfer share one, which looks at `kind` again.
 */
const BUILDERS: { readonly [K in Kind]: (scope: KernelScope, node: NodeOf<K>) => TopoDS_Shape } = {
  "photo-profile": photoProfile,
  preset,
  primitive,
  transform,
  boolean,
  fillet: rounding,
  chamfer: rounding,
  feature,
  sketch,
  revolve: (scope, { profile, angle }) => revolved(scope, face(scope, wire(scope, XY, profileSides(profile))), angle),
  loft,
  shell,
  draft,
};

/** The recipe must have passed `validRecipe`. What the scope knows already isn't built again. */
export function buildShape(scope: KernelScope, node: RecipeNode): TopoDS_Shape {
  // The node object itself is the key, so a subtree that is used again within one scope costs
  // nothing. The entry is written only after the builder returns; a refusal leaves none behind.
  const known = scope.solids.get(node);
  if (known) return known;
  // TypeScript can't tie `node.kind` to the matching builder, hence the cast. It admits
  // `undefined`, so that a kind outside the table ends in a refusal and not in a call of nothing.
  const build = BUILDERS[node.kind] as ((scope: KernelScope, node: RecipeNode) => TopoDS_Shape) | undefined;
  if (!build) throw new Refusal("Nepodporovaná CAD operace.");
  const shape = build(scope, node);
  scope.solids.set(node, shape);
  return shape;
}

const UP: Vec3 = [0, 1, 0];
const XY: Plane = { origin: ORIGIN, x: [1, 0, 0], normal: [0, 0, 1] };
/**
 * The second drawing axis is normal × x, which is −Z here. Top views therefore have to pass
 * through `fromAbove` before they are drawn on this plane.
 */
const levelPlane = (y: number): Plane => ({ origin: [0, y, 0], x: [1, 0, 0], normal: UP });

/** A top view is stored as [x, z], while a level plane is drawn on from above with its second axis towards −Z. */
const fromAbove = ([x, z]: Vec2): Vec2 => [x, 0 - z];

/** Upright solids stand centred in height. */
const upright = (scope: KernelScope, outline: TopoDS_Shape, height: number) => prism(scope, outline, [0, height, 0]);

function drilled(scope: KernelScope, solid: TopoDS_Shape, holes: readonly Hole[] | undefined, height: number) {
  if (!holes?.length) return solid;
  // Each tool reaches 1 beyond both ends, so that its end faces don't coincide with those of the
  // solid. For a height of 10 it runs from −6 to 6, which presumes a solid centred in height.
  const tools = holes.map(({ x, z, diameter }) =>
    cylinder(scope, diameter / 2, [x, -height / 2 - 1, z], UP, height + 2),
  );
  return cutByAll(scope, solid, tools);
}

function photoProfile(scope: KernelScope, { points, height, offset, holes }: NodeOf<"photo-profile">) {
  const outline = wire(scope, levelPlane(-height / 2), polygon(points.map(fromAbove)));
  // The outline is offset before drilling, so the holes keep their own diameters. An offset of 0
  // skips the step, and of the resulting outlines the first one is used.
  const outer = offset ? offsetOutlines(scope, outline, offset)[0]! : outline;
  return drilled(scope, upright(scope, face(scope, outer), height), holes, height);
}

function primitive(scope: KernelScope, { type, size, profile, holes }: NodeOf<"primitive">) {
  return drilled(scope, primitiveSolid(scope, type, size, profile), holes, size[1]);
}

/**
 * Whatever is neither a box, a rectangular extrusion nor a sphere stands on an ellipse at its
 * bottom. A cone runs from that outline to a tip at half the height above the middle; the rest
 * become upright prisms.
 */
function primitiveSolid(
  scope: KernelScope,
  type: NodeOf<"primitive">["type"],
  size: Vec3,
  profile: NodeOf<"primitive">["profile"],
) {
  const [width, height, depth] = size;
  if (type === "box" || (type === "extrusion" && profile === "rectangle")) return box(scope, size);
  if (type === "sphere") {
    // Exact comparison is enough: sizes that differ at all go to the ellipsoid, which takes half
    // of each as its radii.
    const isRound = width === height && height === depth;
    return isRound ? sphere(scope, width / 2) : ellipsoid(scope, scaled(size, 0.5));
  }
  const outline = ellipse(scope, levelPlane(-height / 2), [width / 2, depth / 2]);
  return type === "cone" ? cone(scope, outline, [0, height / 2, 0]) : upright(scope, face(scope, outline), height);
}

type PresetBuilder = (scope: KernelScope, size: Vec3, params: PresetParams) => TopoDS_Shape;

/**
 * Shapes that aren't one upright outline; `preset` draws all the others through `presetSides`. The
 * torus uses just the width and the tube: for 40 and 8, a circle of radius 4 is turned about Y at
 * a distance of (40 − 8) / 2 = 16.
 */
const PRESET_BUILDERS: ReadonlyMap<string, PresetBuilder> = new Map<string, PresetBuilder>([
  [
    "prow",
    (scope, [width, height, depth]) => {
      // The normal points from the base at the back half of +Z to the tip at −Z. Reversing x along
      // with it keeps the second axis on +Y, so width and height stay in their places.
      const plane: Plane = { origin: [0, 0, depth / 2], x: [-1, 0, 0], normal: [0, 0, -1] };
      return cone(scope, ellipse(scope, plane, [width / 2, height / 2]), [0, 0, -depth / 2]);
    },
  ],
  [
    "rounded",
    (scope, size, { radius = 0 }) => {
      const block = box(scope, size);
      return filleted(scope, block, edgesOf(scope, block), radius);
    },
  ],
  [
    "torus",
    (scope, [width], { tube = 0 }) =>
      revolved(scope, face(scope, ellipse(scope, XY, [tube / 2, tube / 2], [(width - tube) / 2, 0])), 360),
  ],
  [
    "tube",
    (scope, [width, height, depth], { wall = 0 }) => {
      const plane = levelPlane(-height / 2);
      const outer = ellipse(scope, plane, [width / 2, depth / 2]);
      // The wall is taken off both radii, so 30 wide with a wall of 3 gives 15 outside and 12
      // inside. Passed as a hole of the face, the inner outline needs no cut afterwards.
      const inner = ellipse(scope, plane, [width / 2 - wall, depth / 2 - wall]);
      return upright(scope, face(scope, outer, [inner]), height);
    },
  ],
  [
    "wedge",
    (scope, [width, height, depth]) => {
      const [x, y] = [width / 2, height / 2];
      // The right angle is at the lower −X corner, so the slope falls towards +X.
      const triangle = polygon([
        [-x, -y],
        [x, -y],
        [-x, y],
      ]);
      return prism(scope, face(scope, wire(scope, { ...XY, origin: [0, 0, -depth / 2] }, triangle)), [0, 0, depth]);
    },
  ],
]);

function preset(scope: KernelScope, { shape, size, params }: NodeOf<"preset">) {
  const build = PRESET_BUILDERS.get(shape);
  if (build) return build(scope, size, params);
  const [, height] = size;
  return upright(scope, face(scope, wire(scope, levelPlane(-height / 2), presetSides(shape, size, params))), height);
}

/** About the fixed axes Z, Y and X, as every part of a project is turned. */
function transform(scope: KernelScope, { source, pos, rot }: NodeOf<"transform">) {
  // The angles are stored as X, Y, Z but applied from the last to the first. The move comes after
  // the turns, so `pos` is measured along the fixed axes and isn't turned itself.
  const [x, y, z] = rot;
  let shape = buildShape(scope, source);
  if (z) shape = turned(scope, shape, [0, 0, 1], z);
  if (y) shape = turned(scope, shape, [0, 1, 0], y);
  if (x) shape = turned(scope, shape, [1, 0, 0], x);
  return pos.some((move) => move !== 0) ? moved(scope, shape, pos) : shape;
}

/** Less than the kernel's own accuracy: the operation did nothing. */
const isLittle = (change: number, before: number) => change < Math.max(1e-5, before * 1e-9);

function boolean(scope: KernelScope, { op, left, right }: NodeOf<"boolean">) {
  const base = buildShape(scope, left);
  const tool = buildShape(scope, right);
  if (op === "union") {
    const whole = fused(scope, base, tool);
    // Touching solids merge into one, while a gap leaves two in the result.
    if (solidsOf(scope, whole).length !== 1) throw new Refusal("Pro spojení se tělesa musí dotýkat nebo překrývat.");
    return whole;
  }
  const rest = cut(scope, base, tool);
  const before = volumeOf(scope, base);
  // The limit is 1e-5 up to a volume of 10000 and a billionth of the volume above that. A tool
  // that merely touches the part removes nothing and is refused here.
  if (isLittle(before - volumeOf(scope, rest), before)) {
    throw new Refusal("Odečítané těleso nezasahuje do vybraného dílu.");
  }
  return rest;
}

function rounding(scope: KernelScope, { kind, source, radius, edges }: NodeOf<"fillet" | "chamfer">) {
  const shape = buildShape(scope, source);
  const present = edgesOf(scope, shape).map((edge) => ({ edge, reference: edgeDescriptor(scope, edge) }));
  // Each stored edge must fit exactly one present edge; none and several are both refused, because
  // a guess could round the wrong place. The matches are the very objects in `present`, which lets
  // `includes` compare them by identity below. An edge that is named twice is chosen once.
  const found = edges.map((wanted) => {
    const [match, ...others] = present.filter(({ reference }) => sameEdge(wanted, reference));
    if (!match || others.length) throw new Refusal("Hranu nelze jednoznačně obnovit. Vyber ji znovu.");
    return match;
  });
  // In another order than its own the kernel may spoil corners that it can round.
  const chosen = present.filter((each) => found.includes(each)).map(({ edge }) => edge);
  return (kind === "fillet" ? filleted : chamfered)(scope, shape, chosen, radius);
}

/**
 * Finds the flat face a reference was taken from by its centre and direction; curved faces are
 * passed over. For unit normals the limit of 0.99999 allows about a quarter of a degree. Each
 * caller turns `undefined` into its own refusal.
 */
export function findFace(
  scope: KernelScope,
  shape: TopoDS_Shape,
  { center, normal }: FaceReference,
): TopoDS_Face | undefined {
  return facesOf(scope, shape).find(
    (found) =>
      surfaceType(scope, found) === "PLANE" &&
      isNear(faceCentre(scope, found), center) &&
      dot(faceNormal(scope, found), normal) > 0.99999,
  );
}

/** A cut begins a little above its face, so that no thin skin is left there. */
const ABOVE_FACE = 0.01;

function feature(scope: KernelScope, node: FeatureNode) {
  const { source, mode, height } = node;
  const shape = buildShape(scope, source);
  // The face is looked up just to prove that it still exists. The drawing below is placed by the
  // stored centre and normal, shifted by `u` and `v` along the axes that `faceBasis` gives for
  // that normal.
  if (!findFace(scope, shape, node.face)) throw new Refusal("Pracovní plochu nelze obnovit. Vyber ji znovu.");
  const { center, normal } = node.face;
  const { u, v } = faceBasis(normal);
  const middle = add(center, add(scaled(u, node.u), scaled(v, node.v)));
  const before = volumeOf(scope, shape);

  if (mode === "cut") {
    const plane = { origin: add(middle, scaled(normal, ABOVE_FACE)), x: u, normal };
    // The length includes the start above the face, so the floor ends up exactly `height` deep:
    // for 5 the tool runs from 0.01 above to 5 below.
    const tool = prism(scope, featureOutline(scope, plane, node), scaled(normal, -(height + ABOVE_FACE)));
    const rest = cut(scope, shape, tool);
    if (isLittle(before - volumeOf(scope, rest), before)) {
      throw new Refusal("Skica neleží nad materiálem. Posuň ji na vybranou plochu.");
    }
    return rest;
  }
  const outline = featureOutline(scope, { origin: middle, x: u, normal }, node);
  const whole = fused(scope, shape, prism(scope, outline, scaled(normal, height)));
  // Both conditions are needed. A boss beside the part adds volume but stays a second solid, and
  // one that lies wholly within the material leaves a single solid without adding anything.
  if (isLittle(volumeOf(scope, whole) - before, before) || solidsOf(scope, whole).length !== 1) {
    throw new Refusal("Vytažení musí navazovat na vybrané těleso.");
  }
  return whole;
}

/**
 * A circle takes its diameter from `width` and ignores `depth`; text ignores both, since its loops
 * already have their size.
 */
function featureOutline(scope: KernelScope, plane: Plane, node: FeatureNode): TopoDS_Shape {
  const { width, depth } = node;
  if (node.profile === "text") return textLoopsDrawing(scope, plane, node.loops);
  return face(
    scope,
    node.profile === "circle"
      ? ellipse(scope, plane, [width / 2, width / 2])
      : wire(scope, plane, rectangle(width, depth)),
  );
}

function textLoopsDrawing(scope: KernelScope, plane: Plane, loops: readonly (readonly Vec2[])[]): TopoDS_Shape {
  const draw = (loop: readonly Vec2[]) => wire(scope, plane, polygon(loop));
  // Fewer than three points enclose no area, so such loops are dropped before nesting, where they
  // could otherwise count as an outline or a hole.
  const sound = loops.map(cleanLoop).filter((loop) => loop.length >= 3);
  return compound(
    scope,
    nestLoops(sound).map(({ outer, holes }) => face(scope, draw(outer), holes.map(draw))),
  );
}

function rectangle(width: number, depth: number): Side[] {
  const [s, t] = [width / 2, depth / 2];
  return polygon([
    [-s, -t],
    [s, -t],
    [s, t],
    [-s, t],
  ]);
}

function sketch(scope: KernelScope, { profile, height, taper }: NodeOf<"sketch">) {
  const plane = levelPlane(-height / 2);
  // Seen from above the second axis is reversed, so the start, the end of each side and the middle
  // point of an arc all have to change together. A side without `m` gets no such key.
  const seen = {
    ...profile,
    start: fromAbove(profile.start),
    segs: profile.segs.map((side) => ({ ...side, p: fromAbove(side.p), ...(side.m && { m: fromAbove(side.m) }) })),
  };
  const outline = wire(scope, plane, profileSides(seen));
  // The taper is the share that the top loses: 0.5 narrows a 20 mm square to 10 mm. Zero or none
  // gives a plain prism.
  return taper ? taperedPrism(scope, plane, outline, height, 1 - taper) : upright(scope, face(scope, outline), height);
}

function loft(scope: KernelScope, { bottom, top, height }: NodeOf<"loft">) {
  return lofted(
    scope,
    sectionOutline(scope, levelPlane(-height / 2), bottom),
    sectionOutline(scope, levelPlane(height / 2), top),
  );
}

function sectionOutline(scope: KernelScope, plane: Plane, { shape, w, d = w, n = 3 }: LoftSection): TopoDS_Wire {
  if (shape === "circle") return ellipse(scope, plane, [w / 2, d / 2]);
  if (shape === "rect") return wire(scope, plane, rectangle(w, d));
  // The corners lie on the ellipse of the given width and depth, beginning at its −90° point,
  // which faces +Z on a level plane. A polygon may thus be narrower than `w`: a triangle with `w`
  // = 20 has corners at x = 0 and ±8.66.
  const corners = Array.from({ length: n }, (_, index): Vec2 => {
    const angle = (2 * Math.PI * index) / n - Math.PI / 2;
    return [(Math.cos(angle) * w) / 2, (Math.sin(angle) * d) / 2];
  });
  return wire(scope, plane, polygon(corners));
}

function shell(scope: KernelScope, node: NodeOf<"shell">) {
  const shape = buildShape(scope, node.source);
  const open = findFace(scope, shape, node.face);
  if (!open) throw new Refusal("Otevřenou plochu nelze obnovit. Vyber ji znovu.");
  const hollow = hollowed(scope, shape, open, node.thickness);
  if (hollow) return hollow;
  // A second attempt with a very thin wall serves just to choose the advice, and its solid isn't
  // used. A cube of 20 fails with a wall of 15 but succeeds with 0.2, so a thinner wall is worth
  // suggesting.
  const isTooThick = node.thickness > THIN && hollowed(scope, shape, open, THIN) !== undefined;
  throw new Refusal(shellAdvice(isTooThick, hasDetails(node.source)));
}

/** A part that has no room for such a wall either won't be hollow with any other. */
const THIN = 0.2;

function shellAdvice(isTooThick: boolean, isDetailed: boolean): string {
  if (isTooThick) {
    return isDetailed
      ? "Skořepina se nepovedla. Zkus menší tloušťku stěny. Nebo díl nejdřív vydlab a teprve pak zaobli a popiš."
      : "Skořepina se nepovedla. Zkus menší tloušťku stěny.";
  }
  return isDetailed
    ? "Skořepina se nepovedla. Díl nejdřív vydlab a teprve pak zaobli a popiš."
    : "Tenhle tvar přesně vydlabat nejde. Zkus „Dutý plášť“ v Modifikátorech, ten z dílu udělá síť.";
}

/** Whether a part was rounded, drawn on or engraved, which can as well be done when it is hollow. */
function hasDetails(node: RecipeNode): boolean {
  // Follows just the left side, the part that is being worked on; roundings of the tool don't
  // count. The search goes down through transforms, shells and drafts and ends at a node without a
  // source.
  if (node.kind === "boolean") return hasDetails(node.left);
  if (!("source" in node)) return false;
  return node.kind === "fillet" || node.kind === "chamfer" || node.kind === "feature" || hasDetails(node.source);
}

function draft(scope: KernelScope, node: NodeOf<"draft">) {
  const shape = buildShape(scope, node.source);
  const neutral = findFace(scope, shape, node.face);
  if (!neutral) throw new Refusal("Výchozí plochu úkosu nelze obnovit. Vyber ji znovu.");
  // The lettering is gathered from the recipe, because the finished solid is handed over as mere
  // shape, with no record of which faces came from text.
  return tilted(scope, shape, neutral, node.angle, letteringOf(node.source));
}
