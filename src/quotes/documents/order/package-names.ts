/** What the files of the handover package are called. */
import { dayOf } from "../../../core/model/phrases.ts";
import { filename } from "../../../core/platform/files.ts";
import type { QuoteToShow } from "../../quote-documents.ts";
import type { QuoteDesign } from "../quote-design.ts";

/** The parts that can go into the package. */
export interface PackageContent<Kind> {
  readonly card: Kind;
  readonly care: Kind;
  readonly stl: Kind;
  readonly color3mf: Kind;
  readonly preview: Kind;
}

export interface PackageNames extends PackageContent<string> {
  readonly folder: string;
}

/**
 * Windows unpacks nothing whose whole path is longer than 259 characters. The longest one is that of a file that is opened right
 * in the ZIP: it goes into a temporary folder, which is called like the ZIP and has a long number, too.
 */
const LONGEST_NAME = 40;
const LONGEST_FOLDER = 52;

/** With their folder: every file lies in it. */
export function packageNames(
  { job }: QuoteToShow,
  { zipFolder }: QuoteDesign,
  project?: { readonly name: string; readonly thumbnail: string | null },
): PackageNames {
  const order = safeZipName(job.job, "Zakazka");
  const model = safeZipName(project?.name, order);
  const tokens = new Map([
    ["{nazev}", order],
    ["{zakaznik}", safeZipName(job.client, "Zakaznik")],
    ["{datum}", dayOf(new Date())],
  ]);
  const folder = safeZipName(
    zipFolder.replace(/\{\w+\}/g, (token) => tokens.get(token.toLowerCase()) ?? token),
    `Zakazka-${order}`,
    LONGEST_FOLDER,
  );
  return {
    folder,
    card: `${folder}/Karta-zakazky-${order}.html`,
    care: `${folder}/Pece-o-3D-vytisk.txt`,
    stl: `${folder}/model-${model}.stl`,
    color3mf: `${folder}/model-${model}.3mf`,
    preview: `${folder}/nahled-modelu.${project?.thumbnail?.includes("image/jpeg") ? "jpg" : "png"}`,
  };
}

/** A part of a file name that every system can unpack: plain letters, digits and hyphens. */
function safeZipName(text = "", unnamed: string, longest = LONGEST_NAME): string {
  const plain = text
    .normalize("NFD")
    .replace(/[\u0300-\u036f]/g, "")
    .replace(/[^\w.]+/g, "-")
    .replace(/^-|-$/g, "");
  return filename(plain || unnamed, longest);
}
