/** Smooth noise from −1 to 1 with one wave a unit. It depends on the place alone: the same part always looks the same. */
export function noise3(x: number, y: number, z: number): number {
  const [cellX, cellY, cellZ] = [Math.floor(x), Math.floor(y), Math.floor(z)];
  const [u, v, w] = [eased(x - cellX), eased(y - cellY), eased(z - cellZ)];
  const alongX = (dy: number, dz: number) =>
    mix(lattice(cellX, cellY + dy, cellZ + dz), lattice(cellX + 1, cellY + dy, cellZ + dz), u);
  const alongY = (dz: number) => mix(alongX(0, dz), alongX(1, dz), v);
  return 2 * mix(alongY(0), alongY(1), w) - 1;
}

const eased = (t: number): number => t * t * (3 - 2 * t);
const mix = (a: number, b: number, t: number): number => a + (b - a) * t;

/** A number from 0 to 1 for every point with whole coordinates; 32-bit arithmetic, or the surfaces would change. */
function lattice(x: number, y: number, z: number): number {
  let hash = Math.imul(x, 374761393) ^ Math.imul(y, 668265263) ^ Math.imul(z, 2147483647);
  hash = Math.imul(hash ^ (hash >>> 13), 1274126177);
  return ((hash ^ (hash >>> 16)) >>> 0) / 4294967295;
}
