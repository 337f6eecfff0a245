import { expect, test, vi } from "vitest";
import { learnCustomer, loadCustomers, saveCustomer } from "./customers.ts";

test("a paper adds to what is known of a customer, and takes nothing away", () => {
  const stored = new Map<string, string>();
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  });
  vi.stubGlobal("window", new EventTarget());
  const anna = { name: "Anna", email: "anna@example.cz", phone: "777 123 456", address: "Stará 1", ico: "" };
  saveCustomer(anna);
  const nothing = { name: "Anna", email: "", phone: "", address: "", ico: "" };
  learnCustomer({ ...nothing, address: "Nová 2" });
  expect(loadCustomers()).toEqual([{ ...anna, address: "Nová 2" }]);
  // Somebody has put her name over another customer's.
  learnCustomer({ ...nothing, phone: "602 000 000" }, { ...nothing, name: "Petr", phone: "602 000 000" });
  learnCustomer({ ...nothing, name: "Petr", phone: "602 000 000" });
  expect(loadCustomers()).toEqual([{ ...anna, address: "Nová 2" }]);
});
