/*
 * Checks which failures `solidOfCopies` turns into a `Refusal`: an error named ManifoldError
 * becomes one, a TypeError comes out unchanged.
 */
import { expect, test } from "vitest";
import { Refusal } from "../model/refusal.ts";
import { type SolidShop, solidOfCopies } from "./solids.ts";

test("only what the library says of a surface is told as a gap in it; a fault of ours stays one", () => {
  const failing = (error: Error) => {
    // The getter throws once `solidInside` destructures the shop, so no library is loaded.
    const shop = {
      get lib() {
        throw error;
      },
    } as unknown as SolidShop;
    return () => solidOfCopies(shop, { positions: new Float32Array(9), copies: 1 }, "Síť má mezeru.");
  };
  expect(failing(Object.assign(new Error("NotManifold"), { name: "ManifoldError" }))).toThrow(
    new Refusal("Síť má mezeru."),
  );
  expect(failing(new TypeError("x is undefined"))).toThrow(TypeError);
});
