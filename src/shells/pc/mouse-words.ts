/** The app's texts speak to a finger; with a mouse they speak of clicks, and of arrows where the finger's tools have a name. */

const word = (text: string) => new RegExp(`(?<![\\p{L}\\d_])${text}(?![\\p{L}\\d_])`, "gu");

const WORDING: readonly (readonly [finger: RegExp, mouse: string])[] = [
  [word("([Kk])lep(ni|nutím|nutí|nout)"), "$1lik$2"],
  [word("prstem"), "myší"],
  [word("Prstem"), "Myší"],
  [/Povrch \(MatCap\)/g, "Povrch"],
  // Where the arrows are named beside it, the word goes.
  [/3D Gizmo \((šipky[^)]*)\)/g, "$1"],
  [/(?<![\p{L}\d_])(3D Gizmo|Gizmo \(šipky\))/gu, "Šipky"],
  [word("gizma"), "šipek"],
  [word("Gizma"), "Šipek"],
  [word("Gizmo"), "Šipky"],
];

/** Most texts have none of these, and the whole page is read. */
const MAY_CHANGE = /[Kk]lep|[Pp]rst|MatCap|[Gg]izm/;

export function reword(text: string): string {
  if (!MAY_CHANGE.test(text)) return text;
  return WORDING.reduce((result, [finger, mouse]) => result.replace(finger, mouse), text);
}
