/** What the fields of the studio say, as the text that a phone's camera acts on. */
import { buildSpdPaymentString } from "../../core/model/payment-string.ts";

/** The values of one kind's fields, by their names. Ticked boxes are true. */
export type QrFields = Readonly<Record<string, string | boolean | undefined>>;

/** Every field as text; absent ones are empty. */
type Read = (name: string) => string;

const PAYLOADS: Readonly<Record<string, (read: Read, fields: QrFields) => string>> = {
  text: (read) => read("text").trim(),
  wifi: wifiLogin,
  payment: (read) =>
    buildSpdPaymentString({
      iban: read("iban"),
      amount: Number(read("amount")),
      currency: read("currency") === "EUR" ? "EUR" : "CZK",
      vs: read("vs"),
      message: read("message"),
    }),
  vcard: contactCard,
  phone(read) {
    const number = read("number").replace(/[^0-9+]/g, "");
    const sms = read("sms").trim();
    if (!number) return "";
    return sms ? `SMSTO:${number}:${sms}` : `tel:${number}`;
  },
  email(read) {
    const to = read("to").trim();
    const parameters = ["subject", "body"].flatMap((name) => {
      const text = read(name).trim();
      // Half a character, as a careless cut leaves it, has no code.
      return text ? `${name}=${encodeURIComponent(text.replace(/\p{Cs}/gu, ""))}` : [];
    });
    if (!to) return "";
    return `mailto:${to}${parameters.length ? "?" : ""}${parameters.join("&")}`;
  },
};

/** Empty while there is nothing to encode. An unknown kind is taken for text. */
export function buildQrPayload(mode: string, data: QrFields): string {
  const payload = (Object.hasOwn(PAYLOADS, mode) && PAYLOADS[mode]) || PAYLOADS.text!;
  return payload((name) => String(data[name] ?? ""), data);
}

const escapeWifiField = (value: unknown): string => String(value ?? "").replace(/[\\;,:"]/g, "\\$&");

function wifiLogin(read: Read, { hidden }: QrFields): string {
  const ssid = read("ssid").trim();
  if (!ssid) return "";
  const auth = ["WEP", "nopass"].find((known) => known === read("auth")) ?? "WPA";
  const password = auth === "nopass" ? "" : read("password");
  return `WIFI:T:${auth};S:${escapeWifiField(ssid)};P:${escapeWifiField(password)};H:${Boolean(hidden)};;`;
}

function contactCard(read: Read): string {
  const [name, org, phone, email, url, note] = ["name", "org", "phone", "email", "url", "note"].map((field) =>
    read(field).trim(),
  );
  if (!name && !org && !phone && !email) return "";
  const lines = [
    ["ORG", org],
    ["TEL;TYPE=CELL", phone],
    ["EMAIL", email],
    ["URL", url],
    ["NOTE", note],
  ].flatMap(([key, value]) => (value ? `${key}:${value}` : []));
  return ["BEGIN:VCARD", "VERSION:3.0", `FN:${name || org}`, ...lines, "END:VCARD"].join("\n");
}
