/** Ready-made projects to begin with, offered beside the person's own; their designs are loaded with the first one. */

import type { CreateCadClient } from "../cad/cad-interface.ts";
import { withPercent } from "../core/model/phrases.ts";
import type { ProjectDocument } from "../core/model/types.ts";
import { attempt } from "../core/platform/attempt.ts";
import { make } from "../core/platform/elements.ts";
import { inLanguage } from "../core/platform/i18n.ts";
import { loadedOnce } from "../core/platform/loaded-once.ts";
import type { Session } from "../core/session/session.ts";

/** In this order. A label is a symbol and the name of the project. */
const SAMPLES = {
  hook: { label: "🪝 Háček na dveře", picture: new URL("./pictures/hook.webp", import.meta.url) },
  clip: { label: "🔌 Kabelová příchytka", picture: new URL("./pictures/household.webp", import.meta.url) },
  thread: { label: "🔩 Šroub a matice M8", picture: new URL("./pictures/technical.webp", import.meta.url) },
  planter: { label: "🪴 Květináč s podmiskou", picture: new URL("./pictures/planters.webp", import.meta.url) },
};
export type SampleId = keyof typeof SAMPLES;

const PREPARING = "Připravuji ukázku…";

interface SamplesHost extends Pick<Session, "join"> {
  createCADClient: CreateCadClient;
  /** Makes a new project and opens it. */
  openDesign(project: { readonly name: string; readonly document: ProjectDocument }): Promise<void>;
}

export function setupSamples({ createCADClient, openDesign, join }: SamplesHost): void {
  const designs = loadedOnce(() => import("./sample-designs.ts"));

  async function openSample(id: SampleId, signal: AbortSignal, say: (text: string) => void): Promise<void> {
    const { sampleBodies } = await designs();
    const client = createCADClient({ status: (_, percent) => say(withPercent(PREPARING, percent)) });
    const bodies = await sampleBodies(id, client, signal);
    const label = inLanguage(SAMPLES[id].label);
    const name = inLanguage(`Ukázka – ${label.slice(label.indexOf(" ") + 1)}`);
    await join(() => openDesign({ name, document: { bodies, photoDraft: null } }));
  }

  const buttons = Object.entries(SAMPLES).map(([id, { label, picture }]) => {
    const button = make("button");
    // Seen, and loaded, only as long as there are no projects to look at.
    const image = Object.assign(make("img"), { loading: "lazy", alt: "", src: picture.href });
    button.append(image, make("span", "", label));
    button.onclick = async () => {
      button.disabled = true;
      await attempt((signal, say) => openSample(id as SampleId, signal, say), PREPARING);
      button.disabled = false;
    };
    return button;
  });
  document.getElementById("sample-projects")?.append(...buttons);
}
