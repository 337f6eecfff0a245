import { make, own } from "../platform/elements.ts";
import { run } from "../platform/work-queue.ts";
import type { CardEntry, CardPictures } from "./card-pictures.ts";

/** A card with the picture and the name of a project or a library item; pressing it runs `open` in its turn. */
export function projectCard(
  entry: CardEntry,
  pictures: CardPictures,
  openLabel: string,
  open: () => Promise<unknown>,
): HTMLElement {
  const card = make("article", "project-card");
  card.dataset.id = entry.id;

  const button = make("button", "project-open");
  button.ariaLabel = openLabel;
  let opening: Promise<unknown> | undefined;
  button.onclick = () => {
    // A double click opens one copy of what the library holds.
    opening ??= run(open).finally(() => (opening = undefined));
  };

  const chevron = make("span", "chevron", "›");
  chevron.ariaHidden = "true";
  button.append(pictures.pictureFor(button, entry), own(make("b", "", entry.name)), chevron);
  card.append(button);
  return card;
}
