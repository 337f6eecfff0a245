import { PRINTABLE_MATERIALS } from "../../../core/model/materials.ts";
import { type Currency, usualCost } from "../../../core/model/money.ts";

/** Filament for a fifth or for five times of what it usually costs was misread, or paid in another currency. */
const FAR = 5;
/** Of what the app can't slice. */
const DEAREST = Math.max(...[...PRINTABLE_MATERIALS.values()].map(({ pricePerKg }) => pricePerKg));

interface PricedSpool {
  readonly material: string;
  /** Grams. */
  readonly net: number;
  readonly price: number;
}

/** What `isCheap` may cost less: it was read right, so it comes from a clearance. */
export function hasUsualPrice({ material, net, price }: PricedSpool, currency: Currency, isCheap = false): boolean {
  const perKg = PRINTABLE_MATERIALS.get(material)?.pricePerKg ?? DEAREST;
  const times = price / usualCost((perKg * net) / 1000, currency);
  return (isCheap || times > 1 / FAR) && times < FAR;
}
