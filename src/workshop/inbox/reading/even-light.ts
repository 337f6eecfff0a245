/** Takes the shadows off a photographed page, which would pass for ink. */

/** Squares of the page, along its longer side. Each holds some paper between its letters. */
const SQUARES = 40;
/** What is darker than paper in a shadow stays so: it is the desk. */
const STRONGEST = 1.6;

/** Changes RGBA pixels in place. */
export function evenLight({ width, height, data }: Pick<ImageData, "width" | "height" | "data">): void {
  const side = Math.max(8, Math.ceil(Math.max(width, height) / SQUARES));
  const columns = Math.ceil(width / side) + 1;
  const rows = Math.ceil(height / side) + 1;
  const paper = new Float32Array(columns * rows);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const light = data[(y * width + x) * 4 + 1] ?? 0;
      // A square lies around its corner of the grid, so that what lies between two corners is seen by both.
      const square = Math.round(y / side) * columns + Math.round(x / side);
      if (light > (paper[square] ?? 0)) paper[square] = light;
    }
  }
  const white = paper.reduce((lightest, light) => Math.max(lightest, light), 1);
  for (let y = 0; y < height; y++) {
    const row = Math.floor(y / side);
    const down = y / side - row;
    for (let x = 0; x < width; x++) {
      const column = Math.floor(x / side);
      const across = x / side - column;
      const corner = row * columns + column;
      const above = (paper[corner] ?? 0) * (1 - across) + (paper[corner + 1] ?? 0) * across;
      const below = (paper[corner + columns] ?? 0) * (1 - across) + (paper[corner + columns + 1] ?? 0) * across;
      const gain = Math.min(STRONGEST, white / Math.max(1, above * (1 - down) + below * down));
      const i = (y * width + x) * 4;
      for (let part = i; part < i + 3; part++) data[part] = (data[part] ?? 0) * gain;
    }
  }
}
