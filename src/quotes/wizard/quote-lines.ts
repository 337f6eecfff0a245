/** The lines of a quote: what each part, or each filament of a sliced file, costs for one product. */
import { rounded } from "../../core/model/numbers.ts";
import type { SpoolRecord } from "../../core/model/workshop-records.ts";
import type { SlicerFileInfo } from "../../printing/printing-interface.ts";
import type { PartToPrice } from "../pricing.ts";
import { chosenMaterial, chosenSpool, type MaterialChoice } from "./material-choice.ts";

export interface QuoteLine extends PartToPrice {
  readonly bodyId?: string;
  readonly spool: SpoolRecord | null;
  readonly material: string;
}

/** A part of the model, as the person wants it printed. */
export interface ChosenPart {
  readonly id: string;
  readonly name: string;
  isPriced: boolean;
  choice: MaterialChoice;
  /** Further filaments of a print in several colours, each with its share in whole per cent. */
  extra: { choice: MaterialChoice; share: number }[];
}

export interface PartEstimate {
  /** Of one piece; the hours are without the printer's time factor. */
  readonly grams: number;
  readonly hours: number;
  /** Why there is none; it counts as nothing then. */
  readonly error?: string;
}

export interface ChosenFile extends Pick<SlicerFileInfo, "seconds" | "filaments"> {
  readonly name: string;
  /** One for each filament. */
  readonly choices: MaterialChoice[];
}

/** What the further filaments take, in per cent as they were typed. */
export const extraShares = ({ extra }: ChosenPart): number => extra.reduce((sum, { share }) => sum + share, 0);

/** What is left for the part's own filament. */
export const mainShare = (part: ChosenPart): number => Math.max(0, 100 - extraShares(part));

const materialOf = (choice: MaterialChoice, spools: readonly SpoolRecord[]) => ({
  spool: chosenSpool(choice, spools) ?? null,
  material: chosenMaterial(choice, spools),
});

/** The chosen parts as far as they are estimated. The print time stands on the line of the part's own filament. */
export const modelLines = (
  parts: readonly ChosenPart[],
  estimates: ReadonlyMap<string, PartEstimate>,
  spools: readonly SpoolRecord[],
): QuoteLine[] =>
  parts.flatMap((part) => {
    const estimate = estimates.get(part.id);
    if (!part.isPriced || !estimate) return [];
    // Nobody prints more than the whole part: shares above it are taken in proportion.
    const grams = (share: number) => rounded((estimate.grams * share) / Math.max(100, extraShares(part)), 2);
    const { id: bodyId, name, choice, extra } = part;
    return [
      { name, bodyId, grams: grams(mainShare(part)), hours: estimate.hours, ...materialOf(choice, spools) },
      ...extra.map(({ choice, share }) => ({
        name: `${name} (další filament)`,
        bodyId,
        grams: grams(share),
        hours: 0,
        ...materialOf(choice, spools),
      })),
    ];
  });

/** The print time stands on the first line. */
export const fileLines = (file: ChosenFile, productsInFile: number, spools: readonly SpoolRecord[]): QuoteLine[] =>
  file.filaments.map(({ grams, type }, i) => ({
    name: type ? `Filament ${i + 1} (${type})` : `Filament ${i + 1}`,
    grams: rounded(grams / productsInFile, 2),
    hours: i === 0 ? (file.seconds ?? 0) / 3600 / productsInFile : 0,
    ...materialOf(file.choices[i] ?? "", spools),
  }));
