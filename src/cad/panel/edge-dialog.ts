/** Rounds or bevels the picked edges. The dialog stands beside the model, so that a preview can be looked at from all sides. */
import { localRecipe, placedRecipe } from "../../core/model/cad-schema.ts";
import { czechNumber } from "../../core/model/numbers.ts";
import { Refusal, sentenceOf } from "../../core/model/refusal.ts";
import type { Body, CadResult, RecipeNode } from "../../core/model/types.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, input } from "../../core/platform/elements.ts";
import { setInSight } from "../../core/platform/in-sight.ts";
import { raise } from "../../core/platform/page-events.ts";
import { edgeLimit, edgeReference } from "./exact-steps.ts";
import type { PanelContext } from "./panel-context.ts";

type EdgeKind = "fillet" | "chamfer";

const TEXTS = {
  fillet: { title: "Zaoblit hrany", size: "Poloměr (mm)", limited: "poloměr", done: "Hrany zaobleny." },
  chamfer: {
    title: "Srazit hrany",
    size: "Velikost sražení (mm)",
    limited: "velikost sražení",
    done: "Hrany sraženy.",
  },
};
const START = "Zadej velikost. Použít změnu spočítá a uloží, náhled si můžeš zobrazit předem.";
const NO_CHAMFER = "Sražení se pro tuto hranu nepodařilo. Zkus menší velikost nebo jinou hranu.";
const MIN = 0.05;
const MAX = 200;

interface EdgeRequest {
  readonly body: Body;
  readonly root: RecipeNode;
}

interface Preview {
  /** The whole recipe as text: it stands for the part, its edges and the size. */
  readonly key: string;
  readonly result: CadResult;
}

interface EdgeDialog {
  open(kind: EdgeKind): void;
  isOpen(): boolean;
  whenClosed(signal?: AbortSignal): Promise<void>;
  close(): void;
}

export function setupEdgeDialog({ host, ...panel }: PanelContext): EdgeDialog {
  const box = dialog("cad-edge-dialog");
  const size = input("cad-radius");
  let kind: EdgeKind = "fillet";
  /** Kept apart from the dialog's own state, whose event comes a moment after the closing. */
  let isOpen = false;
  // Good for one recipe alone: run compares its key before using the result again.
  let preview: Preview | undefined;

  const showStatus = (text: string, isFailure = false) => {
    byId("cad-preview-status").textContent = text;
    byId("cad-preview-status").classList.toggle("invalid", isFailure);
  };

  // Also puts the opening hint back, so a caller that wants another status has to write it
  // afterwards, as solve does.
  function dropPreview(how?: { restore: boolean }) {
    preview = undefined;
    host.onPreview(undefined, how);
    showStatus(START);
  }

  function open(next: EdgeKind) {
    const part = panel.picked();
    // Without picked edges, or while the kernel works, the request is passed over without a word.
    if (!part?.edges.length || panel.isBusy()) return;
    kind = next;
    dropPreview();
    const texts = TEXTS[kind];
    byId("cad-edge-title").textContent = texts.title;
    byId("cad-radius-label").textContent = texts.size;
    // For a 10 × 20 × 30 box with one edge along the first axis the limit is 20, and the text
    // promises less than 20 mm. Without a limit, or with one above MAX, the general range is
    // shown.
    const limit = edgeLimit(localRecipe(part.body), part.edges);
    const range =
      limit && limit <= MAX ? `od 0,05 do méně než ${czechNumber(limit, 6)} mm` : "0,05–200 mm · podle tvaru hran";
    byId("cad-selected-edges").textContent = `Vybráno hran: ${part.edges.length} · Rozsah: ${range}`;
    panel.showError("");
    isOpen = true;
    setInSight("edgeTask", true);
    openDialog(box, { isBeside: true });
    raise("trelmo:mobile-panel", { open: false });
    host.render();
  }

  function close() {
    if (!isOpen) return;
    // Set before box.close(), so that the close event coming later finds the work done and does
    // not repeat it.
    isOpen = false;
    box.close();
    setInSight("edgeTask", false);
    dropPreview({ restore: true });
  }

  // Reads the picks and the field afresh on each run and throws a Refusal for whatever does not
  // fit. Nothing has been sent to the kernel by then.
  function request(): EdgeRequest {
    const part = panel.picked();
    if (!part?.edges.length) throw new Refusal("Nejdřív vyber hrany.");
    const radius = size.valueAsNumber;
    // Written as a negated range on purpose: an empty field gives NaN, which fails both
    // comparisons and is refused as well.
    if (!(radius >= MIN && radius <= MAX)) throw new Refusal("Zadej velikost od 0,05 do 200 mm.");
    const source = localRecipe(part.body);
    const limit = edgeLimit(source, part.edges);
    // The limit itself is refused too: with 20, a size of 19.99 passes and 20 does not.
    if (limit && radius >= limit) {
      throw new Refusal(`Na téhle hraně musí být ${TEXTS[kind].limited} menší než ${czechNumber(limit, 6)} mm.`);
    }
    const step: RecipeNode = { kind, source, radius, edges: part.edges.map(edgeReference) };
    return { body: part.body, root: placedRecipe(part.body, step) };
  }

  // Preview and final step share this path. The final one takes over the previewed result when the
  // recipe is the same to the letter, and computes otherwise.
  async function run(isFinal: boolean) {
    if (panel.isBusy()) return;
    byId("toast").hidden = true;
    let wanted: EdgeRequest;
    try {
      wanted = request();
    } catch (refusal) {
      showStatus(sentenceOf(refusal), true);
      return;
    }
    // Just the final step asks, as a preview leaves the part as it is.
    if (isFinal && !(await panel.agrees(wanted.body))) return;
    const key = JSON.stringify(wanted.root);
    const result = preview?.key === key ? preview.result : await solve(wanted, isFinal);
    // Nothing to show or apply. If there was a failure, solve has already reported it.
    if (!result) return;
    if (isFinal) {
      await panel.attempt(async () => finish(wanted.body, result));
      return;
    }
    preview = { key, result };
    host.onPreview(result);
    showStatus("Náhled připravený. Táhni po modelu pro otočení. Zobrazit náhled tě vrátí k hraně.");
  }

  // Turns a failure into a message and undefined, so run needs no handling of its own. The old
  // preview goes first, because it would otherwise stand for a size that is no longer asked for.
  async function solve({ body, root }: EdgeRequest, isFinal: boolean): Promise<CadResult | undefined> {
    dropPreview();
    panel.showError("");
    showStatus(isFinal ? "Počítám úpravu hran…" : "Počítám náhled…");
    const typed = size.value;
    try {
      return await panel.solve(body, root, { box });
    } catch (error) {
      const message = sentenceOf(error);
      panel.showError(message);
      // Typing another size stops the work, and its status is already about the new one.
      const isRefusedChamfer = kind === "chamfer" && error instanceof Refusal && error.reason === "impossible-shape";
      if (size.value === typed) showStatus(isRefusedChamfer ? NO_CHAMFER : message, true);
      return undefined;
    }
  }

  function finish(body: Body, result: CadResult) {
    // Closing restores the view from before the preview, so it has to happen before the new solid
    // is committed and not after it.
    close();
    panel.apply(body, result);
    host.toast(TEXTS[kind].done);
  }

  // A preview of the earlier size would mislead, and a computation still running for it is of no
  // use, so both end with the first keystroke.
  size.oninput = () => {
    dropPreview();
    panel.stop();
  };
  button("cad-edge-preview").onclick = () => void run(false);
  byId("cad-edge-form", HTMLFormElement).onsubmit = (event) => {
    event.preventDefault();
    void run(true);
  };
  // Only a dialog that covers the page closes by this key of itself. One press closes one thing: what lies under it stays.
  document.addEventListener(
    "keydown",
    (event) => {
      if (event.key !== "Escape" || !isOpen || event.defaultPrevented || document.querySelector(":modal")) return;
      event.stopImmediatePropagation();
      // Closes just the element and leaves isOpen true, so the listener below does the rest of the
      // cleaning up.
      box.close();
    },
    { capture: true },
  );
  box.addEventListener("close", () => {
    // With isOpen false, close() has done everything already. With the box open, the dialog was
    // opened again before this late event came, and closing it now would end the new task.
    if (!isOpen || box.open) return;
    close();
    host.render();
  });
  return {
    open,
    isOpen: () => isOpen,
    // Resolves on the close event or on an abort without telling which; the caller has to look at
    // its signal.
    async whenClosed(signal) {
      if (!isOpen) return;
      await new Promise((resolve) => {
        box.addEventListener("close", resolve, { once: true });
        signal?.addEventListener("abort", resolve, { once: true });
      });
    },
    close,
  };
}
