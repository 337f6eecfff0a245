/** One model of the gallery, and what can be done with it. */
import { counted } from "../../core/model/phrases.ts";
import { parseProject } from "../../core/model/project-document.ts";
import { attempt } from "../../core/platform/attempt.ts";
import { trelmoAsk } from "../../core/platform/dialogs.ts";
import { button, byId, onPress } from "../../core/platform/elements.ts";
import type { Session } from "../../core/session/session.ts";
import { TRANSFER_MS } from "../server-request.ts";
import { askGallery, type GalleryItem, pictureAddress } from "./gallery-requests.ts";
import { LICENSES, LONGEST_TITLE } from "./publication.ts";

/**
 * What the detail needs from the list around it. The detail never changes the list itself; it only
 * reports through these calls what has happened.
 */
interface GalleryList {
  /** The list shows one's own models. */
  isOwn(): boolean;
  back(): void;
  /**
   * Called after the server has confirmed the deletion, so that the list can be loaded afresh.
   */
  removed(): void;
  /** The model becomes a project now. */
  saved(): void;
}

export function createGalleryDetail(
  { importProject, toast, join }: Pick<Session, "importProject" | "toast" | "join">,
  list: GalleryList,
) {
  const box = byId("gallery-detail");
  // The model the buttons act on. `hide` does not clear it, so an answer that arrives later can
  // still be compared with it.
  let shown: GalleryItem | undefined;

  function show(item: GalleryItem) {
    shown = item;
    const { title, author, description, tags, license, likes } = item;
    const picture = byId("gallery-picture", HTMLImageElement);
    picture.src = pictureAddress(item);
    picture.alt = `Náhled: ${title}`;
    const texts = {
      "detail-title": title,
      author,
      date: new Date(item.created_at).toLocaleDateString("cs-CZ"),
      parts: counted(item.parts, "part"),
      description,
      tags: tags.map((tag) => `#${tag}`).join(" "),
      license: LICENSES.get(license)?.label ?? license,
      like: `♥ ${likes}`,
    };
    // Titles and descriptions come from other people. As `textContent` they are shown letter by
    // letter, and any markup in them stays plain text.
    for (const [name, text] of Object.entries(texts)) byId(`gallery-${name}`).textContent = text;

    for (const name of ["like", "report"]) button(`gallery-${name}`).hidden = list.isOwn();
    button("gallery-remove").hidden = !list.isOwn();
    box.hidden = false;
    // The pressed card has just been hidden with the list, so the focus needs a new place. The box
    // must be shown first, because a hidden button cannot take the focus.
    button("gallery-back").focus();
  }

  const save = ({ id, title, author, license }: GalleryItem) =>
    attempt(async (signal) => {
      const answer = await askGallery(`/${id}`, {
        signed: list.isOwn(),
        timeout: TRANSFER_MS,
        signal,
        expects: "project",
      });
      // Parsed before `saved` closes the gallery: if this throws, the person is still looking at
      // the model and can try again.
      const { name, document } = parseProject(String(answer.project));
      list.saved();
      // The name comes from inside the downloaded project, not from the gallery's title, so it is
      // cut to the same longest length here.
      await join(() => importProject(async () => ({ name: name.slice(0, LONGEST_TITLE), document })));
      toast(`„${title}“ od ${author} je v tvých projektech (${LICENSES.get(license)?.short ?? license}).`);
    }, "Stahuji model z galerie…");

  const like = (item: GalleryItem) =>
    attempt(async (signal) => {
      const liking = { method: "POST", json: {}, signed: true, signal, expects: "likes" } as const;
      const { liked, likes } = await askGallery(`/${item.id}/like`, liking);
      // The person may have opened another model while the answer was on its way; its count must
      // not be overwritten with this one's.
      if (shown === item) byId("gallery-like").textContent = `${liked ? "♥" : "♡"} ${likes}`;
    }, "Odesílám…");

  async function complain({ id }: GalleryItem) {
    // Anything but a yes ends here, before a request is made.
    if (!(await trelmoAsk("Nahlásit tento model jako nevhodný nebo ukradený?", "", "Nahlásit"))) return;
    await attempt(async (signal) => {
      const { isModerated } = await askGallery(`/${id}/report`, { method: "POST", json: {}, signal });
      toast(isModerated ? "Děkujeme, správce se na model podívá." : "Děkujeme. Až ho nahlásí víc lidí, skryje se.");
    }, "Odesílám…");
  }

  async function remove({ id, title }: GalleryItem) {
    if (!(await trelmoAsk(`Odebrat „${title}“ z galerie?`, "", "Odebrat"))) return;
    await attempt(async (signal) => {
      // If the server refuses, this throws, and neither the message nor the reloading of the list
      // follows.
      await askGallery(`/${id}`, { method: "DELETE", signed: true, signal });
      toast("Model odebrán z galerie.");
      list.removed();
    }, "Odebírám model z galerie…");
  }

  // The keys are the ends of the button ids, so `complain` belongs to `gallery-report`. Renaming a
  // key here breaks the link to the page.
  for (const [name, act] of Object.entries({ save, like, report: complain, remove })) {
    // `shown` is read at the moment of the press, so one handler serves whichever model is open,
    // and does nothing before the first.
    onPress(`gallery-${name}`, () => shown && act(shown));
  }
  button("gallery-back").onclick = list.back;
  return {
    show,
    hide() {
      box.hidden = true;
    },
  };
}
