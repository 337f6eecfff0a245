import { byId, input } from "../../core/platform/elements.ts";

/** Shows only those parts in the list whose row holds what is typed. */
export function setupPartSearch(): void {
  const search = input("pc-object-search");
  const objects = byId("objects");
  function filter(): void {
    const term = search.value.trim().toLowerCase();
    for (const row of objects.querySelectorAll<HTMLElement>(".object-row")) {
      row.hidden = !row.textContent.toLowerCase().includes(term);
    }
  }
  search.oninput = filter;
  new MutationObserver(() => search.value && filter()).observe(objects, { childList: true, subtree: true });
}
