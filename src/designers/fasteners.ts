/** Bolts and nuts for the open project. */
import { sentenceOf } from "../core/model/refusal.ts";
import type { Bodies } from "../core/model/types.ts";
import { define } from "../core/platform/commands.ts";
import { openDialog } from "../core/platform/dialogs.ts";
import { byId, dialog } from "../core/platform/elements.ts";
import { on } from "../core/platform/page-events.ts";
import { showTemplateFields } from "./design-form.ts";
import { type FieldValues, isChoice } from "./design-template.ts";
import { followSize, threadDesign, usualGap } from "./thread-design.ts";

declare module "../core/platform/page-events.ts" {
  interface PageEvents {
    "trelmo:fasteners": undefined;
  }
}

interface FastenersHost {
  /** Adds the bodies to the open project. A refusal is an error with the message to show. */
  insert(bodies: Bodies): void;
  toast(text: string): void;
}

export function setupFasteners({ insert, toast }: FastenersHost): void {
  const box = dialog("fastener-dialog");
  const form = byId("fastener-form", HTMLFormElement);
  const fields = byId("fastener-fields", HTMLFieldSetElement);
  showTemplateFields(fields, [
    ["diameter", "Velikost závitu", "4", choicesOf("diameter")],
    ["length", "Délka šroubu pod hlavou (mm)", 12, 3, 100],
    ["gap", "Vůle pro tisk (mm)", usualGap("4"), 0.05, 1],
    ["parts", "Vytvořit", "pair", choicesOf("parts")],
  ]);

  followSize(fields);
  fields.onchange = () => followSize(fields);

  form.onsubmit = (event) => {
    event.preventDefault();
    const values = Object.fromEntries(new FormData(form)) as FieldValues;
    try {
      const made = threadDesign.build({ ...values, length: Number(values.length), gap: Number(values.gap) });
      insert(made.flatMap((part) => ("body" in part ? part.body : [])));
      box.close();
      toast("Vloženo. Na tisk dej šroub hlavou dolů.");
    } catch (error) {
      toast(sentenceOf(error));
    }
  };
  const open = () => openDialog(box);
  define("fasteners", { run: open });
  on("trelmo:fasteners", open);
}

/** What the template accepts. */
function choicesOf(key: string) {
  const field = threadDesign.fields.find(([name]) => name === key);
  return field && isChoice(field) ? field[3] : [];
}
