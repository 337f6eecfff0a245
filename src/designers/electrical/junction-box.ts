import { Refusal } from "../../core/model/refusal.ts";
import type { RecipeNode, Vec3 } from "../../core/model/types.ts";
import { defineDesign } from "../design-template.ts";
import { block, cut, join, placed } from "../recipe-nodes.ts";
import { addEars, cutCountersunkY } from "./screws.ts";
import { corners, cylX, cylY, cylZ, wholeCount } from "./solids.ts";

/** How deep the lid's rim reaches into the box. */
const RIM = 2.9;

/** Between a wall and the middle of a post that takes a screw of the lid, and the post's diameter. */
const POST = { inset: 3.1, diameter: 7.4, pilot: 2.8 } as const;
/** The nut of a gland is this much wider than its opening, and so thick with the room to put it on. */
const NUT = { wider: 8, thick: 7, play: 0.4 } as const;

/** A box on two ears, with openings for cable glands in its walls and a lid that is screwed to posts in its corners. */
export const junctionBox = defineDesign({
  name: "Elektro krabička IP-styl s PG průchodkami a víkem",
  fields: [
    ["width", "Šířka krabičky (mm)", 90, 46, 240],
    ["depth", "Hloubka krabičky (mm)", 64, 40, 220],
    ["height", "Výška krabičky (mm)", 40, 24, 140],
    ["wall", "Tloušťka stěny (mm)", 2.8, 1.8, 6],
    [
      "gland",
      "Průchodka / otvor",
      "15.2",
      [
        ["12.5", "PG7 (Ø 12,5 mm)"],
        ["15.2", "PG9 (Ø 15,2 mm)"],
        ["18.6", "PG11 (Ø 18,6 mm)"],
        ["20.4", "PG13,5 / M20 (Ø 20,4 mm)"],
        ["8.0", "Malý kabel (Ø 8 mm)"],
      ],
    ],
    ["ports", "Počet průchodek", 2, 1, 4, 1],
    [
      "lid",
      "Přidat šroubovací víko",
      "yes",
      [
        ["yes", "Ano (víko se 4 zápustnými otvory)"],
        ["no", "Jen krabička"],
      ],
    ],
  ],
  build({ width, depth, height, wall, gland, ports, lid }) {
    const opening = Number(gland) || 15.2;
    if (width <= 2 * wall + 16 || depth <= 2 * wall + 16 || height <= wall + opening + 6) {
      throw new Refusal("Krabička je příliš malá pro zvolenou průchodku.");
    }
    const [inW, inD, inH] = [width - 2 * wall, depth - 2 * wall, height - wall];
    const count = wholeCount(ports, 1, 4, 2);
    const nut = opening + NUT.wider;
    // A nut may take a little off the posts beside it, but must leave the screws their hold.
    const betweenScrews = (inside: number) => inside - 2 * POST.inset - POST.pilot - 1.6;
    if (nut + NUT.play > betweenScrews(count > 2 ? Math.min(inW, inD) : inD)) {
      throw new Refusal("Krabička je příliš malá pro zvolenou průchodku.");
    }
    const posts = corners(inW / 2 - POST.inset, inD / 2 - POST.inset);

    const hollow = cut(
      addEars(block([width, height, depth], [0, height / 2, 0]), {
        wall: width / 2,
        reach: 13,
        height: Math.max(wall + 1.4, 4),
        depth: 15,
        screw: 4.2,
      }),
      block([inW, inH + 4, inD], [0, wall + (inH + 4) / 2, 0]),
    );
    const pilot = Math.min(12, inH - 1);
    const withPosts = posts.reduce(
      (box, [x, z]) =>
        cut(
          join(box, cylY(POST.diameter, inH, [x, wall + inH / 2 - 0.2, z])),
          cylY(POST.pilot, pilot, [x, height - pilot / 2 + 0.5, z]),
        ),
      hollow,
    );
    const openings = (
      [
        [cylX, -1],
        [cylX, 1],
        [cylZ, 1],
        [cylZ, -1],
      ] as const
    ).slice(0, count);
    const middle = wall + inH / 2;
    const root = openings.reduce((box, [rod, side]) => {
      const place = (out: number): Vec3 =>
        rod === cylX ? [side * ((width - wall) / 2 + out), middle, 0] : [0, middle, side * ((depth - wall) / 2 + out)];
      // The collar stands outside only: within, the lid's rim needs the room.
      return cut(
        join(box, rod(opening + 5.6, wall / 2 + 1.2, place(wall / 4 + 0.6))),
        rod(opening, wall + 7, place(0)),
        rod(nut + NUT.play, NUT.thick, place(-(wall + NUT.thick) / 2)),
      );
    }, withPosts);

    const parts = [{ name: "Elektro krabička", root, color: "#64748b", x: 0 }];
    if (lid === "yes") {
      const isInTheWay = middle + nut / 2 > height - RIM;
      // It suits both ways in which the lid can be turned over.
      const gaps = [block([width, 2 * RIM, nut], [0, 0, 0]), block([nut, 2 * RIM, depth], [0, 0, 0])];
      const cover = boxLid(width, depth, wall, posts, isInTheWay ? gaps.slice(0, Math.ceil(count / 2)) : []);
      parts.push({ name: "Šroubovací víko krabičky", root: cover, color: "#94a3b8", x: width + 27 });
    }
    return parts;
  },
});

/** Lies on its outer face. Its rim fits between the walls and leaves room for the posts, and for the nuts of the glands in `gaps`. */
function boxLid(
  width: number,
  depth: number,
  wall: number,
  posts: readonly (readonly [number, number])[],
  gaps: readonly RecipeNode[],
): RecipeNode {
  const plate = Math.max(wall + 0.6, 3.2);
  const [rimW, rimD] = [width - 2 * wall - 1, depth - 2 * wall - 1];
  const rim = cut(
    block([rimW, 3.2, rimD], [0, plate + 1.3, 0]),
    block([rimW - 3.6, 5.2, rimD - 3.6], [0, plate + 1.6, 0]),
    ...posts.map(([x, z]) => cylY(8.6, 6.2, [x, plate + 1.6, z])),
    ...gaps.map((gap) => placed(gap, [0, plate + RIM, 0])),
  );
  const whole = block([width, plate, depth], [0, plate / 2, 0]);
  return posts.reduce(
    (cover, [x, z]) => cutCountersunkY(cover, 3.4, plate, [x, 0, z], { face: -1 }),
    rimW > 20 && rimD > 20 ? join(whole, rim) : whole,
  );
}
