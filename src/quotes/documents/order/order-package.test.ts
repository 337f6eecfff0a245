import { strFromU8, unzipSync, zipSync } from "fflate";
import { expect, onTestFinished, test, vi } from "vitest";
import type { CadClient } from "../../../cad/cad-interface.ts";
import type { Body } from "../../../core/model/types.ts";
import { write3MF } from "../../../exchange/color-3mf.ts";
import { cleanQuoteDesign } from "../quote-design.ts";
import { buildCustomerOrderZip, type OrderPackageOptions } from "./order-package.ts";

const box: Body = {
  id: "a",
  name: "Kvádr",
  type: "box",
  color: "#63b5a0",
  pos: [10, 5, 0],
  rot: [0, 0, 90],
  size: [20, 10, 30],
};
const project = {
  name: "Držák v.2",
  document: { bodies: [box, { ...box, id: "b", reference: true }], photoDraft: null },
  thumbnail: "data:image/jpeg;base64,/9j/",
};
const quote = {
  currency: "CZK" as const,
  status: "done" as const,
  createdAt: "2026-03-01T12:00:00",
  spool: { id: 1, label: "PETG černá", material: "petg" },
  job: { job: "Držák kamery", client: "Dílna Sever", qty: 2, hours: 1 },
  cost: { used: 84, total: 15120 },
};
const ALL = { card: true, care: true, stl: true, color3mf: true, preview: true };

const pack = async (
  { zipFolder, ...options }: Partial<OrderPackageOptions> & { zipFolder?: string } = {},
  name = quote.job.job,
) => {
  const { bytes, ...names } = await buildCustomerOrderZip(
    { ...quote, job: { ...quote.job, job: name } },
    {
      design: cleanQuoteDesign({ zipFolder }),
      project,
      isCustomerModel: true,
      wanted: ALL,
      writers: {
        createCADClient: () => ({}) as CadClient,
        export3MF: async (parts, name) => write3MF(parts, name),
      },
      zip: async (files) => zipSync(files),
      ...options,
    },
  );
  return { ...names, files: unzipSync(bytes) };
};

test("the package holds the card, the model, its picture and the care card, which lists them all", async () => {
  const { zipName, fileList, files } = await pack();
  const folder = "Zakazka-Drzak-kamery";
  expect(zipName).toBe(`${folder}.zip`);
  expect(fileList).toEqual([
    `${folder}/Karta-zakazky-Drzak-kamery.html`,
    `${folder}/model-Drzak-v-2.stl`,
    `${folder}/model-Drzak-v-2.3mf`,
    `${folder}/nahled-modelu.jpg`,
    `${folder}/Pece-o-3D-vytisk.txt`,
  ]);
  expect(Object.keys(files)).toEqual(fileList);
  const care = strFromU8(files[fileList[4]!]!);
  expect(files[fileList[4]!]!.subarray(0, 3), "the mark of UTF-8").toEqual(Uint8Array.of(0xef, 0xbb, 0xbf));
  for (const name of fileList) expect(care).toContain(`- ${name}`);
  expect(care).toMatch(/Materiál: {8}PETG černá \(84 g\)\n.*151,20.*75 °C/s);
});

test("Windows can unpack an order with the longest names that fit into their fields", async () => {
  const long = { project: { ...project, name: "m".repeat(100) }, zipFolder: `{nazev}-{datum}${"x".repeat(65)}` };
  const { zipName, fileList } = await pack(long, "n".repeat(100));
  const opened = `C:\\Users\\${"u".repeat(20)}\\AppData\\Local\\Temp\\${crypto.randomUUID()}_${zipName}.123`;
  for (const file of fileList) expect(`${opened}\\${file}`.length).toBeLessThan(260);
});

test("the model is packed as it stands, with Z up and its mirror image", async () => {
  const mirrored = { ...project, document: { bodies: [{ ...box, mirrorX: true }], photoDraft: null } };
  const { fileList, files } = await pack({ project: mirrored });
  const stl = files[fileList[1]!]!;
  const view = new DataView(stl.buffer, stl.byteOffset);
  expect(view.getUint32(80, true)).toBe(24);
  const corners = Array.from({ length: 24 * 3 }, (_, i) =>
    [0, 4, 8].map((axis) => view.getFloat32(84 + 50 * Math.floor(i / 3) + 12 + 12 * (i % 3) + axis, true)),
  );
  const range = (axis: number) => {
    const values = corners.map((corner) => Math.round(corner[axis]! * 1000) / 1000);
    return [Math.min(...values), Math.max(...values)];
  };
  // Turned on its side the box is 10 wide and 20 high, from 5 to 15 and again from -15 to -5.
  expect([0, 1, 2].map(range)).toEqual([
    [-15, 15],
    [-15, 15],
    [-5, 15],
  ]);
  // A closed surface that faces outwards has its volume: twice 20 × 10 × 30.
  const volume = Array.from({ length: 24 }, (_, i) => {
    const [a, b, c] = corners.slice(3 * i, 3 * i + 3) as [number[], number[], number[]];
    const cross = [b[1]! * c[2]! - b[2]! * c[1]!, b[2]! * c[0]! - b[0]! * c[2]!, b[0]! * c[1]! - b[1]! * c[0]!];
    return (a[0]! * cross[0]! + a[1]! * cross[1]! + a[2]! * cross[2]!) / 6;
  }).reduce((sum, part) => sum + part);
  expect(volume).toBeCloseTo(12_000, 1);
});

test("a model that isn't the customer's stays in the workshop, whatever else is ticked", async () => {
  const { fileList, files } = await pack({ isCustomerModel: false });
  expect(fileList.filter((name) => /stl|3mf/.test(name))).toEqual([]);
  expect(strFromU8(files[fileList.at(-1)!]!)).toContain("(Poznámka: Zdrojový 3D model není přibalen.)");
  const cardOnly = await pack({ wanted: { ...ALL, stl: false, color3mf: false } });
  expect(strFromU8(cardOnly.files[cardOnly.fileList[0]!]!)).toContain("zůstává v archivu dílny");
  const wanted = { ...ALL, card: false, care: false, preview: false };
  await expect(pack({ isCustomerModel: false, wanted })).rejects.toThrow("Vyber alespoň jednu položku");
});

test("the folder is named by its pattern and the local day, and never leads out of the archive", async () => {
  vi.stubEnv("TZ", "Europe/Prague");
  vi.useFakeTimers({ now: Date.parse("2026-07-01T22:30:00Z"), toFake: ["Date"] });
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllEnvs();
  });
  expect((await pack({ zipFolder: "{NAZEV}_{Zakaznik}_{datum}" })).zipName).toBe(
    "Drzak-kamery_Dilna-Sever_2026-07-02.zip",
  );
  expect((await pack({ zipFolder: "../../{x}" })).fileList[0]).toMatch(/^[\w-]+\/[\w-]+\.html$/);
});
