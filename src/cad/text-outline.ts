/** Texts as outlines, for engraving and raising. The font and its reader are loaded with the first wish. */
import type { Font, PathCommand } from "fontkitten";
import { bounds, distance, inside } from "../core/model/photo-outline.ts";
import { Refusal } from "../core/model/refusal.ts";
import type { Vec2 } from "../core/model/types.ts";
import { loadedOnce } from "../core/platform/loaded-once.ts";
import type { TextOutline } from "./cad-interface.ts";

export const loadFont = loadedOnce(readFont, { failure: "Písmo se nepodařilo načíst. Zkus to znovu." });

async function readFont(): Promise<Font> {
  const { default: file } = await import("@expo-google-fonts/open-sans/700Bold/OpenSans_700Bold.ttf?url");
  const answer = await fetch(file);
  if (!answer.ok) throw new Error(`The font answered ${answer.status}`);
  return openFont(new Uint8Array(await answer.arrayBuffer()));
}

export async function openFont(bytes: Uint8Array): Promise<Font> {
  const { create } = await import("fontkitten");
  // The reader asks for Node's Buffer by type only.
  return create(bytes as Buffer) as Font;
}

/** The greatest distance from the origin that a recipe may hold. */
const REACH = 1000;

/** `height` is that of the capital letters, in millimetres. */
export function textLoops(font: Font, text: string, height: number): TextOutline {
  const scale = height / font.capHeight;
  let pen = 0;
  // A letter and its accent may come as two characters; the font has them as one.
  const drawn = [...text.normalize()].flatMap((character) => {
    const [glyph] = font.glyphsForString(character);
    const loops = glyph?.id ? contours(glyph.path.commands, font.capHeight * FINENESS) : undefined;
    // A few letters are drawn of overlapping pieces, which no solid can follow.
    if (!glyph || !loops || loops.some((loop) => loops.some((other) => overlap(loop, other)))) {
      throw new Refusal(`Znak „${character}“ v tomto písmu nejde použít. Vynech ho nebo nahraď jiným.`);
    }
    const left = pen;
    pen += glyph.advanceWidth;
    return loops.map((loop) => loop.map(([x, y]): Vec2 => [(x + left) * scale, y * scale]));
  });
  if (!drawn.length) throw new Refusal("Napiš text, který má být na ploše.");

  const { x: left, y: bottom, w: width, h: extent } = bounds(drawn.flat());
  if (!(Math.max(width, extent) <= 2 * REACH))
    throw new Refusal("Text je příliš velký. Zkrať ho nebo zmenši výšku písma.");
  const centred = drawn.map((loop) => loop.map(([u, v]): Vec2 => [u - left - width / 2, v - bottom - extent / 2]));
  return { text, loops: centred, width, height: extent };
}

const overlap = (loop: readonly Vec2[], other: readonly Vec2[]): boolean =>
  loop !== other && new Set(loop.map((point) => inside(point, other))).size > 1;

/** How far a straight piece may lie off its curve, as a share of a capital letter: every point costs the kernel time. */
const FINENESS = 1 / 150;

function contours(commands: readonly PathCommand[], tolerance: number): Vec2[][] {
  const loops: Vec2[][] = [];
  for (const { command, args } of commands) {
    const loop = loops.at(-1);
    const end: Vec2 = [args.at(-2) ?? 0, args.at(-1) ?? 0];
    if (command === "moveTo") loops.push([end]);
    if (command === "lineTo") loop?.push(end);
    if (command === "quadraticCurveTo") loop?.push(...curvePieces(loop.at(-1)!, [args[0]!, args[1]!], end, tolerance));
  }
  return loops.map(withoutRepeats).filter((loop) => loop.length >= 3);
}

/** The points after `from`, down to `to`. TrueType outlines have no other curves. */
function curvePieces(from: Vec2, control: Vec2, to: Vec2, tolerance: number): Vec2[] {
  const bow = Math.hypot(from[0] - 2 * control[0] + to[0], from[1] - 2 * control[1] + to[1]) / 4;
  const count = Math.max(1, Math.ceil(Math.sqrt(bow / tolerance)));
  return Array.from({ length: count }, (_, index): Vec2 => {
    const t = (index + 1) / count;
    const along = (axis: 0 | 1) => (1 - t) ** 2 * from[axis] + 2 * (1 - t) * t * control[axis] + t ** 2 * to[axis];
    return [along(0), along(1)];
  });
}

const withoutRepeats = (loop: readonly Vec2[]): Vec2[] =>
  loop.filter((point, index) => distance(point, loop.at(index - 1)!) > 1e-6);
