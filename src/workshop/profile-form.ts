import { fieldsOf } from "../core/platform/controls.ts";
import { setNotice } from "./notices.ts";
import { activeCurrency } from "./profile.ts";
import type { Workshop } from "./workshop.ts";

/** The card "Moje karta" in the settings. Returns the function that fills it from the profile. */
export function setupProfileForm(workshop: Workshop): () => void {
  const fields = fieldsOf("profile-form");

  function hydrateProfileForm() {
    const { shopName, contact, kwh, labor, markup, discount, emptyQty, minQty, note } = workshop.profile;
    const currency = activeCurrency(workshop.profile);
    fields.fill({ shopName, contact, currency, note, minQty: minQty ?? 1 });
    fields.fill({ kwh: kwh || 0, labor: labor || 0, markup: markup || 0, discount: discount || 0 });
    fields.fill({ emptyQty: emptyQty || 0 });
  }

  fields.onSubmit(() => {
    const { text, number } = fields;
    const emptyQty = Math.max(0, Math.round(number("emptyQty")));
    const isKept = workshop.saveProfile({
      shopName: text("shopName"),
      contact: text("contact"),
      currency: text("currency") === "EUR" ? "EUR" : "CZK",
      kwh: number("kwh"),
      labor: number("labor"),
      markup: number("markup"),
      discount: number("discount"),
      emptyQty,
      minQty: Math.max(emptyQty, Math.round(number("minQty"))),
      note: text("note"),
    });
    hydrateProfileForm();
    const done = "✓ Moje karta a limity skladu uloženy.";
    setNotice(isKept ? done : "Zařízení odmítlo kartu uložit, platí jen do zavření aplikace.", "profile");
  });
  return hydrateProfileForm;
}
