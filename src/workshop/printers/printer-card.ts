import { czechNumber } from "../../core/model/numbers.ts";
import { joined } from "../../core/model/phrases.ts";
import type { PrinterRecord } from "../../core/model/workshop-records.ts";
import { confirmDialog } from "../../core/platform/dialogs.ts";
import { make, own } from "../../core/platform/elements.ts";
import { run } from "../../core/platform/work-queue.ts";
import { setNotice } from "../notices.ts";
import { recordElement } from "../record-cards.ts";
import { defaultPrinter, type Workshop } from "../workshop.ts";
import { type Maintenance, printerMaintenanceInfo } from "./maintenance.ts";

/** One of the user's printers, with what can be done with it. */
export function buildPrinterCard(
  workshop: Workshop,
  printer: PrinterRecord,
  edit: (printer: PrinterRecord) => void,
): HTMLElement {
  const service = printerMaintenanceInfo(printer, workshop.prints);
  const card = recordElement("article", "printer-card", printer);
  // Two devices may each have chosen another one: only the one in force can't be chosen again.
  const isDefault = printer.isDefault && defaultPrinter(workshop.printers)?.id === printer.id;
  card.classList.toggle("selected", isDefault);
  const title = own(make("b", "", isDefault ? `${printer.name} ★` : printer.name));
  const facts = joined(
    `${printer.watts} W`,
    `${czechNumber(printer.wearPerHour || 0)} Kč/h`,
    `${printer.bedX}×${printer.bedY}×${printer.bedZ} mm`,
    `Ø ${printer.nozzle} mm`,
    printer.note,
  );
  card.append(title, make("small", "", facts), make("p", `service ${service.state}`, serviceText(service)));
  if (service.since > 0) {
    const bar = make("div", `bar ${service.state}`);
    bar.style.setProperty("--share", `${service.ratio}%`);
    card.append(bar);
  }

  const actions = make("div", "row-actions");
  const action = (text: string, act: () => unknown, className = "") => {
    const button = make("button", className, text);
    button.onclick = act;
    actions.append(button);
  };
  if (!isDefault) action("Výchozí", () => run(() => makeDefault(workshop, printer)));
  if (service.since > 0) action("✓ Údržba hotova", () => run(() => noteService(workshop, printer)));
  action("Upravit", () => edit(printer));
  action("Smazat", () => askToRemove(workshop, printer), "danger");
  card.append(actions);
  return card;
}

function serviceText({ state, since, total, remaining, interval }: Maintenance): string {
  const [hours, all, rest] = [since, total, remaining].map((value) => czechNumber(value));
  if (state === "due") {
    return `⚠ Čas na údržbu (${hours} / ${interval} h) — vyčistit podložku, promazat osy, zkontrolovat trysku`;
  }
  if (total > 0) return `Natištěno celkem ${all} h · Údržba za ${rest} h (${hours}/${interval} h)`;
  return `Natištěno 0 h · interval údržby ${interval} h`;
}

async function makeDefault(workshop: Workshop, { id, name }: PrinterRecord) {
  await workshop.change(["printers"], async ({ printers }) => {
    // Only the marks that change: the other printers may be newer on another device.
    const changed = (await printers.getAll()).filter((each) => Boolean(each.isDefault) !== (each.id === id));
    await Promise.all(changed.map((each) => printers.put({ ...each, isDefault: each.id === id })));
  });
  workshop.selectPrinter(id);
  setNotice(`Výchozí tiskárna: ${name}.`, "printers");
}

async function noteService(workshop: Workshop, { id, name }: PrinterRecord) {
  const at = new Date().toISOString();
  await workshop.update("printers", id, (stored) => {
    const { total } = printerMaintenanceInfo(stored, workshop.prints);
    return { ...stored, lastServiceHours: total, lastServiceAt: at };
  });
  setNotice(`Údržba tiskárny ${name} zaznamenána.`, "printers");
}

function askToRemove(workshop: Workshop, { id, name }: PrinterRecord) {
  const remove = async () => {
    await workshop.change(["printers"], ({ printers }) => printers.delete(id));
    setNotice("Tiskárna odstraněna.", "printers");
  };
  confirmDialog(`Smazat tiskárnu „${name}“?`, "Tiskárna bude odebrána ze seznamu.", remove, "Smazat tiskárnu");
}
