/** The dialog that cuts the selected part in two. */
import "./plane-cut.css";
import { BufferAttribute, Euler, MathUtils, Matrix4 } from "three";
import { cornersOf } from "../../core/geometry/three-surface.ts";
import { turned } from "../../core/geometry/vectors.ts";
import { mapped } from "../../core/model/axes.ts";
import { isPainted } from "../../core/model/exact-surface.ts";
import { lookOf } from "../../core/model/look.ts";
import { copiesShown } from "../../core/model/mods-schema.ts";
import { czechNumber } from "../../core/model/numbers.ts";
import { Refusal, sentenceOf } from "../../core/model/refusal.ts";
import type { Body } from "../../core/model/types.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, onSubmit, showFill } from "../../core/platform/elements.ts";
import { inLanguage } from "../../core/platform/i18n.ts";
import { wantedIn } from "../../core/platform/number-field.ts";
import { createWorkerClient } from "../../core/platform/worker-requests.ts";
import type { ModellingTools, SurfaceSource } from "../../editor/tools-interface.ts";
import { type CutPreview, createCutPreview } from "./cut-preview.ts";
import type { PlaneCutRequest } from "./split-body.ts";

const worker = createWorkerClient<PlaneCutRequest, Body[]>(
  () => new Worker(new URL("./plane-cut-worker.ts", import.meta.url), { type: "module", name: "cut" }),
  "Výpočet řezu se nezdařil.",
  { rest: 0 },
);

/**
 * Wires the form once and returns the function that opens the dialog for the current part. While
 * it is shown, `open` holds the part, its triangles and the preview; `update` draws the plane from
 * the form, and `split` sends the same values to the worker and commits what comes back.
 */
export const setupPlaneCut: ModellingTools["setupPlaneCut"] = ({ current, sourceMesh, commit, toast }) => {
  const box = dialog("cut-dialog");
  const form = byId("cut-form", HTMLFormElement);
  const submit = button("cut-submit");
  /** What is being cut, while the dialog is open. */
  let open: { body: Body; positions: Float32Array<ArrayBuffer>; preview: CutPreview } | undefined;
  // Besides a second submit this holds back `update`, which would enable the button again and
  // write over the status while the worker calculates.
  let isCutting = false;

  const field = (name: string) => form.elements.namedItem(name) as HTMLInputElement | HTMLSelectElement;
  const number = (name: string) => Number(field(name).value);
  const [offset, slide] = [field("offset"), field("slide")] as [HTMLInputElement, HTMLInputElement];

  function say(text: string): void {
    byId("cut-status").textContent = text;
  }

  /** Part A lies where the normal points: straight up, as long as the plane isn't tilted. */
  const cut = (): Pick<PlaneCutRequest, "normal" | "offset" | "keep"> => ({
    normal: turned([0, 1, 0], [0, number("turn"), number("tilt")]),
    offset: number("offset"),
    keep: field("keep").value as PlaneCutRequest["keep"],
  });

  function update(): void {
    if (!open || isCutting) return;
    showFill(slide);
    const wrong = form.querySelector<HTMLInputElement>("input:invalid");
    submit.disabled = wrong !== null;
    if (wrong) {
      say(wantedIn(wrong));
      return;
    }
    say(open.body.type === "cad" ? "Řez převede výsledek na uzavřenou síť." : "");
    open.preview.show(cut());
  }

  async function split(): Promise<void> {
    if (!open || isCutting || !form.reportValidity()) return;
    // Taken before the first await, as closing the dialog clears `open`.
    const { body, positions } = open;
    // A folded section means no pins, whatever count its field still holds.
    const isPinned = byId("cut-pins", HTMLDetailsElement).open && number("pins") > 0;
    isCutting = submit.disabled = true;
    say("Počítám řez…");
    try {
      const layFlat = (field("flat") as HTMLInputElement).checked;
      // Read once, so that the request and `isWhole` speak of the same plane even if the form is
      // changed meanwhile.
      const plane = cut();
      const request = {
        ...plane,
        positions,
        copies: copiesShown(body),
        // A live mirror image is cut with its original, and gets pins of its own.
        base: { ...lookOf(body), pos: body.pos },
        layFlat,
        pins: isPinned
          ? {
              count: number("pins"),
              diameter: number("pinDiameter"),
              length: number("pinLength"),
              clearance: number("pinClearance"),
              called: inLanguage("kolík"),
            }
          : null,
      };
      const parts = await worker.ask(request);
      // Painted faces are found again where the part stood.
      const standing = layFlat && isPainted(body) ? await worker.ask({ ...request, layFlat: false }) : parts;
      say("");
      // A commit that gives false leaves the dialog open with its values, so another cut can be
      // tried.
      if (!(await commit(body, parts, { isWhole: plane.keep === "both" && !layFlat, standing }))) return;
      box.close();
      const pin = parts.at(-1);
      // Pins come last, are equally long and stand upright, so the height of the last part is the
      // length of them all. With 12 mm wanted and room for 9.5, `withPins` goes down by halves of
      // a millimetre, and 9.5 < 11.99 brings the message; the hundredth absorbs rounding.
      if (isPinned && pin && pin.size[1] < number("pinLength") - 0.01) {
        toast(`Kolíky jsou zkrácené na ${czechNumber(pin.size[1], 1)} mm, aby zůstaly uvnitř dílu.`);
      }
    } catch (error) {
      say(sentenceOf(error));
    } finally {
      isCutting = submit.disabled = false;
    }
  }

  // Setting a value from a script fires no input event, so the two handlers don't set each other
  // off.
  offset.oninput = () => {
    slide.value = offset.value;
  };
  slide.oninput = () => {
    offset.value = slide.value;
  };
  // An input event reaches the form after the field's own handler, so number and slider agree by
  // the time `update` reads them.
  form.oninput = update;
  onSubmit("cut-form", split);
  // Runs however the dialog is closed, also in the middle of a calculation or before `open` was
  // set, hence the optional call.
  box.onclose = () => {
    worker.stop("");
    open?.preview.dispose();
    open = undefined;
  };

  return () => {
    if (box.open) return;
    const body = current();
    const source = body && sourceMesh(body);
    if (!body || !source) throw new Refusal("Nejdřív vyber načtený díl.");
    form.reset();
    box.dataset.for = body.id;
    openDialog(box);
    try {
      const positions = positionsOf(source);
      const preview = createCutPreview(byId("cut-preview"), positions);
      open = { body, positions, preview };
      // Rounded up to whole millimetres: a radius of 21.3 lets both controls go from -22 to 22.
      const reach = Math.ceil(preview.radius);
      for (const control of [offset, slide]) {
        control.min = String(-reach);
        control.max = String(reach);
      }
      // Comes after the bounds, since a slider forces its value into those it has at the moment.
      slide.value = "0";
      update();
    } catch (error) {
      box.close();
      throw error;
    }
  };
};

/** The displayed triangles as the part stands in the world, measured from its position. */
function positionsOf({ body, source, scale }: SurfaceSource): Float32Array<ArrayBuffer> {
  const corners = new BufferAttribute(new Float32Array(cornersOf(source, scale)), 3);
  // Turns the corners in place about the part's own origin and leaves its position out, so a plane
  // with offset 0 runs through that position. With 90° about z a corner at (10, 0, 0) comes to (0,
  // 10, 0).
  corners.applyMatrix4(new Matrix4().makeRotationFromEuler(new Euler(...mapped(body.rot, MathUtils.degToRad))));
  return corners.array as Float32Array<ArrayBuffer>;
}
