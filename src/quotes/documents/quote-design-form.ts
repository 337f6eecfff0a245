/** The cards in the settings where the look of documents, and the content of the package, are chosen. */
import { ibanOf, WRONG_ACCOUNT } from "../../core/model/czech-account.ts";
import { recordForm } from "../../core/platform/controls.ts";
import { button, byId } from "../../core/platform/elements.ts";
import { inLanguage } from "../../core/platform/i18n.ts";
import type { PrintStock } from "../../workshop/workshop-interface.ts";
import type { QuoteToShow } from "../quote-documents.ts";
import { sampleQuote } from "./pages/sample-quote.ts";
import { cleanQuoteDesign, QUOTE_TEMPLATES, type QuoteDesign } from "./quote-design.ts";
import type { QuoteLook } from "./quote-look.ts";

interface QuoteDesignFormHost {
  stock: PrintStock;
  look: QuoteLook;
  /** Shows a quote as it would look. */
  preview(quote: QuoteToShow, design: QuoteDesign): void;
}

export function setupQuoteDesignForm({ stock, look, preview }: QuoteDesignFormHost): void {
  const { workshop, setNotice } = stock;
  const form = byId("quote-design-form", HTMLFormElement);
  const templates = form.elements.namedItem("template") as HTMLSelectElement;
  const account = form.elements.namedItem("iban") as HTMLInputElement;
  templates.append(...Object.entries(QUOTE_TEMPLATES).map(([id, label]) => new Option(label, id)));
  const fields = recordForm("quote-design-form", () => ({ ...look.design }), save);

  /** Customers would pay to a slip of the pen. */
  function checkAccount() {
    const isWrong = account.value.trim() && !ibanOf(account.value);
    account.setCustomValidity(isWrong ? inLanguage(WRONG_ACCOUNT) : "");
  }

  function read(): QuoteDesign {
    const values = Object.entries(look.design).map(([name, value]) => [
      name,
      typeof value === "boolean" ? fields.isChecked(name) : fields.text(name),
    ]);
    return cleanQuoteDesign(Object.fromEntries(values));
  }

  function save(before: Partial<QuoteDesign>) {
    const isKept = look.save(read(), before);
    const done = "✓ Vzhled cenové nabídky a ZIP balíčku uložen.";
    setNotice(isKept ? done : "Zařízení odmítlo vzhled uložit, platí jen do zavření aplikace.", "quotes");
  }

  account.addEventListener("input", checkAccount);
  button("qd-preview-btn").onclick = () => preview(sampleQuote(workshop), read());
  look.onChange(() => {
    fields.follow();
    checkAccount();
  });
  checkAccount();
}
