import { expect, test } from "vitest";
import { forKeyboard } from "../../core/platform/keys.ts";
import { reword } from "./mouse-words.ts";

test.each([
  ["Nejprve klepni na díl v modelu.", "Nejprve klikni na díl v modelu."],
  ["Klepnutím vyber, klepnout můžeš i znovu", "Kliknutím vyber, kliknout můžeš i znovu"],
  ["Přetáhnout díl prstem po ploše", "Přetáhnout díl myší po ploše"],
  ["Poklepni a klepnišťě, prstem_1 zůstanou", "Poklepni a klepnišťě, prstem_1 zůstanou"],
  ["Gizmo (šipky)", "Šipky"],
  ["✥ 3D Gizmo", "✥ Šipky"],
  ["Zobrazit 3D Gizmo (šipky X/Y/Z na vybraném dílu)", "Zobrazit šipky X/Y/Z na vybraném dílu"],
  ["Světové nebo lokální osy gizma", "Světové nebo lokální osy šipek"],
  ["Povrch (MatCap)", "Povrch"],
])("texts for a finger are reworded for the mouse: %s", (finger, mouse) => {
  expect(reword(finger)).toBe(mouse);
});

test("a Mac's owner reads the key that is pressed there", () => {
  const text = "Zpět (Ctrl+Z), vpřed: Ctrl+Shift+Z";
  expect(forKeyboard(text, true)).toBe("Zpět (⌘+Z), vpřed: ⌘+Shift+Z");
  expect(forKeyboard(text, false)).toBe(text);
});
