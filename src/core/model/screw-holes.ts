/** What a printed part needs for metric screws. */

/** Diameters that suit a printed part (mm): plastic shrinks, and a printed hole is narrower than drawn. */
export const HOLE_SIZES = {
  M2: { clearance: 2.4, tap: 1.7, insert: 3.2, nut: 4.4 },
  M2_5: { clearance: 2.9, tap: 2.1, insert: 3.6, nut: 5.4 },
  M3: { clearance: 3.4, tap: 2.5, insert: 4, nut: 5.9 },
  M4: { clearance: 4.5, tap: 3.3, insert: 5.6, nut: 7.4 },
  M5: { clearance: 5.5, tap: 4.2, insert: 6.4, nut: 8.4 },
  M6: { clearance: 6.6, tap: 5, insert: 8, nut: 10.4 },
  M8: { clearance: 8.8, tap: 6.8, insert: 10, nut: 13.4 },
} as const;

/** Between the flats of the pocket for the nut of a screw, which is known by its hole. */
export function nutPocket(hole: number): number {
  const sizes = Object.entries(HOLE_SIZES);
  const size = sizes.findLast(([name]) => Number(name.slice(1).replace("_", ".")) <= hole);
  return (size ?? sizes[0])![1].nut;
}
