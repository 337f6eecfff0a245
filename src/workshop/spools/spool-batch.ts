import { counted } from "../../core/model/phrases.ts";
import type { Workshop } from "../workshop.ts";
import { deliveredSpool, type ReadSpool } from "./new-spool.ts";

/** Puts a delivery into the stock, all of it or nothing. Returns how it is called: "1 filament", "3 filamenty". */
export async function saveSpoolsBatch(workshop: Workshop, delivered: readonly ReadSpool[]): Promise<string> {
  const ids = await workshop.change(["spools"], async ({ spools }) => {
    const added: number[] = [];
    for (const spool of delivered) added.push(await spools.add(deliveredSpool(spool)));
    return added;
  });
  workshop.select(ids.at(-1));
  return counted(delivered.length, "filament");
}
