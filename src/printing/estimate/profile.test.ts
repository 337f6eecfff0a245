import { expect, test } from "vitest";
import { KOBRA3V2_PROFILE, profileForPrinter } from "./profile.ts";

test("speeds and accelerations follow the printer, but not on the first layer and on bridges", () => {
  const { speed, accel } = profileForPrinter({ name: "Jiná", speed: 150 });
  expect(speed).toMatchObject({ outer: 97.5, sparse: 225, travel: 262.5, first: 45, firstInfill: 45, bridge: 30 });
  expect(accel).toMatchObject({ outer: 1500, travel: 3000, first: 150 });
});

test.each([
  [{ speed: 40 }, 26, 1500],
  [{ speed: 1000 }, 390, 5000],
  [{ speed: 250 }, 162.5, 5000],
  [{ speed: 300, accel: 20_000 }, 195, 10_000],
  [{ accel: 20_000 }, 130, 5000],
  [{ name: "Moje KOBRA 3 Max", speed: 500, accel: 20_000 }, 130, 5000],
])("the outer wall of %j", (printer, speed, accel) => {
  const profile = profileForPrinter(printer);
  expect([profile.speed.outer, profile.accel.outer]).toEqual([speed, accel]);
});

test("materials and overrides", () => {
  expect(profileForPrinter()).toEqual(KOBRA3V2_PROFILE);
  expect(profileForPrinter({}, "TPU")).toMatchObject({ density: 1.21, maxVolumetric: 3.5, slowLayerTime: 10 });
  expect(profileForPrinter({}, "constructor")).toEqual(KOBRA3V2_PROFILE);
  const chosen = { layerHeight: 0.28, infill: 0.4, walls: 3 };
  expect(profileForPrinter({}, "PLA", chosen)).toEqual({ ...KOBRA3V2_PROFILE, ...chosen });
});
