/*
 * Checks that a code counts as readable only when it is clearly darker than its background.
 */
import { expect, test } from "vitest";
import { isReadable } from "./qr-svg.ts";

// Yellow #facc15 has brightness about 0.77, only 0.23 below white and short of 0.35.
test.each([
  ["#0f172a", "#ffffff", true],
  ["#0f172a", "#ffcc00", true],
  ["#dc2626", "#ffffff", true],
  ["#ffffff", "#0f172a", false],
  ["#ffffff", "#ffffff", false],
  ["#facc15", "#ffffff", false],
  ["#0f172a", "#1e3a8a", false],
])("phones read a code of %s on %s: %s", (fg, bg, expected) => expect(isReadable({ fg, bg })).toBe(expected));
