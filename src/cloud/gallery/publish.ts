/** Puts the open project into the public gallery. */
import { publicModel } from "../../core/model/for-others.ts";
import { sentenceOf } from "../../core/model/refusal.ts";
import type { Bodies, ProjectDocument } from "../../core/model/types.ts";
import { attempt } from "../../core/platform/attempt.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, input, onSubmit, select } from "../../core/platform/elements.ts";
import { on, raise } from "../../core/platform/page-events.ts";
import type { Session } from "../../core/session/session.ts";
import { typingIsDone } from "../../core/session/typed-work.ts";
import { isLoggedIn, syncUser } from "../account/account-store.ts";
import { TRANSFER_MS } from "../server-request.ts";
import { askGallery } from "./gallery-requests.ts";
import {
  type GalleryPublication,
  galleryPayload,
  LICENSES,
  parseTags,
  publicName,
  SHORTEST_TITLE,
} from "./publication.ts";

export interface PublishHost extends Pick<Session, "getProject" | "toast"> {
  /** A small picture of a model, where the device can draw one. */
  thumbnail(bodies: Bodies): Promise<string | null> | null;
}

export function setupPublishing({ getProject, thumbnail, toast }: PublishHost): () => Promise<void> {
  const box = dialog("gallery-publish-dialog");
  const preview = byId("gallery-preview", HTMLImageElement);
  const description = byId("gallery-about", HTMLTextAreaElement);
  const author = input("gallery-public-name");
  /** What is published, and of which the picture is, or will be. */
  let model: ProjectDocument | undefined;
  let thumb = "";

  async function openPublish(): Promise<void> {
    const project = getProject();
    if (!project) return toast("Nejdřív otevři projekt, který chceš zveřejnit.");
    const shown = publicModel(project.document);
    if (!project.document.bodies.length) return toast("Projekt je prázdný – nejdřív v něm něco vymodeluj.");
    if (!shown.bodies.length) return toast("Všechny díly jsou skryté nebo slouží jako podklad.");
    if (!isLoggedIn()) return toast("Nejdřív se přihlas.");
    byId("gallery-publish-form", HTMLFormElement).reset();
    input("gallery-name").value = project.name;
    author.value = publicName(syncUser());
    showPicture("");
    box.dataset.for = project.id;
    byId("gallery-moderated").hidden = true;
    openDialog(box);

    model = shown;
    const picture = await Promise.resolve(thumbnail(shown.bodies)).catch((error) => {
      toast(sentenceOf(error));
      return null;
    });
    if (picture && model === shown) showPicture(picture);
    const { isModerated } = await askGallery("/mine", { signed: true }).catch(() => ({ isModerated: false }));
    byId("gallery-moderated").hidden = !isModerated;
  }

  function showPicture(picture: string) {
    thumb = picture;
    if (picture) preview.src = picture;
    else preview.removeAttribute("src");
  }

  async function publish(): Promise<void> {
    const own = model;
    if (!own) return;
    const title = input("gallery-name").value.trim();
    if (title.length < SHORTEST_TITLE) return toast("Název musí mít aspoň 3 znaky.");
    if (!input("gallery-owned").checked) return toast("Potvrď, že model smíš sdílet.");
    if (!thumb) return toast("Náhled modelu se ještě připravuje, zkus to za chvilku.");
    button("gallery-publish-go").disabled = true;
    await attempt(async (signal) => {
      const json: GalleryPublication = {
        title,
        description: description.value.trim(),
        tags: parseTags(input("gallery-labels").value),
        license: select("gallery-terms").value,
        author: author.value.trim() || "Anonym",
        project: galleryPayload(title, own),
        thumb,
      };
      const sending = { method: "POST", json, signed: true, timeout: TRANSFER_MS, signal } as const;
      const { status } = await askGallery("", { ...sending, expects: "status" });
      // The person may have gone on to another project meanwhile.
      if (model === own) {
        typingIsDone(box);
        box.close();
      }
      toast(
        status === "public"
          ? "Model je zveřejněný v galerii. Díky!"
          : "Odesláno! Model se v galerii objeví, až ho správce schválí.",
      );
    }, "Nahrávám model do galerie…");
    button("gallery-publish-go").disabled = false;
  }

  select("gallery-terms").append(...[...LICENSES].map(([id, { label }]) => new Option(label, id)));
  author.onchange = () => {
    author.value = publicName(author.value);
  };
  onSubmit("gallery-publish-form", () => void publish());
  on("trelmo:gallery-publish", () => void openPublish());
  button("gallery-publish-btn").onclick = () => {
    dialog("export-dialog").close();
    raise("trelmo:gallery-publish");
  };
  return openPublish;
}
