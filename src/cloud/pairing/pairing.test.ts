import { expect, test } from "vitest";
import { encodeBase64Url } from "../base64url.ts";
import { makePairOffer, openFromPeer, parsePairText, sealForPeer } from "./pairing.ts";

const ID = "abcdefghijklmnopqrst-_";

test("the account reaches the device whose code was read, and nobody else", async () => {
  const offer = await makePairOffer(ID);
  const code = parsePairText(`Naskenováno: ${offer.link} `);
  if (!code) throw new Error("The code cannot be read.");
  const account = { u: "Žaneta", k: "KX-B1FBZ5-7VFT37-MM6S9Q-PW26KF" };
  const answer = await sealForPeer(code, account);
  expect(await openFromPeer(offer.privateKey, ID, answer)).toEqual(account);
  const other = await makePairOffer(ID);
  await expect(openFromPeer(other.privateKey, ID, answer)).rejects.toThrow();
  await expect(openFromPeer(offer.privateKey, ID.toUpperCase(), answer)).rejects.toThrow();
});

test.each([
  ["a web address", "https://example.org/#menu"],
  ["a key that is too short", `ZW1.${ID}.${encodeBase64Url(new Uint8Array(64).fill(4))}`],
  ["a key that is too long", `ZW1.${ID}.${encodeBase64Url(new Uint8Array(66).fill(4))}`],
  ["a packed key", `ZW1.${ID}.${encodeBase64Url(new Uint8Array(65).fill(2))}`],
])("%s is no pairing code", (_, text) => expect(parsePairText(text)).toBeUndefined());
