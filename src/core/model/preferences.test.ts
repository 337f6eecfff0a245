/*
 * Checks that whatever was stored or submitted becomes a complete set of preferences, and that the
 * selects in the settings form, read from disk as text, offer exactly the values this lets
 * through.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { CHOICES, cleanSettings, defaults } from "./preferences.ts";

test("whatever isn't exactly allowed becomes the default", () => {
  const wrong = { precision: "2", snap: 2, clearance: 5.01, grid: "false", gizmoSnap: null, unknown: 1 };
  expect(cleanSettings(wrong)).toEqual(defaults);
  expect(cleanSettings(null)).toEqual(defaults);
  expect(defaults).toMatchObject({ unit: "mm", precision: 1, snap: 1, clearance: 0.3, sculptSymmetry: "x" });
});

test("allowed values stay, also those that look like nothing", () => {
  const chosen = { unit: "in", precision: 0, clearance: 0, gizmoSnap: 0, gizmoRotSnap: 0, grid: false };
  expect(cleanSettings(chosen)).toEqual({ ...defaults, ...chosen });
});

test("the form offers just what is allowed: anything else would quietly become the default", () => {
  const form = readFileSync(join(import.meta.dirname, "../screens/settings-modelling.html"), "utf8");
  for (const [, name = "", options = ""] of form.matchAll(/<select id="setting-(\w+)">(.*?)<\/select>/gs)) {
    // An option without a value attribute submits its text, so the text stands in for it. Both
    // sides are compared as sorted strings, since the form may list its choices in another order.
    const offered = [...options.matchAll(/<option(?: value="(.*?)")?>(.*?)</g)].map(([, value, text]) => value ?? text);
    expect(offered.toSorted(), name).toEqual(CHOICES[name as keyof typeof CHOICES].map(String).toSorted());
  }
});
