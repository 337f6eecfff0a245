import { expect, test } from "vitest";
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
