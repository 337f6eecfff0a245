/** Coloured triangles as a 3MF package that multi-colour slicers open with a filament assigned to every triangle. */
import { strToU8, zipSync } from "fflate";
import { distinctRows, FILE_CELL, snapToGrid } from "../core/geometry/distinct-rows.ts";
import { escapeXml } from "../core/model/escape-xml.ts";
import { PLA } from "../core/model/materials.ts";
import { Refusal } from "../core/model/refusal.ts";
import type { ColorMeshPart } from "./exchange-interface.ts";

const MAX_FILAMENTS = 16;

const SHORT_HEAD = '<?xml version="1.0"?>';
const OPC = "http://schemas.openxmlformats.org/package/2006";
/** What slicers call their own additions to the format. */
const SLICER = "http://schemas.bambulab.com/package/2021";
const STANDARD_3MF = "http://schemas.microsoft.com/3dmanufacturing";

const CONTENT_TYPES =
  `${SHORT_HEAD}<Types xmlns="${OPC}/content-types">` +
  '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' +
  '<Default Extension="model" ContentType="application/vnd.ms-package.3dmanufacturing-3dmodel+xml"/>' +
  '<Default Extension="config" ContentType="application/octet-stream"/></Types>';
const RELATIONSHIPS =
  `${SHORT_HEAD}<Relationships xmlns="${OPC}/relationships">` +
  `<Relationship Target="/3D/3dmodel.model" Id="rel0" Type="${STANDARD_3MF}/2013/01/3dmodel"/></Relationships>`;

export function write3MF(parts: readonly ColorMeshPart[], name = "Zelvorn"): Uint8Array<ArrayBuffer> {
  const filaments = filamentsOf(parts);
  if (!parts.length) throw new Refusal("Není co exportovat.");
  if (filaments.size > MAX_FILAMENTS) throw new Refusal("Pro barevný 3MF sjednoť model na nejvýše 16 barev.");
  const colors = [...filaments.keys()];
  const settings = { filament_colour: colors, filament_type: colors.map(() => PLA.label) };
  const files = {
    "[Content_Types].xml": strToU8(CONTENT_TYPES),
    "_rels/.rels": strToU8(RELATIONSHIPS),
    "3D/3dmodel.model": bytesOf(modelText(parts, name, filaments)),
    "Metadata/model_settings.config": strToU8(partList(parts, name, filaments)),
    "Metadata/project_settings.config": strToU8(JSON.stringify(settings)),
  };
  // The next level takes twice as long and saves a hundredth.
  return zipSync(files, { level: 5 });
}

const PIECE = 50_000;

/** Put together piece by piece: a single text of hundreds of thousands of elements takes ten times as long. */
function bytesOf(texts: Iterable<string>): Uint8Array {
  const pieces: Uint8Array[] = [];
  let piece = "";
  for (const text of texts) {
    piece += text;
    if (piece.length < PIECE) continue;
    pieces.push(strToU8(piece));
    piece = "";
  }
  pieces.push(strToU8(piece));
  const bytes = new Uint8Array(pieces.reduce((sum, { length }) => sum + length, 0));
  let at = 0;
  for (const part of pieces) {
    bytes.set(part, at);
    at += part.length;
  }
  return bytes;
}

/** How slicers write down that a triangle is painted with this filament, counted from 1. */
export function filamentCode(filament: number): string {
  if (!Number.isInteger(filament) || filament < 1 || filament > MAX_FILAMENTS) {
    throw new Refusal("Barevný export podporuje nejvýše 16 filamentů.");
  }
  if (filament < 3) return String(filament * 4);
  return ((filament - 3) * 16 + 12).toString(16).toUpperCase().padStart(2, "0");
}

/** The filament number of every colour, in the order in which the colours appear. */
type Filaments = ReadonlyMap<string, number>;

function filamentsOf(parts: readonly ColorMeshPart[]): Filaments {
  const filaments = new Map<string, number>();
  for (const { colors } of parts) {
    for (const color of new Set(colors)) {
      const upper = color.toUpperCase();
      if (!filaments.has(upper)) filaments.set(upper, filaments.size + 1);
    }
  }
  return filaments;
}

const filamentOf = (filaments: Filaments, color = "") => filaments.get(color.toUpperCase()) ?? 1;

/** Object 1 is the list of colours, the parts follow, and the last object joins them. */
const idOf = (part: number) => part + 2;

function* modelText(parts: readonly ColorMeshPart[], name: string, filaments: Filaments): Generator<string> {
  const bases = [...filaments].map(
    ([color, filament]) => `<base name="Filament ${filament}" displaycolor="${color}FF"/>`,
  );
  const assembly = idOf(parts.length);
  yield '<?xml version="1.0" encoding="UTF-8"?>';
  // Strict readers refuse the whole file for a name whose prefix isn't declared.
  yield `<model unit="millimeter" xml:lang="cs-CZ" xmlns="${STANDARD_3MF}/core/2015/02" xmlns:BambuStudio="${SLICER}">`;
  yield '<metadata name="Application">Zelvorn</metadata><metadata name="BambuStudio:3mfVersion">1</metadata>';
  yield `<resources><basematerials id="1">${bases.join("")}</basematerials>`;
  for (const [i, part] of parts.entries()) {
    yield `<object id="${idOf(i)}" type="model" name="${escaped(part.name)}">`;
    yield* meshText(part, filaments);
    yield "</object>";
  }
  yield `<object id="${assembly}" type="model" name="${escaped(name)}"><components>`;
  yield parts.map((_, i) => `<component objectid="${idOf(i)}"/>`).join("");
  yield `</components></object></resources><build><item objectid="${assembly}"/></build></model>`;
}

function* meshText({ positions, colors }: ColorMeshPart, filaments: Filaments): Generator<string> {
  const { numberOf, firstRow } = distinctRows(snapToGrid(positions, FILE_CELL), 3);
  yield "<mesh><vertices>";
  for (const corner of firstRow) {
    const at = corner * 3;
    yield `<vertex x="${positions[at]}" y="${positions[at + 1]}" z="${positions[at + 2]}"/>`;
  }
  yield "</vertices><triangles>";
  const paints = new Map(
    Array.from(new Set(colors), (color) => {
      const filament = filamentOf(filaments, color);
      return [color, `pid="1" p1="${filament - 1}" paint_color="${filamentCode(filament)}"`];
    }),
  );
  for (let triangle = 0, at = 0; triangle < colors.length; triangle++, at += 3) {
    const [a, b, c] = [numberOf[at], numberOf[at + 1], numberOf[at + 2]];
    const isFlat = a === b || b === c || c === a;
    if (!isFlat) yield `<triangle v1="${a}" v2="${b}" v3="${c}" ${paints.get(colors[triangle]!)}/>`;
  }
  yield "</triangles></mesh>";
}

/** Slicers read the names of the parts, and the filament each begins with, from a list of their own. */
function partList(parts: readonly ColorMeshPart[], name: string, filaments: Filaments): string {
  const entry = (text: string, filament: number) =>
    `<metadata key="name" value="${escaped(text)}"/><metadata key="extruder" value="${filament}"/>`;
  const list = parts.map(
    (part, i) =>
      `<part id="${idOf(i)}" subtype="normal_part">${entry(part.name, filamentOf(filaments, part.colors[0]))}</part>`,
  );
  return `<config><object id="${idOf(parts.length)}">${entry(name, 1)}${list.join("")}</object></config>`;
}

/** Control characters, which a name from an imported file may hold, would make the whole package unreadable. */
const escaped = (text: string) => escapeXml(text.replace(/\p{Cc}/gu, " "));
