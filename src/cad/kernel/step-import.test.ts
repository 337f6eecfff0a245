import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { volumeInside } from "../../core/geometry/enclosure.ts";
import { loadKernel } from "./sample-kernel.ts";
import { importStepMeshes } from "./step-import.ts";

const oc = await loadKernel();
/** With a countersink whose seam lies opposite its reference direction, as many programs write it. */
const washer = readFileSync(new URL("sample-washer.step", import.meta.url), "latin1");

/** The same file with a second washer in it, in which something is damaged. */
function withDamaged(what: string): string {
  const lines = washer.split("\n").filter((line) => line.startsWith("#"));
  const others = lines.map((line) =>
    line.replace(/#(\d+)/g, (_, id) => `#${Number(id) + 1000}`).replace(what, "DAMAGED"),
  );
  return washer.replace(lines[0]!, `${others.join("\n")}\n${lines[0]}`);
}

const read = (file: string) => importStepMeshes(oc, new TextEncoder().encode(file));

test("every face of a STEP file gets its triangles", () => {
  const [part, ...others] = read(washer).parts;
  expect(others).toEqual([]);
  expect(part?.isClosed).toBe(true);
  expect(volumeInside(part!.positions)).toBeCloseTo(2948, -1);
});

test.each([
  ["a face", "CONICAL_SURFACE", [true, false], 0],
  ["the surface of a solid", "CLOSED_SHELL", [true], 1],
])("what is damaged in a STEP file is named: %s", (_, what, closed, unread) => {
  const { parts, ...others } = read(withDamaged(what));
  expect(parts.map(({ isClosed }) => isClosed)).toEqual(closed);
  expect(others).toMatchObject({ unread, leftOut: 0 });
});

test("a surface that stands for itself hides no solid of a kind that the kernel can't build", () => {
  const others = [
    "#200=SHELL_BASED_SURFACE_MODEL('',(#116));",
    "#201=CSG_SOLID('',#202);",
    "#202=BLOCK('',#14,9.,9.,9.);",
  ];
  const file = washer.replace("(#126,#117)", "(#126,#117,#200,#201)").replace("#118=", `${others.join("\n")}\n$&`);
  expect(read(file)).toMatchObject({ parts: [{ isClosed: true }, { isClosed: true }], unread: 1 });
});
