/**
 * A metric bolt and its nut with a true thread. Unlike the other templates they are meshes, built ring by ring: solid
 * operations on a helix would take minutes.
 */
import { meshBody } from "../core/geometry/mesh-body.ts";
import { MAX_MESH_TRIANGLES } from "../core/model/limits.ts";
import { czechNumber } from "../core/model/numbers.ts";
import { Refusal } from "../core/model/refusal.ts";
import type { Body } from "../core/model/types.ts";
import { defineDesign } from "./design-template.ts";

/** Nominal diameter and pitch of the coarse metric series (mm). */
const sizes = [
  [3, 0.5],
  [4, 0.7],
  [5, 0.8],
  [6, 1],
  [8, 1.25],
  [10, 1.5],
  [12, 1.75],
  [16, 2],
  [20, 2.5],
] as const;

/** Of the thread, in pitches. */
const DEPTH = 0.54;

/** Between flank and flank, along the radius: with more than about half the thread's depth the nut slides off its bolt. */
const loosestGap = (pitch: number): number => Math.ceil(20 * (DEPTH / 2) * pitch) / 20;

const USUAL_GAP = 0.25;

/** The gap to begin with. Small threads are too shallow for the usual one. */
export function usualGap(diameter: string): number {
  const pitch = sizes.find(([nominal]) => nominal === Number(diameter))?.[1];
  return pitch ? Math.min(USUAL_GAP, loosestGap(pitch)) : USUAL_GAP;
}

export const threadDesign = defineDesign({
  name: "Šroub a matice",
  fields: [
    [
      "diameter",
      "Závit M × stoupání (mm)",
      "8",
      sizes.map(([diameter, pitch]) => [String(diameter), `M${diameter} × ${czechNumber(pitch)}`] as const),
    ],
    ["length", "Délka šroubu pod hlavou (mm)", 24, 3, 100],
    ["gap", "Radiální vůle pro tisk (mm)", USUAL_GAP, 0.05, 1],
    [
      "parts",
      "Vytvořit",
      "pair",
      [
        ["pair", "Šroub i matici"],
        ["bolt", "Jen šroub"],
        ["nut", "Jen matici"],
      ],
    ],
  ],
  sync: followSize,
  build({ diameter, length, gap, parts }) {
    const size = sizes.find(([nominal]) => nominal === Number(diameter));
    if (!(size && length >= 3 && length <= 100 && gap >= 0.05 && gap <= 1)) {
      throw new Refusal("Zkontroluj velikost závitu, délku a vůli.");
    }
    const loosest = loosestGap(size[1]);
    if (gap > loosest) {
      throw new Refusal(`Závit M${size[0]} by nedržel. Vůle smí být nejvýš ${czechNumber(loosest)} mm.`);
    }
    const thread = { diameter: size[0], pitch: size[1], length, gap };
    const nut = () => threadedBody({ ...thread, nut: true });
    if (parts === "nut") return [{ body: nut() }];
    const bolt = { body: threadedBody({ ...thread, nut: false }) };
    return parts === "pair" ? [bolt, { body: beside(nut()) }] : [bolt];
  },
});

/** Another size gets its own usual gap, unless the person has chosen one. */
export function followSize(form: HTMLFieldSetElement): void {
  const size = form.elements.namedItem("diameter");
  const gap = form.elements.namedItem("gap");
  if (!(size instanceof HTMLSelectElement && gap instanceof HTMLInputElement)) return;
  const before = form.dataset.threadSize ?? size.value;
  form.dataset.threadSize = size.value;
  if (before !== size.value && gap.valueAsNumber === usualGap(before)) gap.value = String(usualGap(size.value));
}

const beside = (body: Body): Body => ({ ...body, pos: [body.size[0] + 4, body.pos[1], body.pos[2]] });

interface Thread {
  readonly nut: boolean;
  readonly diameter: number;
  readonly pitch: number;
  /** Of the bolt below its head. */
  readonly length: number;
  /** Between the flanks of bolt and nut, measured along the radius. */
  readonly gap: number;
}

/** Stands on the bed: the bolt on its head, the nut flat. */
function threadedBody({ nut, diameter, pitch, length, gap }: Thread): Body {
  const nutWall = Math.max(0.8, 0.22 * diameter);
  const width = Math.max(1.65 * diameter, nut ? 2 * (diameter / 2 + gap + 0.25 * pitch + nutWall) : 0);
  const height = Math.max(2, (nut ? 0.8 : 0.65) * diameter);
  const span = nut ? height : length;
  const rows = Math.ceil((span / pitch) * 8);

  const hexagon = (angle: number) => flatRadius(width, angle);
  const rings: Ring[] = [
    { y: 0, radius: hexagon },
    { y: height, radius: hexagon },
  ];
  for (let row = 0; row <= rows; row++) {
    // The nut's surface goes on from the top face down through the bore.
    const along = span * ((nut ? rows - row : row) / rows);
    // Both are wider apart within a pitch of their ends, so that the thread is found easily.
    const toEnd = nut ? Math.min(along, span - along) : span - along;
    const easing = Math.max(0, 1 - toEnd / pitch) * pitch;
    const loose = nut ? gap + 0.25 * easing : -0.3 * easing;
    rings.push({
      y: nut ? along : height + along,
      radius: (angle) => threadRadius(diameter, pitch, along, angle) + loose,
    });
  }

  const surface = nut ? closedRound(rings) : capped(rings);
  if (surface.index.length / 3 > MAX_MESH_TRIANGLES) {
    throw new Refusal("Zkrať šroub, aby měl méně než 200 000 trojúhelníků.");
  }
  const body = meshBody(surface, {
    id: crypto.randomUUID(),
    name: nut ? `Matice M${diameter}` : `Šroub M${diameter}`,
    color: nut ? "#94a9b1" : "#bd9f73",
    pos: [0, 0, 0],
    rot: [0, 0, 0],
  });
  return { ...body, pos: [0, body.size[1] / 2, 0] };
}

/**
 * The surface of a right-hand thread: flat crests an eighth of the pitch wide, flat roots a quarter, straight flanks
 * between them. Angles are radians from +X towards +Z.
 */
function threadRadius(diameter: number, pitch: number, y: number, angle: number): number {
  const turns = y / pitch + angle / (2 * Math.PI);
  const fromCrest = Math.abs(turns - Math.floor(turns) - 0.5);
  const depth = Math.min(1, Math.max(0, (fromCrest - 0.0625) / 0.3125));
  return diameter / 2 - DEPTH * pitch * depth;
}

/** The outline of a hexagon, `width` across its flats, one of which faces +X. */
function flatRadius(width: number, angle: number): number {
  const side = Math.PI / 3;
  return width / (2 * Math.cos(((angle + side / 2) % side) - side / 2));
}

/** Vertices of a ring; a corner of the hexagon falls on every eighth. */
const segments = 48;

interface Ring {
  readonly y: number;
  radius(angle: number): number;
}

function vertices(rings: readonly Ring[]): number[] {
  const position: number[] = [];
  for (const { y, radius } of rings) {
    for (let i = 0; i < segments; i++) {
      const angle = (2 * Math.PI * i) / segments;
      const distance = radius(angle);
      position.push(distance * Math.cos(angle), y, distance * Math.sin(angle));
    }
  }
  return position;
}

/** The triangles between each ring and the next one, given by the numbers of their first vertices. */
function bands(rings: readonly number[]): number[] {
  const index: number[] = [];
  for (const [i, to] of rings.slice(1).entries()) {
    const from = rings[i]!;
    for (let vertex = 0; vertex < segments; vertex++) {
      const next = (vertex + 1) % segments;
      index.push(from + vertex, to + vertex, to + next, from + vertex, to + next, from + next);
    }
  }
  return index;
}

const firstVertices = (rings: readonly Ring[]): number[] => rings.map((_, i) => i * segments);

/** A ring-shaped body: its last ring is joined to the first. */
const closedRound = (rings: readonly Ring[]) => ({
  position: vertices(rings),
  index: bands([...firstVertices(rings), 0]),
});

/** A bar: its first ring is closed by a flat bottom and the last by a flat top. */
function capped(rings: readonly Ring[]) {
  const bottom = rings.length * segments;
  const top = bottom + 1;
  const lastRing = bottom - segments;
  const caps = Array.from({ length: segments }, (_, i) => {
    const next = (i + 1) % segments;
    return [bottom, i, next, top, lastRing + next, lastRing + i];
  });
  return {
    position: [...vertices(rings), 0, rings[0]!.y, 0, 0, rings.at(-1)!.y, 0],
    index: [...bands(firstVertices(rings)), ...caps.flat()],
  };
}
