import { gramsInStock } from "../core/model/stock-rules.ts";
import type { SpoolRecord } from "../core/model/workshop-records.ts";
import { openStock } from "../core/store/workshop-db.ts";

export interface SpoolStock {
  /** All there is of the material. */
  readonly grams: number;
  /** Whether there is any spool, of whatever material. */
  readonly any: boolean;
}

/** Old records name their material elsewhere. */
type StoredSpool = SpoolRecord & { readonly type?: unknown; readonly name?: unknown };

/** Undefined when the workshop can't be read. PLA counts PLA+ too. */
export async function spoolGrams(material: string): Promise<SpoolStock | undefined> {
  try {
    const db = await openStock();
    const spools: StoredSpool[] = await db.getAll("spools").finally(() => db.close());
    const wanted = material.toLowerCase();
    const matching = spools.filter((spool) =>
      String(spool.material || spool.type || spool.name || "")
        .toLowerCase()
        .includes(wanted),
    );
    return { grams: matching.reduce((sum, spool) => sum + gramsInStock(spool), 0), any: spools.length > 0 };
  } catch {
    return undefined;
  }
}
