import { run } from "../platform/work-queue.ts";
import type { CardEntry, CardPictures } from "./card-pictures.ts";

/** A card with the picture and the name of a project or a library item; pressing it runs `open` in its turn. */
export function projectCard(
  entry: CardEntry,
  pictures: CardPictures,
  openLabel: string,
  open: () => Promise<unknown>,
): HTMLElement {
  const card = document.createElement("article");
  card.className = "project-card";
  card.dataset.id = entry.id;

  const button = document.createElement("button");
  button.type = "button";
  button.className = "project-open";
  button.ariaLabel = openLabel;
  let opening: Promise<unknown> | undefined;
  button.onclick = () => {
    // A double click opens one copy of what the library holds.
    opening ??= run(open).finally(() => (opening = undefined));
  };

  const name = document.createElement("b");
  name.translate = false;
  name.textContent = entry.name;
  const chevron = document.createElement("span");
  chevron.className = "chevron";
  chevron.ariaHidden = "true";
  chevron.textContent = "›";

  button.append(pictures.pictureFor(button, entry), name, chevron);
  card.append(button);
  return card;
}
