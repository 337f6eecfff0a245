import { strFromU8, unzipSync } from "fflate";
import { BoxGeometry, type BufferAttribute, BufferGeometry, Mesh, SphereGeometry } from "three";
import { expect, test } from "vitest";
import { filamentCode, write3MF } from "./color-3mf.ts";
import type { ColorMeshPart, GlbEntry } from "./exchange-interface.ts";
import { exportMeshesToGLB } from "./glb.ts";

const triangle = [0, 0, 0, 1, 0, 0, 0, 1, 0];
const partOf = (name: string, colors: string[], positions = colors.flatMap(() => triangle)): ColorMeshPart => ({
  name,
  colors,
  positions: Float64Array.from(positions),
});
const filesOf = (parts: ColorMeshPart[], name?: string) =>
  Object.fromEntries(Object.entries(unzipSync(write3MF(parts, name))).map(([path, data]) => [path, strFromU8(data)]));

test("a 3MF package names its colours once and paints every triangle with its filament", () => {
  const files = filesOf([partOf("A & B", ["#63b5a0", "#63B5A0", "#ff0000"]), partOf("<C>", ["#0000ff"])], "Loď");
  expect(Object.keys(files)).toEqual([
    "[Content_Types].xml",
    "_rels/.rels",
    "3D/3dmodel.model",
    "Metadata/model_settings.config",
    "Metadata/project_settings.config",
  ]);
  expect(JSON.parse(files["Metadata/project_settings.config"] ?? "")).toEqual({
    filament_colour: ["#63B5A0", "#FF0000", "#0000FF"],
    filament_type: ["PLA", "PLA", "PLA"],
  });
  const model = files["3D/3dmodel.model"] ?? "";
  expect(model.match(/(?<=displaycolor=")[^"]+/g)).toEqual(["#63B5A0FF", "#FF0000FF", "#0000FFFF"]);
  expect(model.match(/paint_color="\w+"/g)).toEqual(["4", "4", "8", "0C"].map((code) => `paint_color="${code}"`));
  expect(model).toContain('<object id="2" type="model" name="A &amp; B"><mesh><vertices><vertex x="0" y="0" z="0"/>');
  expect(model).toContain('<object id="4" type="model" name="Loď"><components><component objectid="2"/>');
  expect(model).toContain('<build><item objectid="4"/></build>');
  for (const [, prefix] of model.matchAll(/<metadata name="(\w+):/g)) expect(model).toContain(`xmlns:${prefix}="`);
  expect(files["Metadata/model_settings.config"]).toContain(
    '<part id="3" subtype="normal_part"><metadata key="name" value="&lt;C&gt;"/><metadata key="extruder" value="3"/>',
  );
});

test("corners of a 3MF mesh are shared, and triangles without an area left out", () => {
  const near = [0.0000001, 0, 0, 1, 0, 0, 1, 0, 0];
  const model = filesOf([partOf("A", ["#000000", "#000000"], [...triangle, ...near])])["3D/3dmodel.model"];
  expect(model?.match(/<vertex /g)).toHaveLength(3);
  expect(model?.match(/<triangle /g)).toHaveLength(1);
});

test("sixteen colours are as many as a slicer takes", () => {
  const colors = Array.from({ length: 17 }, (_, i) => `#0000${(i + 16).toString(16)}`);
  expect(write3MF([partOf("A", colors.slice(1))]).length).toBeGreaterThan(0);
  expect(() => write3MF([partOf("A", colors)])).toThrow("nejvýše 16 barev");
  expect(() => write3MF([])).toThrow("Není co exportovat.");
  expect([1, 2, 3, 4, 16].map(filamentCode)).toEqual(["4", "8", "0C", "1C", "DC"]);
});

/** What a viewer reads from the file. */
function readGlb(file: Uint8Array<ArrayBuffer>) {
  const words = new DataView(file.buffer);
  const jsonLength = words.getUint32(12, true);
  expect([words.getUint32(0, true), words.getUint32(8, true), jsonLength % 4]).toEqual([0x46546c67, file.length, 0]);
  const json = JSON.parse(new TextDecoder().decode(file.subarray(20, 20 + jsonLength)));
  return { json, floats: new Float32Array(file.buffer, 28 + jsonLength) };
}
function entryOf(size: number[], at: number[], more: Partial<GlbEntry> = {}): GlbEntry {
  const mesh = new Mesh(new BoxGeometry(...size));
  mesh.position.fromArray(at);
  return { name: "Díl", color: "#ffffff", mesh, ...more };
}

test("a GLB file is centred on the model, or stands on the ground one unit long", () => {
  const entries = [entryOf([180, 30, 20], [0, 15, 0]), entryOf([20, 10, 10], [100, 5, 0])];
  const range = (game: boolean) => {
    const { accessors } = readGlb(exportMeshesToGLB(entries, { game })).json;
    return [accessors[0].min, accessors[2].max].map((corner) =>
      corner.map((value: number) => Number(value.toFixed(6))),
    );
  };
  expect(range(false)).toEqual([
    [-1, -0.15, -0.1],
    [1, -0.05, 0.05],
  ]);
  expect(range(true)).toEqual([
    [-0.5, 0, -0.05],
    [0.5, 0.05, 0.025],
  ]);
});

test("a mirrored part of a GLB file faces outwards, with normals of its own or without", () => {
  for (const hasNormals of [true, false]) {
    const entry = entryOf([10, 10, 10], [0, 0, 0]);
    if (!hasNormals) entry.mesh.geometry.deleteAttribute("normal");
    entry.mesh.scale.x = -1;
    const { floats } = readGlb(exportMeshesToGLB([entry]));
    const corners = 36 * 3;
    for (let at = 0; at < corners; at++) {
      const axis = at % 3;
      const normal = floats[corners + at]!;
      if (Math.abs(normal) > 0.5) expect(Math.sign(floats[at]!), `axis ${axis}`).toBe(Math.sign(normal));
    }
    const [a, b, c] = [0, 3, 6].map((at) => floats.subarray(at, at + 3)) as [Float32Array, Float32Array, Float32Array];
    const winding = (b[1]! - a[1]!) * (c[2]! - a[2]!) - (b[2]! - a[2]!) * (c[1]! - a[1]!);
    expect(Math.sign(winding)).toBe(Math.sign(a[0]!));
  }
});

test("every normal of a GLB file has a length, also at the poles of a sphere", () => {
  const entry = entryOf([1, 1, 1], [0, 0, 0]);
  // The triangles at a pole have two corners in one place.
  entry.mesh.geometry = new SphereGeometry(10, 8, 6).toNonIndexed();
  const { position, normal } = entry.mesh.geometry.attributes as Record<string, BufferAttribute>;
  position?.copyAt(1, position, 0);
  for (const corner of [0, 1, 2, 9]) normal?.setXYZ(corner, 0, 0, 0);
  const { json, floats } = readGlb(exportMeshesToGLB([entry]));
  const normals = floats.subarray(3 * json.accessors[0].count);
  const lengths = Array.from({ length: json.accessors[1].count }, (_, i) =>
    Math.hypot(...normals.subarray(3 * i, 3 * i + 3)),
  );
  expect([Math.min(...lengths), Math.max(...lengths)].map((length) => length.toFixed(3))).toEqual(["1.000", "1.000"]);
});

test("materials of a GLB file glow only when they should, and empty parts are left out", () => {
  const glowing = entryOf([1, 1, 1], [0, 0, 0], { material: { metalness: 0, emissive: 0.5 } });
  const empty = { ...glowing, mesh: new Mesh(new BufferGeometry()) };
  const { materials, nodes } = readGlb(exportMeshesToGLB([empty, glowing, entryOf([1, 1, 1], [0, 0, 0])])).json;
  expect(nodes).toHaveLength(2);
  expect(materials[0]).toMatchObject({
    pbrMetallicRoughness: { metallicFactor: 0, roughnessFactor: 0.45 },
    emissiveFactor: [0.5, 0.5, 0.5],
  });
  expect(materials[1].emissiveFactor).toBeUndefined();
  expect(() => exportMeshesToGLB([])).toThrow("Ve scéně nejsou žádné díly");
  expect(() => exportMeshesToGLB([empty])).toThrow("Nepodařilo se připravit geometrii");
});
