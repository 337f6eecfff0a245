/** The card of an order: whose model it was, what goes into the package for the customer, and whether it is paid. */
import { isPrinted } from "../../../core/model/for-others.ts";
import { currency } from "../../../core/model/money.ts";
import { czechNumber } from "../../../core/model/numbers.ts";
import { cameOf, piecesOf, shownStatus, totalOf } from "../../../core/model/orders.ts";
import { counted, joined, projectText } from "../../../core/model/phrases.ts";
import { sentenceOf } from "../../../core/model/refusal.ts";
import { fold } from "../../../core/model/text-search.ts";
import type { ProjectRecord } from "../../../core/model/types.ts";
import { labelOf, quoteStatusLabels } from "../../../core/model/workshop-labels.ts";
import type { QuoteRecord } from "../../../core/model/workshop-records.ts";
import { openDialog } from "../../../core/platform/dialogs.ts";
import { button, byId, dialog, input, make, onPress, select } from "../../../core/platform/elements.ts";
import { download, filename, share } from "../../../core/platform/files.ts";
import { toast } from "../../../core/platform/toast.ts";
import type { PictureRenderer } from "../../../core/screens/card-pictures.ts";
import type { PrintStock } from "../../../workshop/workshop-interface.ts";
import { renderBrandedQuoteHtml } from "../pages/quote-page.ts";
import { orderQuestions, saidDeposit, settled, showNote } from "../paper-questions.ts";
import { type PrintWindow, printWindow } from "../print-document.ts";
import type { QuoteLook } from "../quote-look.ts";
import { shownQuote } from "../shown-quote.ts";
import { buildCustomerOrderZip, type ModelWriters } from "./order-package.ts";
import { type PackageContent, packageNames } from "./package-names.ts";
import { zipFiles } from "./zip-files.ts";

export interface OrderCardHost {
  stock: PrintStock;
  look: QuoteLook;
  getProject(id: string): Promise<ProjectRecord | undefined>;
  /** Draws the model for the package. There is none where the device cannot show 3D. */
  pictures: PictureRenderer | undefined;
  writers: ModelWriters;
  /** Asks how the order ended, and ends it. */
  finishOrder(order: QuoteRecord): void;
}

const ZIP = "application/zip";
const PARTS = ["card", "care", "stl", "color3mf", "preview"] as const;

/** Returns the function that opens the card of one order. */
export function setupOrderCard({
  stock,
  look,
  getProject,
  pictures,
  writers,
  finishOrder,
}: OrderCardHost): (quote: QuoteRecord) => void {
  const { workshop, loadFinishedProjects } = stock;
  const box = dialog("order-card-dialog");
  const projectPicker = select("order-card-project");
  const customerModel = input("order-card-customer-model");
  const boxes: PackageContent<HTMLInputElement> = {
    card: input("oc-inc-quote"),
    care: input("oc-inc-care"),
    stl: input("oc-inc-stl"),
    color3mf: input("oc-inc-3mf"),
    preview: input("oc-inc-preview"),
  };
  let order: QuoteRecord;
  /** The chosen project as far as it is read, and as it goes into the package. */
  let known: ProjectRecord | undefined;
  let project: Promise<ProjectRecord | undefined> = Promise.resolve(undefined);

  async function open(quote: QuoteRecord) {
    order = quote;
    const projects = await loadFinishedProjects();
    const { job, meta } = order;
    const none = new Option("— Bez přiřazeného 3D projektu —", "");
    projectPicker.replaceChildren(none, ...projects.map((each) => new Option(projectText(each), each.id)));
    const sameName = projects.find(({ name }) => job?.job && fold(name) === fold(job.job));
    const chosen = meta?.projectId || sameName?.id;
    projectPicker.value = projects.some(({ id }) => id === chosen) ? (chosen ?? "") : "";
    customerModel.checked = meta?.isCustomerModel ?? false;
    const { design } = look;
    boxes.card.checked = design.zipIncludeQuote;
    boxes.care.checked = design.zipIncludeCare;
    boxes.stl.checked = design.zipIncludeStl;
    boxes.color3mf.checked = design.zipInclude3mf;
    boxes.preview.checked = design.zipIncludePreview;
    say("");
    showOrder();
    await chooseProject();
    openDialog(box);
  }

  function showOrder() {
    const { job, cost, spool, meta, finished } = order;
    const state = labelOf(quoteStatusLabels, shownStatus(order)) ?? quoteStatusLabels.draft;
    const title = byId("order-card-title");
    title.textContent = job?.job || "Zakázka";
    title.translate = !job?.job;
    const money = (sum: number) => currency(sum, workshop.currencyOf(order));
    const [costs, came] = [totalOf(order), cameOf(order)];
    const rest = came > 0 && costs > came && `Zbývá uhradit ${money(costs - came)}`;
    const excess = came > costs && `Přeplatek ${money(came - costs)}`;
    byId("order-card-price").textContent = joined(money(costs), state, rest, excess);
    byId("order-card-facts").textContent = joined(
      job?.client && `Zákazník: ${job.client}`,
      `${piecesOf(order)} ks`,
      spool?.label,
      meta?.printerName,
      cost?.used > 0 && `${czechNumber(cost.used)} g`,
    );
    button("order-card-mark-done").hidden = finished === true;
    const said = saidDeposit(workshop, order);
    showNote("order-card-deposit", said?.text);
    button("order-card-deposit-change").textContent = said?.otherwise ?? "";
  }

  /** Done once the project is read; its picture may take longer. */
  async function chooseProject() {
    const id = projectPicker.value;
    const stored = id ? getProject(id) : Promise.resolve(undefined);
    const pictured = stored.then(withPicture);
    project = pictured;
    const show = async (reading: typeof stored) => {
      // Whoever packs it hears of an unreadable project.
      const read = await reading.catch(() => undefined);
      if (project !== pictured) return;
      known = read;
      showPackage();
    };
    await show(stored);
    void show(pictured);
  }

  /** The stored picture is for the workshop: it shows what is hidden, too. One of an earlier state has no version. */
  async function withPicture(stored: ProjectRecord | undefined) {
    if (!stored) return undefined;
    const { bodies } = stored.document;
    const drawn = await Promise.resolve(pictures?.render(bodies.filter(isPrinted))).catch(() => null);
    const isShown = stored.thumbnailVersion > 0 && bodies.every(isPrinted);
    return { ...stored, thumbnail: drawn || (isShown ? stored.thumbnail : null) };
  }

  /** Shows what would be packed now. */
  function showPackage() {
    const thumb = byId("order-card-thumb", HTMLImageElement);
    thumb.hidden = !known?.thumbnail;
    if (known?.thumbnail) thumb.src = known.thumbnail;
    const hasModel = customerModel.checked && (known?.document.bodies.some(isPrinted) ?? false);
    boxes.stl.disabled = boxes.color3mf.disabled = !hasModel;
    boxes.preview.disabled = !known?.thumbnail;

    const names = packageNames(shown(), look.design, known);
    const planned = PARTS.filter((part) => boxes[part].checked && !boxes[part].disabled).map((part) => {
      const file = make("li", "", names[part]);
      file.translate = false;
      return file;
    });
    byId("order-card-files").replaceChildren(
      ...(planned.length ? planned : [make("li", "", "Vyber alespoň jednu položku.")]),
    );
  }

  const shown = (quote = order) => shownQuote(quote, workshop);
  const say = (text: string) => {
    byId("order-card-status").textContent = text;
  };

  /** The order remembers its project, and whose model it is. Meanwhile another card may have been opened. */
  async function keepSelection(): Promise<QuoteRecord> {
    const projectId = projectPicker.value || null;
    const isCustomerModel = customerModel.checked;
    const kept = await workshop.update("quotes", order.id, (stored) => ({
      ...stored,
      status: stored.status ?? "draft",
      meta: { ...stored.meta, projectId, isCustomerModel },
    }));
    if (order.id === kept.id) {
      order = kept;
      showOrder();
    }
    return kept;
  }

  /** Everything that goes to the customer says what is left to pay. */
  function mayHandOver(printing?: PrintWindow): Promise<boolean> {
    const opened = order;
    return settled({ questions: () => orderQuestions(workshop, opened, { isFinal: true }), printing });
  }

  /** Undefined when it isn't to be made after all. */
  async function makeZip() {
    if (boxes.card.checked && !(await mayHandOver())) return undefined;
    const selection = {
      isCustomerModel: customerModel.checked,
      wanted: Object.fromEntries(
        PARTS.map((part) => [part, boxes[part].checked]),
      ) as unknown as PackageContent<boolean>,
    };
    const chosen = project;
    const quote = shown(await keepSelection());
    const { design } = look;
    return buildCustomerOrderZip(quote, {
      ...selection,
      design,
      project: await chosen,
      writers,
      zip: zipFiles,
    });
  }

  /** `act` returns what to say when it is done. */
  function onAction(id: string, refusal: string, act: () => Promise<string>) {
    onPress(id, async () => {
      say("");
      try {
        say(await act());
      } catch (error) {
        say(sentenceOf(error, refusal));
      }
    });
  }

  onAction("order-card-zip", "ZIP balíček se nepodařilo vytvořit.", async () => {
    const made = await makeZip();
    if (!made) return "";
    const { bytes, zipName, fileList } = made;
    if (!download(bytes, zipName, ZIP)) return "";
    const done = `✓ ZIP balíček ${zipName} stažen (${counted(fileList.length, "file")}).`;
    toast(done);
    return done;
  });
  onAction("order-card-share", "Sdílení ZIP balíčku se nepodařilo.", async () => {
    const made = await makeZip();
    const way = made && (await share(made.bytes, made.zipName, ZIP));
    if (!way) return "";
    return way === "saved" ? `✓ Balíček ${made.zipName} stažen.` : `✓ Balíček ${made.zipName} připraven ke sdílení.`;
  });
  onAction("order-card-pdf", "Kartu zakázky se nepodařilo otevřít.", async () => {
    const handover = { isCustomerModel: customerModel.checked };
    const printing = printWindow();
    if (!(await mayHandOver(printing))) return "";
    const kept = await keepSelection().catch((error) => {
      printing.close();
      throw error;
    });
    const quote = shown(kept);
    const page = renderBrandedQuoteHtml(quote, { design: look.design, handover });
    const isOpen = printing.print(page, `Karta-zakazky-${filename(quote.job.job || "zakazka")}`);
    return isOpen ? "✓ Karta zakázky otevřena k tisku / uložení do PDF." : "";
  });
  onAction("order-card-deposit-change", "Zakázku se nepodařilo uložit.", async () => {
    order = (await saidDeposit(workshop, order)?.change()) ?? order;
    showOrder();
    return "";
  });
  onAction("order-card-mark-done", "Zakázku se nepodařilo uložit.", async () => {
    const kept = await keepSelection();
    box.close();
    finishOrder(kept);
    return "";
  });
  projectPicker.addEventListener("change", () => void chooseProject());
  for (const tick of [customerModel, ...Object.values(boxes)]) {
    tick.addEventListener("change", showPackage);
  }
  return (quote) => void open(quote);
}
