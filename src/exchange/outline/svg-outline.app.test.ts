/*
 * Reads whole SVG drawings in a real browser, because what is seen of them depends on computed
 * styles, screen matrices and bounding boxes. Each case is wrapped in the same page, handed to the
 * browser in one go, and comes back as a size, a unit flag and a doubt, which are compared with
 * the table in its order.
 */
import { expect, test } from "../../../tests/app.ts";
import type * as Engines from "../../../tests/engines.ts";

/** Widths and heights of outlines, as the browser reads them from the content of an SVG 100 mm wide that shows 200 × 100 units. */
const CASES: [shapes: string, size: [width: number, height: number], doubt?: string][] = [
  ['<rect width="40" height="20"/><circle cx="20" cy="10" r="4"/>', [20, 10]],
  ['<g transform="rotate(90) scale(2)"><rect width="40" height="20"/></g>', [20, 40]],
  // What design tools write around a shape: a frame that clips it, one that nobody sees, and paper.
  [
    `<g clip-path="url(#c)"><rect width="40" height="20"/></g>
     <defs><clipPath id="c"><rect width="200" height="100"/></clipPath></defs>`,
    [20, 10],
  ],
  [
    `<clipPath id="c" transform="scale(2)"><circle r="9"/></clipPath><g clip-path="url(#c)"><rect width="40" height="20"/></g>`,
    [20, 10],
    "v obrázku je z něj vidět jen část",
  ],
  ['<path d="M0 0h200v100H0z" fill="none"/><rect width="40" height="20"/>', [20, 10]],
  [
    '<g opacity="0"><rect width="99" height="99"/></g><path d="M0 0h90v90z" fill="transparent"/><rect width="40" height="20"/>',
    [20, 10],
  ],
  [
    '<style>.off{display:none}</style><rect class="off" width="99" height="99"/><rect width="40" height="20"/>',
    [20, 10],
  ],
  [
    '<rect width="100%" height="100%" fill="#334"/><rect width="40" height="20"/>',
    [20, 10],
    "chybí v něm pozadí přes celou stránku",
  ],
  [
    '<path d="M0 0h200v100H0z" fill="#fff"/><rect width="40" height="20"/>',
    [20, 10],
    "chybí v něm pozadí přes celou stránku",
  ],
  // A plate that fills the page, with its holes.
  ['<rect width="200" height="100" fill="none" stroke="red"/><circle cx="50" cy="50" r="9"/>', [100, 50]],
  ['<defs><rect id="r" width="40" height="20"/></defs><use href="#r" transform="scale(2)"/>', [40, 20]],
  [
    '<symbol id="s" viewBox="0 0 10 10"><rect width="10" height="5"/></symbol><use href="#s" width="60" height="60"/>',
    [30, 15],
  ],
  ['<svg width="50%" height="50" viewBox="0 0 10 5"><rect width="10" height="5"/></svg>', [50, 25]],
  ['<g id="g"><use href="#g"/><rect width="40" height="20"/></g>', [20, 10]],
  // Sides that were drawn one by one.
  [
    `<g fill="none" stroke="red"><path d="M0 0h40v20"/><line x1="40" y1="20" x2="0" y2="20"/>
     <polyline points="0,20 0,0"/><circle cx="9" cy="9" r="2"/></g>`,
    [20, 10],
  ],
  // Nothing but lines so thick that they look like a part.
  [
    '<path d="M0 50h150" stroke="#000" stroke-width="20"/><circle cx="9" cy="50" r="2"/>',
    [2, 2],
    "chybí v něm větší čáry, které na sebe nenavazují",
  ],
  [
    '<path d="M50 50h40" stroke="#000" stroke-width="40"/><circle cx="20" cy="50" r="20"/>',
    [20, 20],
    "chybí v něm větší čáry, které na sebe nenavazují",
  ],
  // The same without a word about filling them.
  ['<g stroke="red"><path d="M0 0h40v10"/><path d="M40 10a10 10 0 0 1-10 10"/><path d="M30 20H0V0"/></g>', [20, 10]],
  ['<rect width="40" height="20"/><text x="9" y="9" style="font-size:4px">Díl</text>', [20, 10]],
  ['<rect width="40" height="20"/><text y="70" font-size="60">Jana</text>', [20, 10], "chybí v něm text"],
  ['<path d="M0 0h90 oops"/><rect width="40" height="20"/>', [20, 10], "chybí v něm poškozený tvar"],
];

// The page shows 200 units on 100 mm, so a unit is half a millimetre and a rectangle of 40 × 20
// units measures 20 × 10. Turned by 90° and doubled it covers 40 × 80 units, which makes 20 × 40.
test("the outline of an SVG is what a person sees of it, in its true size", async ({ page }) => {
  // The module stays in the page and only a handle to it comes back, since its functions can't be
  // sent to the test.
  const engines = await page.evaluateHandle<typeof Engines>('import("/engines.js")');
  // This callback runs in the page and can't see the variables of the test, so the drawings are
  // passed as its argument. A drawing that is refused throws here and fails the test for all
  // cases.
  const read = await engines.evaluate(
    ({ outlineFromSVG }, files) => {
      return files.map((file) => {
        const { points, mm, doubt } = outlineFromSVG(file);
        const size = [0, 1].map((axis) => {
          const values = points.map((point) => point[axis] ?? 0);
          // Four decimals hide the rounding errors of matrices and curves, yet still show a side
          // that is a little too long.
          return Math.round(10_000 * (Math.max(...values) - Math.min(...values))) / 10_000;
        });
        return [size, mm, doubt];
      });
    },
    CASES.map(
      ([shapes]) => `<svg xmlns="http://www.w3.org/2000/svg" width="100mm" viewBox="0 0 200 100">${shapes}</svg>`,
    ),
  );
  // The wrapper gives a width in mm and a viewBox, so the flag is true throughout. A case without
  // a third entry expects no doubt at all, so a needless warning fails as well as a lacking one.
  expect(read).toEqual(CASES.map(([, size, doubt]) => [size, true, doubt]));
});
