/** Everything that goes to the customer with a finished order, in one ZIP file. */
import { strToU8, type Zippable } from "fflate";
import type { CreateCadClient } from "../../../cad/cad-interface.ts";
import { binaryStl } from "../../../core/geometry/binary-stl.ts";
import { decodeBase64 } from "../../../core/model/base64.ts";
import { Refusal } from "../../../core/model/refusal.ts";
import type { ProjectRecord } from "../../../core/model/types.ts";
import { plainText } from "../../../core/platform/files.ts";
import type { FileWriters } from "../../../exchange/exchange-interface.ts";
import { buildCareGuideText } from "../pages/care-card.ts";
import { renderBrandedQuoteHtml } from "../pages/quote-page.ts";
import type { QuoteDesign } from "../quote-design.ts";
import type { ShownQuote } from "../shown-quote.ts";
import { modelParts } from "./model-parts.ts";
import { type PackageContent, type PackageNames, packageNames } from "./package-names.ts";

export interface OrderPackageOptions {
  readonly design: QuoteDesign;
  readonly project: Pick<ProjectRecord, "name" | "document" | "thumbnail"> | undefined;
  /** Without it the model stays in the workshop, whatever is wanted. */
  readonly isCustomerModel: boolean;
  readonly wanted: PackageContent<boolean>;
  readonly writers: ModelWriters;
  zip(files: Zippable): Promise<Uint8Array<ArrayBuffer>>;
}

export interface ModelWriters extends Pick<FileWriters, "export3MF"> {
  createCADClient: CreateCadClient;
}

interface CustomerOrderZip {
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly zipName: string;
  readonly fileList: readonly string[];
}

export async function buildCustomerOrderZip(
  quote: ShownQuote,
  options: OrderPackageOptions,
): Promise<CustomerOrderZip> {
  const { design, project, wanted } = options;
  const names = packageNames(quote, design, project);
  const models = await modelFiles(names, options);
  // The cards tell the customer what is really there.
  const isCustomerModel = Object.keys(models).length > 0;
  const files: Zippable = {};
  if (wanted.card) {
    files[names.card] = strToU8(renderBrandedQuoteHtml(quote, { ...options, handover: { isCustomerModel } }));
  }
  Object.assign(files, models);
  const picture = wanted.preview && dataUrlToBytes(project?.thumbnail);
  if (picture) files[names.preview] = picture;
  if (wanted.care) {
    const includedFiles = [...Object.keys(files), names.care];
    files[names.care] = strToU8(plainText(buildCareGuideText(quote, { ...options, isCustomerModel, includedFiles })));
  }
  const fileList = Object.keys(files);
  if (!fileList.length) throw new Refusal("Vyber alespoň jednu položku, která se má zabalit do ZIPu.");
  return { bytes: await options.zip(files), zipName: `${names.folder}.zip`, fileList };
}

/** None for a model that isn't the customer's, and for one without triangles. */
async function modelFiles(names: PackageNames, options: OrderPackageOptions): Promise<Zippable> {
  const { project, isCustomerModel, wanted, writers } = options;
  if (!isCustomerModel || !project || !(wanted.stl || wanted.color3mf)) return {};
  const parts = await modelParts(project.document.bodies, writers.createCADClient);
  const lists = parts.map(({ positions }) => positions);
  if (!lists.some(({ length }) => length > 0)) return {};
  const files: Zippable = {};
  if (wanted.stl) files[names.stl] = binaryStl(lists, "Zelvorn Binary STL (Z-up, mm)");
  // This one comes last: the writer takes the triangles over.
  if (wanted.color3mf) files[names.color3mf] = await writers.export3MF(parts, project.name || "Zelvorn");
  return files;
}

function dataUrlToBytes(address: string | null | undefined): Uint8Array | undefined {
  const [, content] = /^data:[^,]*,(.*)$/s.exec(address ?? "") ?? [];
  return content ? decodeBase64(content) : undefined;
}
