/** For whom the quote is. Whoever was a customer before is known by the name. */
import { fieldsOf, option } from "../../core/platform/controls.ts";
import { byId } from "../../core/platform/elements.ts";
import { loadCustomers, type SavedCustomer } from "../../core/store/customers.ts";
import { isNamed } from "../../core/store/named-list.ts";

const CONTACTS = ["email", "phone", "address", "ico"] as const;

export function setupCustomerFields() {
  const { text, fill, onChange } = fieldsOf("quote-wizard-form");
  /** Whose contacts stand in the fields. */
  let shown: SavedCustomer | undefined;
  onChange("name", () => {
    const known = loadCustomers().find(isNamed(text("name")));
    // What somebody has typed stays; the last customer's doesn't.
    for (const name of CONTACTS) if (!text(name) || text(name) === shown?.[name]) fill({ [name]: known?.[name] });
    shown = known;
  });

  return {
    clear() {
      byId("wizard-customer-names").replaceChildren(...loadCustomers().map(({ name }) => option("", name)));
      fill({ name: "", email: "", phone: "", address: "", ico: "" });
      shown = undefined;
    },
    read(): SavedCustomer {
      const [email = "", phone = "", address = "", ico = ""] = CONTACTS.map(text);
      return { name: text("name"), email, phone, address, ico };
    },
  };
}
