import { type BufferGeometry, Vector3 } from "three";
import { describe, expect, test } from "vitest";
import type { Body } from "../model/types.ts";
import { geometry } from "./display-geometry.ts";

const part = (change: Partial<Body>): Body => ({
  id: "a",
  type: "box",
  name: "Díl",
  color: "#63b5a0",
  size: [20, 10, 40],
  pos: [0, 0, 0],
  rot: [0, 0, 0],
  ...change,
});

/** The enclosed volume in mm³, and how many edges lack their opposite: 0 for a closed surface that faces outward. */
function solid(body: Body) {
  const mesh = geometry(body);
  const { open, volume } = measure(mesh);
  return { open, volume: volume * body.size[0] * body.size[1] * body.size[2] };
}

function measure(mesh: BufferGeometry) {
  const position = mesh.getAttribute("position");
  const corner = (i: number) => new Vector3().fromBufferAttribute(position, mesh.index?.getX(i) ?? i);
  const edges = new Map<string, number>();
  const key = (p: Vector3) => p.toArray().map((value) => Math.round(value * 100_000));
  let volume = 0;
  for (let i = 0; i < (mesh.index?.count ?? position.count); i += 3) {
    const triangle = [corner(i), corner(i + 1), corner(i + 2)] as const;
    volume += triangle[0].dot(triangle[1].clone().cross(triangle[2])) / 6;
    for (const [from, to] of [
      [0, 1],
      [1, 2],
      [2, 0],
    ] as const) {
      const [a, b] = [`${key(triangle[from])}`, `${key(triangle[to])}`];
      const [edge, way] = a < b ? [`${a}|${b}`, 1] : [`${b}|${a}`, -1];
      edges.set(edge, (edges.get(edge) ?? 0) + way);
    }
  }
  return { volume, open: [...edges.values()].filter((balance) => balance !== 0).length };
}

const polygon = (corners: number) => (corners / 2) * Math.sin((2 * Math.PI) / corners);

describe("a body's triangles enclose its volume", () => {
  const round = polygon(96);
  test.each<[string, Partial<Body>, number]>([
    ["box", {}, 8000],
    ["cylinder", { type: "cylinder" }, round * 10 * 20 * 10],
    ["cone", { type: "cone" }, (polygon(48) * 10 * 20 * 10) / 3],
    ["rectangle sketch", { type: "extrusion", profile: "rectangle" }, 8000],
    ["round sketch", { type: "extrusion", profile: "circle" }, round * 10 * 20 * 10],
    ["box with a hole", { holes: [{ x: 5, z: -10, diameter: 4 }] }, 8000 - round * 4 * 10],
    ["tapered box", { taper: 0.5 }, (8000 * (1 + 0.5 + 0.25)) / 3],
    ["exact part without its result", { type: "cad", taper: 0.5, mods: { twist: 90 } }, 8000],
  ])("%s", (_, change, volume) => {
    const measured = solid(part(change));
    expect(measured.open).toBe(0);
    expect(measured.volume / volume).toBeCloseTo(1, 4);
  });
});
