/** Ready-made projects to begin with, offered beside the person's own; their designs are loaded with the first one. */
import type { CadClient, CreateCadClient } from "../cad/cad-interface.ts";
import type { ProjectDocument } from "../core/model/types.ts";
import { attempt } from "../core/platform/attempt.ts";
import { make } from "../core/platform/elements.ts";
import { loadedOnce } from "../core/platform/loaded-once.ts";
import type { Session } from "../core/session/session.ts";

/** In this order. A label is a symbol and the name of the project. */
const SAMPLES = {
  hook: "🪝 Háček na dveře",
  clip: "🔌 Kabelová příchytka",
  thread: "🔩 Šroub a matice M8",
  planter: "🪴 Květináč s podmiskou",
};
export type SampleId = keyof typeof SAMPLES;

export interface SamplesHost extends Pick<Session, "join"> {
  createCADClient: CreateCadClient;
  /** Makes a new project and opens it. */
  openDesign(project: { readonly name: string; readonly document: ProjectDocument }): Promise<void>;
}

export function setupSamples({ createCADClient, openDesign, join }: SamplesHost): void {
  const designs = loadedOnce(() => import("./sample-designs.ts"));
  let client: CadClient | undefined;

  async function openSample(id: SampleId, signal: AbortSignal): Promise<void> {
    const { sampleBodies } = await designs();
    client ??= createCADClient();
    const bodies = await sampleBodies(id, client, signal);
    const name = SAMPLES[id].slice(SAMPLES[id].indexOf(" ") + 1);
    await join(() => openDesign({ name: `Ukázka – ${name}`, document: { bodies, photoDraft: null } }));
  }

  const buttons = Object.entries(SAMPLES).map(([id, label]) => {
    const button = make("button", "", label);
    button.onclick = async () => {
      button.disabled = true;
      await attempt((signal) => openSample(id as SampleId, signal), "Připravuji ukázku…");
      button.disabled = false;
    };
    return button;
  });
  document.getElementById("sample-projects")?.append(...buttons);
}
