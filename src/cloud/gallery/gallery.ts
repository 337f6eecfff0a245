/** The public gallery: everybody may look around and take models along; with an account one's own can be added. */
import "./gallery.css";
import { Refusal, sentenceOf } from "../../core/model/refusal.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, input, make, own, select } from "../../core/platform/elements.ts";
import { on, raise } from "../../core/platform/page-events.ts";
import { markTabs } from "../../core/platform/tabs.ts";
import type { Session } from "../../core/session/session.ts";
import { STRANGER } from "../server-request.ts";
import { createGalleryDetail } from "./gallery-detail.ts";
import { askGallery, type GalleryItem, type GalleryPage, pictureAddress, STATUS } from "./gallery-requests.ts";
import { type PublishHost, setupPublishing } from "./publish.ts";

declare module "../../core/platform/page-events.ts" {
  interface PageEvents {
    "trelmo:gallery": undefined;
    "trelmo:gallery-publish": undefined;
  }
}

/** Everybody's models, or one's own. */
type Tab = "browse" | "mine";

/**
 * Counted from the last keystroke, so a word typed without a pause makes one request.
 */
const AFTER_TYPING_MS = 350;

export function setupGallery(host: PublishHost & Pick<Session, "importProject" | "join">) {
  const box = dialog("gallery-dialog");
  const grid = byId("gallery-grid");
  const more = button("gallery-more");
  const query = input("gallery-query");
  const sort = select("gallery-sort");
  let tab: Tab = "browse";
  // The last page that arrived. It moves only on success, so after a failure "more" asks for the
  // same page again.
  let page = 0;
  /** Only the newest load may touch the list. */
  let newest = 0;
  let typing: ReturnType<typeof setTimeout> | undefined;

  const detail = createGalleryDetail(host, {
    // Asked anew each time, because the tab changes while the detail lives on.
    isOwn: () => tab === "mine",
    back: showList,
    removed: () => void load(0),
    saved: () => box.close(),
  });
  const say = (message: string) => {
    byId("gallery-status").textContent = message;
  };

  function showList() {
    detail.hide();
    byId("gallery-list").hidden = false;
  }

  /** The first page takes the place of the list, the others go to its end. */
  async function load(wanted: number): Promise<void> {
    // Each load takes the next number. If load 2 starts while load 1 is waiting, `newest` is 2,
    // and the answer to load 1 finds its own 1 outdated and leaves the list alone. This holds for
    // its failure as well.
    const own = ++newest;
    // Emptied before the request, so results of the previous search are not shown under the new
    // one while it loads.
    if (wanted === 0) grid.replaceChildren();
    showList();
    more.hidden = true;
    say("Načítám…");
    try {
      const { items, more: follows = false } = await fetchPage(wanted);
      // An answer without a list is treated like a failed request: the refusal is caught below and
      // shown as a sentence.
      if (!Array.isArray(items)) throw new Refusal(STRANGER);
      if (own !== newest) return;
      page = wanted;
      more.hidden = !follows;
      grid.append(...items.map(card));
      // Looks at the whole grid, not at this page: an empty second page under a full first one
      // does not mean that nothing was found.
      say(grid.childElementCount ? "" : emptyText());
    } catch (error) {
      if (own !== newest) return;
      // After a failed later page the button returns for another try. After a failed first page
      // there is nothing to continue.
      more.hidden = wanted === 0;
      say(sentenceOf(error));
    }
  }

  function fetchPage(wanted: number): Promise<Partial<GalleryPage>> {
    // One's own models come without search, order or page number, which is why `choose` disables
    // those fields.
    if (tab === "mine") return askGallery("/mine", { signed: true });
    return askGallery(`?${new URLSearchParams({ q: query.value.trim(), sort: sort.value, page: String(wanted) })}`);
  }

  function emptyText(): string {
    if (tab === "mine") return "Zatím jsi nic nezveřejnil. Otevři projekt → Export → „Zveřejnit v galerii“.";
    return query.value
      ? "Nic takového v galerii zatím není."
      : "Galerie je zatím prázdná – buď první, kdo sem něco dá!";
  }

  function card(item: GalleryItem): HTMLElement {
    const picture = Object.assign(make("img"), { loading: "lazy", width: 240, height: 200, alt: "" });
    picture.src = pictureAddress(item);
    const facts =
      tab === "mine"
        ? make("small", "muted", STATUS.get(item.status) ?? item.status)
        : make("small", "muted", `${item.author} · ♥ ${item.likes} · ⬇ ${item.downloads}`);
    // A status is the app's own wording and may be translated by the browser; an author's name
    // must stay as it was written.
    facts.translate = tab === "mine";
    const opening = make("button", "gallery-card");
    opening.append(picture, own(make("b", "", item.title)), facts);
    opening.onclick = () => {
      // The cards are hidden, not removed, so going back shows the same list without a new
      // request.
      byId("gallery-list").hidden = true;
      say("");
      detail.show(item);
    };
    const place = make("li");
    place.append(opening);
    return place;
  }

  function choose(next: Tab) {
    // Must come first: marking the tabs, disabling the fields and the load below all read `tab`.
    tab = next;
    markTabs([button("gallery-browse"), button("gallery-mine")], ({ id }) => id === `gallery-${tab}`);
    query.disabled = sort.disabled = tab === "mine";
    // A search still waiting for the end of typing would otherwise load the list a second time.
    clearTimeout(typing);
    void load(0);
  }

  function open() {
    openDialog(box);
    choose("browse");
  }

  button("gallery-browse").onclick = () => choose("browse");
  button("gallery-mine").onclick = () => choose("mine");
  more.onclick = () => load(page + 1);
  sort.onchange = () => load(0);
  query.oninput = () => {
    clearTimeout(typing);
    typing = setTimeout(() => void load(0), AFTER_TYPING_MS);
  };
  on("trelmo:gallery", open);
  button("gallery-open").onclick = () => raise("trelmo:gallery");

  return { open, openPublish: setupPublishing(host) };
}
