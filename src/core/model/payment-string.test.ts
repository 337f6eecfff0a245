import { expect, test } from "vitest";
import { buildSpdPaymentString } from "./payment-string.ts";

const iban = "cz65 0800 0000 1920 0014 5399";

test.each([
  [
    { iban, amount: 1250.5, vs: "FV 2030/0012", message: "Žlutý kryt*2 ks" },
    "*AM:1250.50*CC:CZK*X-VS:20300012*MSG:Zluty kryt2 ks",
  ],
  [{ iban, amount: Number.NaN, currency: "EUR", vs: "bez", message: "***" }, "*AM:0.00*CC:EUR"],
  [
    { iban, amount: -3, vs: "123456789012", message: "ř".repeat(70) },
    `*AM:0.00*CC:CZK*X-VS:1234567890*MSG:${"r".repeat(60)}`,
  ],
])("a payment is written as banks read it", (payment, fields) => {
  expect(buildSpdPaymentString(payment)).toBe(`SPD*1.0*ACC:CZ6508000000192000145399${fields}`);
});

test.each([
  ["19-2000145399/0800", "CZ6508000000192000145399"],
  ["2000145399 / 0800", "CZ7908000000002000145399"],
  ["de89 3704 0044 0532 0130 00", "DE89370400440532013000"],
])("the account %s is written as banks read it", (iban, account) => {
  expect(buildSpdPaymentString({ iban })).toBe(`SPD*1.0*ACC:${account}*AM:0.00*CC:CZK`);
});

test.each([
  "CZ65 0800 000",
  "19-2000145399/080",
  "19-2000145398/0800",
  "18-2000145399/0800",
  "CZ66 0800 0000 1920 0014 5399",
  "CZ65 0800 0000 1920 0014 5399*AM:1",
  "DE89 3704 0044 0532 0130 01",
])("the account %s makes no payment", (iban) => {
  expect(buildSpdPaymentString({ iban, amount: 5 })).toBe("");
});
