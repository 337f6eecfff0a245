/** The samples are designs with their initial values, as exact parts that can be edited at once. */

import type { CadClient } from "../cad/cad-interface.ts";
import { cadBody } from "../core/model/cad-schema.ts";
import type { Bodies, Body } from "../core/model/types.ts";
import { inLanguage } from "../core/platform/i18n.ts";
import { unlessAborted } from "../core/platform/waiting.ts";
import { type DesignPart, type DesignTemplate, initialValues } from "./design-template.ts";
import { householdDesigns } from "./household-designs.ts";
import { planterDesign } from "./planter-design.ts";
import type { SampleId } from "./samples.ts";
import { threadDesign } from "./thread-design.ts";

const SAMPLES: Readonly<Record<SampleId, DesignTemplate>> = {
  hook: householdDesigns.hook,
  clip: householdDesigns.clip,
  thread: threadDesign,
  planter: planterDesign,
};

/**
 * Parts are built one after another and keep the design's order. The first failure or abort
 * rejects the whole call, so no partial list is returned.
 */
export async function sampleBodies(id: SampleId, client: CadClient, signal: AbortSignal): Promise<Bodies> {
  const design = SAMPLES[id];
  const bodies: Body[] = [];
  for (const part of design.build(initialValues(design))) {
    bodies.push(await unlessAborted(exactBody(client, part), signal));
  }
  return bodies;
}

async function exactBody(client: CadClient, part: DesignPart): Promise<Body> {
  const id = crypto.randomUUID();
  // A part that already has a body skips the CAD client. The id follows the spread, so it replaces
  // one the body may carry.
  if ("body" in part) return { ...part.body, id };
  const result = await client.analyze(part.root, { normalizeResult: true });
  const [x, y, z] = result.origin;
  // The part's place is added to the origin from the analysis: origin [0, 5, 0] with x 20 and no z
  // gives [20, 5, 0].
  return { ...cadBody({ ...part, name: inLanguage(part.name), id }, result), pos: [x + part.x, y, z + (part.z ?? 0)] };
}
