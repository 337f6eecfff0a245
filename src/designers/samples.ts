/** Ready-made projects to begin with: designs with their initial values, as exact parts that can be edited at once. */
import type { CadClient, CreateCadClient } from "../cad/cad-interface.ts";
import { cadBody } from "../core/model/cad-schema.ts";
import { Refusal } from "../core/model/refusal.ts";
import type { Body, ProjectDocument } from "../core/model/types.ts";
import { attempt } from "../core/platform/attempt.ts";
import { make } from "../core/platform/elements.ts";
import { unlessAborted } from "../core/platform/waiting.ts";
import type { Session } from "../core/session/session.ts";
import { type DesignPart, type DesignTemplate, initialValues } from "./design-template.ts";
import { householdDesigns } from "./household-designs.ts";
import { planterDesign } from "./planter-design.ts";
import { threadDesign } from "./thread-design.ts";

/** Offered in this order. A label is a symbol and the name of the project. */
export const SAMPLES: readonly { readonly id: string; readonly label: string; readonly template: DesignTemplate }[] = [
  { id: "hook", label: "🪝 Háček na dveře", template: householdDesigns.hook },
  { id: "clip", label: "🔌 Kabelová příchytka", template: householdDesigns.clip },
  { id: "thread", label: "🔩 Šroub a matice M8", template: threadDesign },
  { id: "planter", label: "🪴 Květináč s podmiskou", template: planterDesign },
];

interface SampleProject {
  readonly name: string;
  readonly document: ProjectDocument;
}

export interface SamplesHost extends Pick<Session, "join"> {
  createCADClient: CreateCadClient;
  /** Makes a new project and opens it. */
  openDesign(project: SampleProject): Promise<void>;
}

export function setupSamples({ createCADClient, openDesign, join }: SamplesHost): void {
  let client: CadClient | undefined;

  async function buildSample(id: string, signal: AbortSignal): Promise<SampleProject> {
    const sample = SAMPLES.find((known) => known.id === id);
    if (!sample) throw new Refusal("Neznámá ukázka.");
    client ??= createCADClient();
    const bodies: Body[] = [];
    for (const part of sample.template.build(initialValues(sample.template))) {
      bodies.push(await unlessAborted(exactBody(client, part), signal));
    }
    const name = sample.label.slice(sample.label.indexOf(" ") + 1);
    return { name: `Ukázka – ${name}`, document: { bodies, photoDraft: null } };
  }

  const buttons = SAMPLES.map(({ id, label }) => {
    const button = make("button", "", label);
    button.onclick = async () => {
      button.disabled = true;
      await attempt(async (signal) => {
        const sample = await buildSample(id, signal);
        await join(() => openDesign(sample));
      }, "Připravuji ukázku…");
      button.disabled = false;
    };
    return button;
  });
  document.getElementById("sample-projects")?.append(...buttons);
}

async function exactBody(client: CadClient, part: DesignPart): Promise<Body> {
  const id = crypto.randomUUID();
  if ("body" in part) return { ...part.body, id };
  const result = await client.analyze(part.root, { normalizeResult: true });
  const [x, y, z] = result.origin;
  return { ...cadBody({ ...part, id }, result), pos: [x + part.x, y, z + (part.z ?? 0)] };
}
