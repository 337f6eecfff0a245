import type { StockRecord } from "../core/model/workshop-records.ts";
import { openStock } from "../core/store/workshop-db.ts";

export interface SpoolStock {
  /** What is left on the spools of the material. */
  readonly grams: number;
  /** Whether there is any spool, of whatever material. */
  readonly any: boolean;
}

/** The fields of a spool that count here; old records name their material elsewhere. */
interface SpoolFields extends StockRecord {
  readonly material?: unknown;
  readonly type?: unknown;
  readonly name?: unknown;
  readonly left?: unknown;
}

/** Undefined when the workshop can't be read. PLA counts PLA+ too. */
export async function spoolGrams(material: string): Promise<SpoolStock | undefined> {
  try {
    const db = await openStock();
    const spools: SpoolFields[] = await db.getAll("spools").finally(() => db.close());
    const wanted = material.toLowerCase();
    const matching = spools.filter((spool) =>
      String(spool.material || spool.type || spool.name || "")
        .toLowerCase()
        .includes(wanted),
    );
    return { grams: matching.reduce((sum, { left }) => sum + (Number(left) || 0), 0), any: spools.length > 0 };
  } catch {
    return undefined;
  }
}
