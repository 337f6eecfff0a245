/** The two small forms over the drawing: one for a side, one for a corner. */
import { clamped } from "../../core/model/numbers.ts";
import type { Vec2 } from "../../core/model/types.ts";
import { byId, input, make, select } from "../../core/platform/elements.ts";
import { CONSTRAINT_LABELS, type Relation } from "./constraints.ts";
import {
  type SideValues,
  type Sketch,
  shownLength,
  sideCount,
  sideLength,
  withoutConstraint,
  withRounding,
  withSide,
} from "./sketch-edits.ts";
import { HEIGHT, WIDTH } from "./sketch-view.ts";

interface SideEditorHost {
  sketch(): Sketch;
  /** Takes over the changed sketch; a refusal is shown and gives false. */
  edit(change: () => Sketch): boolean;
  redraw(): void;
}

export interface SideEditor {
  /** At the place in the drawing that was pressed. */
  open(what: "side" | "corner", i: number, press: Vec2): void;
  close(): void;
  isOpen(): boolean;
  /** The side whose form is open. */
  side(): number | undefined;
}

const RELATIONS = ["par", "perp", "eq"] as const;

export function setupSideEditor({ sketch, edit, redraw }: SideEditorHost): SideEditor {
  const forms = { side: byId("poly-side", HTMLFormElement), corner: byId("poly-corner", HTMLFormElement) };
  const fields = {
    length: input("poly-length"),
    shape: select("poly-shape"),
    bulge: input("poly-bulge"),
    h: input("poly-h"),
    v: input("poly-v"),
    locked: input("poly-locked"),
    relation: select("poly-relation"),
    other: select("poly-other"),
    radius: input("poly-radius"),
  };
  let opened: { readonly what: "side" | "corner"; readonly i: number } | undefined;

  fields.relation.append(
    new Option("— žádná —", ""),
    ...RELATIONS.map((type) => new Option(CONSTRAINT_LABELS[type], type)),
  );
  fields.shape.onchange = showBulge;
  for (const form of Object.values(forms)) {
    form.onsubmit = (event) => {
      event.preventDefault();
      if (opened && edit(opened.what === "side" ? changedSide(opened.i) : changedCorner(opened.i))) close();
    };
    form.onkeydown = (event) => {
      if (event.key === "Enter" && event.target instanceof HTMLSelectElement) form.requestSubmit();
    };
    form.querySelector<HTMLButtonElement>("[data-poly-cancel]")!.onclick = close;
  }

  function open(what: "side" | "corner", i: number, [x, y]: Vec2) {
    close();
    opened = { what, i };
    if (what === "side") fillSide(i);
    else fillCorner(i);
    const form = forms[what];
    form.style.setProperty("--left", `${clamped(x / WIDTH, 0.02, 0.7) * 100}%`);
    form.style.setProperty("--top", `${clamped(y / HEIGHT, 0.02, 0.6) * 100}%`);
    form.hidden = false;
    keepInSight(form);
    (what === "side" ? fields.length : fields.radius).select();
    redraw();
  }

  function close() {
    if (!opened) return;
    forms[opened.what].hidden = true;
    opened = undefined;
    redraw();
  }

  function fillSide(i: number) {
    const now = sketch();
    const bulge = now.bulges[i];
    const has = (type: string) => now.constraints.some((each) => each.seg === i && each.type === type);
    byId("poly-side-title").textContent = `Strana ${i + 1}`;
    fields.length.value = String(shownLength(now, i));
    fields.shape.value = bulge ? "arc" : "line";
    fields.bulge.value = (bulge || sideLength(now, i) / 4).toFixed(2).replace(/\.?0+$/, "");
    showBulge();
    for (const type of ["h", "v"] as const) fields[type].checked = has(type);
    fields.locked.checked = has("len");
    byId("poly-directions").hidden = !now.closed;
    byId("poly-relations").hidden = !now.closed || sideCount(now) <= 2;
    fields.relation.value = "";
    fields.other.replaceChildren(
      ...now.points.flatMap((_, other) => (other === i ? [] : [new Option(String(other + 1), String(other))])),
    );
    showRelations(i);
  }

  function showRelations(i: number) {
    const relations = sketch().constraints.filter((each): each is Relation => each.seg === i && "other" in each);
    byId("poly-relation-list").replaceChildren(
      ...relations.map((relation) => {
        const row = make("li");
        const label = make("span", "", `${CONSTRAINT_LABELS[relation.type]} ${relation.other + 1}`);
        const remove = make("button", "quiet icon", "✕");
        remove.title = "Zrušit vazbu";
        remove.onclick = () => {
          edit(() => withoutConstraint(sketch(), relation));
          fillSide(i);
        };
        row.append(label, remove);
        return row;
      }),
    );
  }

  function showBulge() {
    byId("poly-bulge-field").hidden = fields.shape.value !== "arc";
  }

  function fillCorner(i: number) {
    byId("poly-corner-title").textContent = `Roh ${i + 1}`;
    fields.radius.value = String(sketch().radii[i] ?? 0);
  }

  const changedCorner = (i: number) => () => withRounding(sketch(), i, fields.radius.valueAsNumber);

  const changedSide = (i: number) => () => {
    const relation = RELATIONS.find((type) => type === fields.relation.value);
    const values: SideValues = {
      length: fields.length.valueAsNumber,
      ...(fields.shape.value === "arc" && { bulge: fields.bulge.valueAsNumber }),
      h: fields.h.checked,
      v: fields.v.checked,
      locked: fields.locked.checked,
      ...(relation && { relation: { type: relation, other: Number(fields.other.value) } }),
    };
    return withSide(sketch(), i, values);
  };

  return {
    open,
    close,
    isOpen: () => Boolean(opened),
    side: () => (opened?.what === "side" ? opened.i : undefined),
  };
}

/** Moves the form up when it would reach below the dialog. */
function keepInSight(form: HTMLElement) {
  const { bottom } = form.getBoundingClientRect();
  const beyond = bottom - form.closest("dialog")!.getBoundingClientRect().bottom + 8;
  if (beyond > 0)
    form.style.setProperty("--top", `${form.offsetTop - parseFloat(getComputedStyle(form).marginTop) - beyond}px`);
}
