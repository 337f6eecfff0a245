/** The third step: the real size of the traced part, its holes, and what it becomes. */
import { partFrame } from "../../../core/model/photo-outline.ts";
import type { Hole, Vec2 } from "../../../core/model/types.ts";
import { button, byId, input, make, select, showText } from "../../../core/platform/elements.ts";
import { inLanguage } from "../../../core/platform/i18n.ts";
import type { PhotoDesk } from "./photo-desk.ts";
import type { WorkingDraft } from "./photo-draft.ts";
import type { Picture } from "./photo-stage.ts";
import { toStage } from "./photo-view.ts";
import { drawPath, drawText } from "./picture.ts";

const NUMBERS = ["width", "depth", "height", "clearance", "wall", "floor"] as const;
const MAX_HOLES = 12;
const NEW_HOLE: Hole = { x: 0, z: 0, diameter: 3 };
const HOLE_FIELDS = { x: "X (mm)", z: "Z (mm)", diameter: "Ø (mm)" } as const;

const numberIn = (field: HTMLInputElement): number => field.valueAsNumber || 0;

/** A field that already says the number is left alone: somebody may be typing in it. */
function showNumber(field: HTMLInputElement, value: number, zero = ""): void {
  if (field !== document.activeElement || numberIn(field) !== value) field.value = value ? String(value) : zero;
}

export function setupDimensions(desk: PhotoDesk) {
  const intent = select("photo-intent");
  const notes = byId("photo-notes", HTMLTextAreaElement);
  const rows = byId("photo-holes");

  /** What is typed rules over what was measured. */
  function capture() {
    const numbers = Object.fromEntries(NUMBERS.map((name) => [name, numberIn(input(`photo-${name}`))]));
    const { calibration } = desk.draft;
    desk.edit({
      ...numbers,
      intent: intent.value as WorkingDraft["intent"],
      notes: notes.value.slice(0, 2000),
      calibration: calibration && { ...calibration, applied: false },
    });
  }
  for (const field of [...NUMBERS.map((name) => input(`photo-${name}`)), intent, notes]) {
    field.addEventListener("input", capture);
  }

  const setHoles = (holes: readonly Hole[]) => desk.edit({ holes });
  button("photo-add-hole").onclick = () => setHoles([...desk.draft.holes, NEW_HOLE]);

  function holeRow(index: number): HTMLElement {
    const row = make("div", "photo-hole-row");
    const fields = Object.entries(HOLE_FIELDS).map(([key, label]) => {
      const holder = make("label", "field", label);
      const field = Object.assign(make("input"), { type: "number", step: "any", name: key });
      if (key === "diameter") field.inputMode = "decimal";
      field.setAttribute("aria-label", `Otvor ${index + 1} ${label}`);
      field.oninput = () =>
        setHoles(desk.draft.holes.map((hole, at) => (at === index ? { ...hole, [key]: numberIn(field) } : hole)));
      holder.append(field);
      return holder;
    });
    const remove = make("button", "icon quiet", "×");
    remove.setAttribute("aria-label", `Odebrat otvor ${index + 1}`);
    remove.onclick = () => setHoles(desk.draft.holes.filter((_, at) => at !== index));
    row.append(...fields, remove);
    return row;
  }

  function showHoles(holes: readonly Hole[]) {
    while (rows.children.length > holes.length) rows.lastElementChild?.remove();
    while (rows.children.length < holes.length) rows.append(holeRow(rows.children.length));
    for (const [index, hole] of holes.entries()) {
      for (const field of rows.children[index]!.querySelectorAll("input")) {
        showNumber(field, hole[field.name as keyof Hole], "0");
      }
    }
  }

  return {
    refresh() {
      const { draft } = desk;
      const isHolder = draft.intent === "holder";
      for (const name of NUMBERS) showNumber(input(`photo-${name}`), draft[name], name === "clearance" ? "0" : "");
      intent.value = draft.intent;
      if (notes.value !== draft.notes) notes.value = draft.notes;
      showHoles(draft.holes);
      byId("photo-holder-options").hidden = !isHolder;
      button("photo-add-hole").disabled = isHolder || draft.holes.length >= MAX_HOLES;
      showText(
        "photo-holes-help",
        isHolder
          ? "Otvory do držáku přidej v editoru přes operaci Průchozí díra."
          : "Střed X/Z je vůči středu obrysu. Umístění ověříš v 3D náhledu.",
      );
    },
  };
}

/** Says on the photo which lengths are asked for, and shows every hole where it will be in the part, and as large. */
export function drawDimensions(picture: Picture, { outline, holes, width, depth }: WorkingDraft): void {
  if (!outline || outline.length < 3) return;
  const { pen, box, photo } = picture;
  const { middle, size, right } = partFrame(outline, photo);
  /** A place in shares of the frame around the part, from its middle. */
  const onPhoto = (u: number, v: number): Vec2 => {
    const [x, y] = [u * size[0], v * size[1]];
    const at = [middle[0] + x * right[0] - y * right[1], middle[1] + x * right[1] + y * right[0]];
    return [at[0]! / photo.width, at[1]! / photo.height];
  };
  drawPath(picture, [onPhoto(-0.5, 0.5), onPhoto(0.5, 0.5), onPhoto(0.5, -0.5)], { color: "#f6ba61", width: 2 });
  const [widthAt, depthAt] = [onPhoto(0, 0.44), onPhoto(0.4, -0.1)];
  const below = (widthAt[1] - depthAt[1]) * box.h;
  // On a small thin part one name would cover the other.
  const isCovered = Math.abs(widthAt[0] - depthAt[0]) * box.w < 60 && Math.abs(below) < 14;
  const apart = isCovered ? (below < 0 ? -14 : 14) - below : 0;
  drawText(picture, [widthAt[0], widthAt[1] + apart / box.h], inLanguage("Šířka X"), 3);
  drawText(picture, depthAt, inLanguage("Hloubka Z"), 3);
  if (!width || !depth) return;
  const scale = box.w / photo.width;
  for (const hole of holes) {
    const radius = (Math.max(0, hole.diameter) / 2) * scale;
    const radii = [(radius / width) * size[0], (radius / depth) * size[1]] as const;
    pen.beginPath();
    pen.ellipse(
      ...toStage(box, onPhoto(hole.x / width, hole.z / depth)),
      ...radii,
      Math.atan2(right[1], right[0]),
      0,
      2 * Math.PI,
    );
    pen.fillStyle = "#f6ba6155";
    pen.fill();
    pen.strokeStyle = "#f6ba61";
    pen.lineWidth = 2;
    pen.stroke();
  }
}
