import { afterAll, beforeAll, test, vi } from "vitest";
import { walk } from "../../../tests/sync-walk.ts";
import { startTrialCloud, type TrialCloud } from "../../../tests/trial-devices.ts";

/** Two short lives for every day. More by hand: SYNC_LIVES=300 SYNC_STEPS=90 npx vitest run --project node src/cloud/sync/sync-walk */
const { SYNC_LIVES, SYNC_FIRST = "0", SYNC_STEPS = "60" } = process.env;
const seeds = SYNC_LIVES ? Array.from({ length: Number(SYNC_LIVES) }, (_, life) => Number(SYNC_FIRST) + life) : [2, 33];

let cloud: TrialCloud;
beforeAll(async () => {
  cloud = await startTrialCloud();
}, 180_000);
afterAll(() => cloud.close());

vi.setConfig({ testTimeout: 180_000 });

test.each(seeds)("three devices on a bad line lose no edit and bring nothing deleted back: life %i", (seed) =>
  // Only half of the servers are ever restored, because deleted things may come back with that.
  walk(cloud, seed, Number(SYNC_STEPS), seed % 2 === 0),
);
