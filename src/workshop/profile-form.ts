import type { WorkshopProfile } from "../core/model/workshop-profile.ts";
import { recordForm } from "../core/platform/controls.ts";
import { setNotice } from "./notices.ts";
import { activeCurrency } from "./profile.ts";
import type { Workshop } from "./workshop.ts";

/** The card "Moje karta" in the settings. Returns what brings it up to date. */
export function setupProfileForm(workshop: Workshop): () => void {
  const fields = recordForm("profile-form", record, save);

  function record() {
    const { shopName, contact, shopAddress = "", shopId = "", note } = workshop.profile;
    const { kwh, labor, markup, discount, emptyQty, minQty } = workshop.profile;
    const rates = { kwh: kwh || 0, labor: labor || 0, markup: markup || 0, discount: discount || 0 };
    const limits = { emptyQty: emptyQty || 0, minQty: minQty ?? 1 };
    const supplier = { shopName, contact, shopAddress, shopId };
    return { ...supplier, currency: activeCurrency(workshop.profile), note, ...rates, ...limits };
  }

  function save(before: Partial<WorkshopProfile>) {
    const entered = fields.entered(record());
    const emptyQty = Math.max(0, Math.round(entered.emptyQty));
    const limits = { emptyQty, minQty: Math.max(emptyQty, Math.round(entered.minQty)) };
    const isKept = workshop.saveProfile({ ...entered, ...limits }, before);
    const done = "✓ Moje karta a limity skladu uloženy.";
    setNotice(isKept ? done : "Zařízení odmítlo kartu uložit, platí jen do zavření aplikace.", "profile");
  }

  workshop.onRender(fields.follow, "profile-form");
  return fields.follow;
}
