/**
 * What the buttons of the designer screen open in the configurator. A new template is a file of its own and a line here;
 * several templates under one button are offered in this order.
 */
import type { DesignCollection } from "./design-template.ts";
import { electricalDesigns } from "./electrical-designs.ts";
import { householdDesigns } from "./household-designs.ts";
import { planterDesign } from "./planter-design.ts";
import { threadDesign } from "./thread-design.ts";

export const DESIGNS: Readonly<Record<string, DesignCollection>> = {
  "thread-open": { thread: threadDesign },
  "household-open": householdDesigns,
  "planter-open": { planter: planterDesign },
  "electrical-open": electricalDesigns,
};
