import { expect, test } from "vitest";
import { buildQrPayload, type QrFields } from "./qr-payload.ts";

test.each<[kind: string, fields: QrFields, payload: string]>([
  ["text", { text: "  https://example.com " }, "https://example.com"],
  ["constructor", { text: "ahoj" }, "ahoj"],
  [
    "wifi",
    { ssid: " a;b:c ", password: ' \\"x" ', auth: "WPA", hidden: "on" },
    'WIFI:T:WPA;S:a\\;b\\:c;P: \\\\\\"x\\" ;H:true;;',
  ],
  ["wifi", { ssid: "Dílna", password: "tajné", auth: "nopass" }, "WIFI:T:nopass;S:Dílna;P:;H:false;;"],
  ["wifi", { ssid: "Dílna", auth: "WPA9" }, "WIFI:T:WPA;S:Dílna;P:;H:false;;"],
  ["wifi", { ssid: "  ", password: "x" }, ""],
  [
    "payment",
    { iban: "CZ6508000000192000145399", amount: "", currency: "USD" },
    "SPD*1.0*ACC:CZ6508000000192000145399*AM:0.00*CC:CZK",
  ],
  ["payment", { iban: "CZ65" }, ""],
  ["vcard", { phone: " 601 " }, "BEGIN:VCARD\nVERSION:3.0\nFN:\nTEL;TYPE=CELL:601\nEND:VCARD"],
  [
    "vcard",
    { org: "Dílna", email: "a@b.cz" },
    "BEGIN:VCARD\nVERSION:3.0\nFN:Dílna\nORG:Dílna\nEMAIL:a@b.cz\nEND:VCARD",
  ],
  ["vcard", { url: "https://example.com", note: "x" }, ""],
  ["phone", { number: "+42 12-34" }, "tel:+421234"],
  ["phone", { number: "+42 12-34", sms: " Ahoj " }, "SMSTO:+421234:Ahoj"],
  ["phone", { number: "volej", sms: "x" }, ""],
  ["email", { to: "a@b.cz", body: "Dobrý den" }, "mailto:a@b.cz?body=Dobr%C3%BD%20den"],
  ["email", { to: "a@b.cz", subject: "Tisk\ud83d", body: "x" }, "mailto:a@b.cz?subject=Tisk&body=x"],
  ["email", { subject: "x" }, ""],
])("%s %j", (kind, fields, payload) => {
  expect(buildQrPayload(kind, fields)).toBe(payload);
});
