import { fieldsOf } from "../core/platform/controls.ts";
import { setNotice } from "./notices.ts";
import { activeCurrency } from "./profile.ts";
import type { Workshop } from "./workshop.ts";

/** The card "Moje karta" in the settings. Returns the functions that show the profile in it. */
export function setupProfileForm(workshop: Workshop) {
  const fields = fieldsOf("profile-form");

  function values() {
    const { shopName, contact, shopAddress = "", shopId = "", note } = workshop.profile;
    const { kwh, labor, markup, discount, emptyQty, minQty } = workshop.profile;
    const rates = { kwh: kwh || 0, labor: labor || 0, markup: markup || 0, discount: discount || 0 };
    const limits = { emptyQty: emptyQty || 0, minQty: minQty ?? 1 };
    const supplier = { shopName, contact, shopAddress, shopId };
    return { ...supplier, currency: activeCurrency(workshop.profile), note, ...rates, ...limits };
  }
  const hydrateProfileForm = () => fields.fill(values());

  fields.onSubmit(() => {
    const { text, number } = fields;
    const emptyQty = Math.max(0, Math.round(number("emptyQty")));
    const isKept = workshop.saveProfile({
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
    });
    hydrateProfileForm();
    const done = "✓ Moje karta a limity skladu uloženy.";
    setNotice(isKept ? done : "Zařízení odmítlo kartu uložit, platí jen do zavření aplikace.", "profile");
  });
  return { hydrateProfileForm, followProfile: () => fields.follow(values()) };
}
