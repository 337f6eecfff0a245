import type { WorkshopProfile } from "../core/model/workshop-profile.ts";
import { recordForm } from "../core/platform/controls.ts";
import { setNotice } from "./notices.ts";
import { activeCurrency } from "./profile.ts";
import type { Workshop } from "./workshop.ts";

/** The card "Moje karta" in the settings. Returns what brings it up to date. */
export function setupProfileForm(workshop: Workshop): () => void {
  const { text, number, follow } = recordForm("profile-form", record, save);

  function record() {
    const { shopName, contact, shopAddress = "", shopId = "", note } = workshop.profile;
    const { kwh, labor, markup, discount, emptyQty, minQty } = workshop.profile;
    const rates = { kwh: kwh || 0, labor: labor || 0, markup: markup || 0, discount: discount || 0 };
    const limits = { emptyQty: emptyQty || 0, minQty: minQty ?? 1 };
    const supplier = { shopName, contact, shopAddress, shopId };
    return { ...supplier, currency: activeCurrency(workshop.profile), note, ...rates, ...limits };
  }

  function save(before: Partial<WorkshopProfile>) {
    const emptyQty = Math.max(0, Math.round(number("emptyQty")));
    const entered: Partial<WorkshopProfile> = {
      shopName: text("shopName"),
      contact: text("contact"),
      shopAddress: text("shopAddress"),
      shopId: text("shopId"),
      currency: text("currency") === "EUR" ? "EUR" : "CZK",
      kwh: number("kwh"),
      labor: number("labor"),
      markup: number("markup"),
      discount: number("discount"),
      emptyQty,
      minQty: Math.max(emptyQty, Math.round(number("minQty"))),
      note: text("note"),
    };
    const isKept = workshop.saveProfile(entered, before);
    const done = "✓ Moje karta a limity skladu uloženy.";
    setNotice(isKept ? done : "Zařízení odmítlo kartu uložit, platí jen do zavření aplikace.", "profile");
  }

  workshop.onRender(follow, "profile-form");
  return follow;
}
