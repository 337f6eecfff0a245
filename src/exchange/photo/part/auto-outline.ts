/** Lets the outline be found: the person frames the part, corrects the proposal with two brushes, and takes it over. */
import { outlineError, shapeOutline } from "../../../core/model/photo-outline.ts";
import { Refusal, sentenceOf } from "../../../core/model/refusal.ts";
import type { Vec2 } from "../../../core/model/types.ts";
import { button, byId } from "../../../core/platform/elements.ts";
import { createContourClient } from "../finder/contour-client.ts";
import type { ContourResult } from "../finder/contour-request.ts";
import { emptySurface, type Photo } from "../photo-image.ts";
import type { PhotoDesk } from "./photo-desk.ts";
import type { PhotoStage, PhotoTool, Picture } from "./photo-stage.ts";
import { drawMark, drawPath, drawSpotlight } from "./picture.ts";
import { type Brush, marked, type Search, searchBetween, startSearch } from "./search-region.ts";
import type { Tracing } from "./tracing.ts";

/** Between two tries the proposal is only looked at. */
type Mode = "roi" | Brush | "review";

const LONGEST_SIDE = 640;

const MODES: Record<Exclude<Mode, "review">, { button: string; hint: string }> = {
  roi: { button: "photo-auto-region", hint: "Uprav rohy oblasti tak, aby celý díl byl uvnitř." },
  foreground: {
    button: "photo-mark-foreground",
    hint: "Zeleně přejeď po chybějící části dílu. Potom Přepočítat.",
  },
  background: {
    button: "photo-mark-background",
    hint: "Červeně přejeď po pozadí, které do dílu nepatří. Potom Přepočítat.",
  },
};

export function setupPhotoAuto(desk: PhotoDesk, stage: PhotoStage, tracing: Pick<Tracing, "take" | "closePanel">) {
  let active = false;
  let busy = false;
  let mode: Mode = "roi";
  let search = startSearch(null);
  let proposal: ContourResult | undefined;
  /** As they were when the finger came down. */
  let before = { search, proposal };
  /** The corner of the region that stays while the opposite one is dragged. */
  let fixed: Vec2 | undefined;
  /** Counts searches; only the newest may land. */
  let generation = 0;

  const finder = createContourClient({
    status(status) {
      if (busy) say(status === "loading" ? "Načítám místní rozpoznávání…" : "Hledám obrys…");
    },
  });

  function say(text: string) {
    byId("photo-auto-status").textContent = text;
  }

  function setSearch(next: Search) {
    search = next;
    proposal = undefined;
    desk.refresh();
  }

  const corners = () => shapeOutline("rectangle", search.region);

  const tool: PhotoTool = {
    isLocked: () => busy,
    handles: () => (mode === "roi" ? corners() : []),
    pointerDown({ handle, point }) {
      before = { search, proposal };
      fixed = corners()[(handle + 2) % 4];
      if (mode === "foreground" || mode === "background") setSearch(marked(search, mode, point));
    },
    pointerMove({ handle, point }) {
      if (mode === "foreground" || mode === "background") return setSearch(marked(search, mode, point));
      if (handle < 0 || !fixed) return;
      setSearch(searchBetween(fixed, point));
      say("Oblast změněna. Znovu zvol Najít obrys.");
    },
    pointerUp(_, end) {
      // The first finger of two was not meant to mark anything.
      if (end !== "joined") return;
      ({ search, proposal } = before);
      desk.refresh();
    },
    draw(picture) {
      drawSearch(picture, search, proposal, mode === "roi");
    },
  };

  function open() {
    if (!desk.photo) return;
    cancel();
    // It comes while the person marks the corners.
    finder.prepare();
    tracing.closePanel();
    stage.resetView();
    active = true;
    mode = "roi";
    search = startSearch(desk.draft.outline);
    say("Oblast musí obsahovat celý díl a kousek pozadí. Posuň rohy a zvol Najít obrys.");
    desk.refresh();
  }

  /** Leaves the mode; nothing of it is kept. */
  function cancel() {
    generation++;
    if (busy) finder.cancel();
    active = busy = false;
    proposal = undefined;
  }

  function close() {
    cancel();
    desk.refresh();
  }

  async function find() {
    if (busy || !active || !desk.photo) return;
    const token = ++generation;
    busy = true;
    proposal = undefined;
    say("Hledám obrys…");
    desk.refresh();
    const toMarks = (points: readonly Vec2[]) => points.map(([x, y]) => ({ x, y }));
    try {
      const found = await finder.analyze({
        ...smallPixels(desk.photo),
        roi: search.region,
        foreground: toMarks(search.foreground),
        background: toMarks(search.background),
      });
      if (token !== generation) return;
      const fault = outlineError(found.points);
      if (fault) throw new Refusal(fault);
      proposal = found;
      mode = "review";
      say(`Návrh zkontroluj po celém obvodu. ${found.warnings.join(" ")}`);
    } catch (error) {
      if (token !== generation) return;
      say(`${sentenceOf(error)} Označ díl a pozadí, uprav oblast nebo přejdi na ruční obkreslení.`);
    }
    busy = false;
    desk.refresh();
  }

  button("photo-auto-open").onclick = open;
  button("photo-auto-detect").onclick = () => void find();
  button("photo-auto-refine").onclick = () => void find();
  button("photo-auto-discard").onclick = close;
  button("photo-auto-stop").onclick = () => {
    generation++;
    busy = false;
    finder.cancel();
    finder.prepare();
    say("Výpočet zastaven. Projekt se nezměnil.");
    desk.refresh();
  };
  button("photo-auto-confirm").onclick = () => {
    if (!proposal || busy || !active) return;
    const { points } = proposal;
    cancel();
    tracing.take(points);
  };
  for (const [name, { button: id, hint }] of Object.entries(MODES)) {
    button(id).onclick = () => {
      mode = name as Mode;
      say(hint);
      desk.refresh();
    };
  }
  document.addEventListener(
    "keydown",
    (event) => {
      if (!active || event.key !== "Escape") return;
      event.stopImmediatePropagation();
      close();
    },
    { capture: true },
  );

  return {
    tool,
    isActive: () => active,
    cancel,
    /** The screen is left; the library of the search takes too much memory to stay. */
    leave() {
      cancel();
      finder.cancel();
    },
    refresh() {
      document.body.classList.toggle("photo-auto-active", active);
      byId("photo-auto-panel").hidden = !active;
      // Nothing leads away from an open proposal but taking it or leaving it.
      byId("photo-head").inert = byId("photo-steps").inert = active;
      for (const [name, { button: id }] of Object.entries(MODES)) {
        button(id).disabled = busy;
        button(id).setAttribute("aria-pressed", String(name === mode));
      }
      const hasMarks = search.foreground.length + search.background.length > 0;
      button("photo-auto-detect").hidden = hasMarks;
      button("photo-auto-refine").hidden = !hasMarks;
      button("photo-auto-detect").disabled = button("photo-auto-refine").disabled = busy;
      button("photo-auto-stop").hidden = !busy;
      button("photo-auto-confirm").disabled = !proposal || busy;
    },
  };
}

/** The photo's pixels at a size that is searched in a second. */
function smallPixels(photo: Photo) {
  const scale = Math.min(1, LONGEST_SIDE / Math.max(photo.width, photo.height));
  const { surface, pen } = emptySurface(photo.width * scale, photo.height * scale);
  const { width, height } = surface;
  pen.drawImage(photo, 0, 0, width, height);
  return { width, height, pixels: pen.getImageData(0, 0, width, height).data };
}

function drawSearch(picture: Picture, search: Search, proposal: ContourResult | undefined, withCorners: boolean): void {
  const corners = shapeOutline("rectangle", search.region);
  drawSpotlight(picture, search.region);
  if (withCorners) for (const corner of corners) drawMark(picture, corner, { radius: 9, fill: "#2563eb", ring: 2 });
  if (proposal) drawPath(picture, proposal.points, { color: "#00ef9e", width: 3, fill: "#28d9953b" });
  for (const mark of search.foreground) drawMark(picture, mark, { radius: 5, fill: "#00d895" });
  for (const mark of search.background) drawMark(picture, mark, { radius: 5, fill: "#ff485b" });
}
