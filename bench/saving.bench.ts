/** Saving as the person feels it: in a browser with its own database. Each figure includes a millisecond of remote control. */
import { join } from "node:path";
import { chromium } from "@playwright/test";
import { createServer } from "vite";
import { afterAll, bench, describe } from "vitest";
import { sampleBody } from "../src/core/model/body-samples.ts";
import type { Body, EncodedMesh, ProjectRecord } from "../src/core/model/types.ts";
import { createSaveLoop } from "../src/core/session/save-loop.ts";

const server = await createServer({ logLevel: "error", server: { port: 0, host: "127.0.0.1" } });
await server.listen();
const browser = await chromium.launch({ executablePath: process.env.CHROMIUM || "/usr/bin/chromium" });
const page = await browser.newPage();
// Any address of the server that doesn't start the app.
await page.goto(`${server.resolvedUrls?.local[0]}assets/icon.svg`);
afterAll(async () => {
  await browser.close();
  await server.close();
});

const call = (name: string) =>
  page.evaluate<void>(`import("/@fs${join(import.meta.dirname, "saving-page.ts")}").then((page) => page.${name}())`);
await call("fill");

describe("100 projects of 30 exact parts, each with 8 saved versions", () => {
  bench("save one of them (under 30 ms)", () => call("save"));
  bench("list them", () => call("list"));
});

describe("a project of 300,000 mesh triangles", () => {
  // Only the length of the texts matters here, not what they say.
  const mesh = (triangles: number): EncodedMesh => ({
    encoding: "float32-le",
    triangles,
    positions: "A".repeat(triangles * 48),
  });
  let bodies: Body[] = [200_000, 100_000].map((count) =>
    sampleBody({ id: `${count}`, type: "mesh", mesh: mesh(count) }),
  );
  const never = () => new Promise<never>(() => {});
  const loop = createSaveLoop({ get: never, save: never }, { changed() {}, failed() {}, joined() {} });
  loop.replace({ document: { bodies } } as unknown as ProjectRecord);
  bench("an edit, before its save (under 10 ms)", () => {
    bodies = bodies.map((body) => ({ ...body, pos: [body.pos[0] + 1, 0, 0] }));
    loop.edit({ bodies });
  });
});
