/** Draws the missing pictures of cards, one at a time, when a card comes near the window. */
import type { Bodies, ListedItem, ListedProject } from "../model/types.ts";
import { make } from "../platform/elements.ts";
import { idle } from "../platform/waiting.ts";
import type { QuietStore } from "../store/projects.ts";

export type CardEntry = ListedProject | ListedItem;

/** What draws a model. There is none where the device cannot show 3D. */
export interface PictureRenderer {
  /** Rises when pictures look different from now on; older ones are then drawn again. */
  readonly version: number;
  render(bodies: Bodies): Promise<string | null> | string | null;
}

export type CardPictures = ReturnType<typeof createCardPictures>;

export function createCardPictures(store: QuietStore, renderer: PictureRenderer | undefined) {
  const waiting = new Map<Element, CardEntry>();
  let drawing: Promise<unknown> = Promise.resolve();

  const observer = new IntersectionObserver(
    (seen) => {
      for (const { target, isIntersecting } of seen) {
        const entry = waiting.get(target);
        if (!isIntersecting || !entry) continue;
        forget(target);
        // Without a picture the card keeps its placeholder; nobody has to be told.
        drawing = drawing.then(() => draw(target, entry)).catch(() => {});
      }
    },
    { rootMargin: "120px" },
  );

  function watch(card: Element, entry: CardEntry) {
    waiting.set(card, entry);
    observer.observe(card);
  }

  function forget(card: Element) {
    waiting.delete(card);
    observer.unobserve(card);
  }

  async function draw(card: Element, entry: CardEntry) {
    if (!renderer || !card.isConnected) return;
    // A search has hidden the card before its turn came; it may be shown again.
    if (!card.checkVisibility()) return watch(card, entry);
    const stored = await ("savedAt" in entry ? store.getLibraryItem(entry.id) : store.get(entry.id));
    await idle();
    const picture = stored && card.isConnected && (await renderer.render(stored.document.bodies));
    if (!picture || !(await store.cacheThumbnail(entry, picture, renderer.version))) return;
    card.firstElementChild?.replaceWith(image(picture));
  }

  return {
    /** The picture of an entry as far as there is one; the card is drawn later when it needs a new one. */
    pictureFor(card: Element, entry: CardEntry): Element {
      const hasModel = entry.bodyCount > 0;
      const isCurrent = !renderer || entry.thumbnailVersion === renderer.version;
      if (entry.thumbnail && isCurrent) return image(entry.thumbnail);
      if (renderer && hasModel) watch(card, entry);
      return make("span", "placeholder", hasModel ? "◇" : "＋");
    },
    forgetAll() {
      observer.disconnect();
      waiting.clear();
    },
  };
}

function image(source: string): HTMLImageElement {
  const picture = Object.assign(make("img"), { alt: "Náhled modelu", loading: "lazy", width: 240, height: 200 });
  return Object.assign(picture, { decoding: "async", src: source });
}
