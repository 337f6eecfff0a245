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
    "[Content_Types].xml": CONTENT_TYPES,
    "_rels/.rels": RELATIONSHIPS,
    "3D/3dmodel.model": modelText(parts, name, filaments),
    "Metadata/model_settings.config": partList(parts, name, filaments),
    "Metadata/project_settings.config": JSON.stringify(settings),
  };
  const entries = Object.entries(files).map(([path, text]) => [path, strToU8(text)]);
  return zipSync(Object.fromEntries(entries), { level: 6 });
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

function modelText(parts: readonly ColorMeshPart[], name: string, filaments: Filaments): string {
  const bases = [...filaments].map(
    ([color, filament]) => `<base name="Filament ${filament}" displaycolor="${color}FF"/>`,
  );
  const assembly = idOf(parts.length);
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    `<model unit="millimeter" xml:lang="cs-CZ" xmlns="${STANDARD_3MF}/core/2015/02">`,
    '<metadata name="Application">Zelvorn</metadata><metadata name="BambuStudio:3mfVersion">1</metadata>',
    `<resources><basematerials id="1">${bases.join("")}</basematerials>`,
    ...parts.map(
      (part, i) =>
        `<object id="${idOf(i)}" type="model" name="${escaped(part.name)}">${meshText(part, filaments)}</object>`,
    ),
    `<object id="${assembly}" type="model" name="${escaped(name)}"><components>`,
    ...parts.map((_, i) => `<component objectid="${idOf(i)}"/>`),
    `</components></object></resources><build><item objectid="${assembly}"/></build></model>`,
  ].join("");
}

function meshText({ positions, colors }: ColorMeshPart, filaments: Filaments): string {
  const { numberOf, firstRow } = distinctRows(snapToGrid(positions, FILE_CELL), 3);
  const vertices = Array.from(firstRow, (corner) => {
    const at = corner * 3;
    return `<vertex x="${positions[at]}" y="${positions[at + 1]}" z="${positions[at + 2]}"/>`;
  });
  const paints = new Map(
    Array.from(new Set(colors), (color) => {
      const filament = filamentOf(filaments, color);
      return [color, `pid="1" p1="${filament - 1}" paint_color="${filamentCode(filament)}"`];
    }),
  );
  const triangles = colors.map((color, triangle) => {
    const [a, b, c] = numberOf.subarray(triangle * 3, triangle * 3 + 3);
    const isFlat = a === b || b === c || c === a;
    return isFlat ? "" : `<triangle v1="${a}" v2="${b}" v3="${c}" ${paints.get(color)}/>`;
  });
  return `<mesh><vertices>${vertices.join("")}</vertices><triangles>${triangles.join("")}</triangles></mesh>`;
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
