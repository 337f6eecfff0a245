import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, relative } from "node:path";
import { expect, test } from "vitest";

const root = join(import.meta.dirname, "../src");
const files = readdirSync(root, { recursive: true, encoding: "utf8" }).map((file) => file.replaceAll("\\", "/"));
const sources = files.filter((file) => file.endsWith(".ts") && !/\.(test|bench|d)\.ts$/.test(file));

/** What a file loads at run time: type imports cost nothing and may point anywhere. */
function importsOf(file: string): string[] {
  const text = readFileSync(join(root, file), "utf8");
  const found = text.matchAll(/^(?:import|export)\s+(?!type\s)(?:[^"';]*?\sfrom\s+)?"([^"]+)"/gm);
  return [...found].map(([, target = ""]) =>
    target.startsWith(".") ? relative(root, join(root, dirname(file), target)).replaceAll("\\", "/") : target,
  );
}

const imports = new Map(sources.map((file) => [file, importsOf(file)]));

/** The room a file stands in, and what it may know besides itself. A feature knows `core` and nothing else. */
const ARROWS: [room: string, mayKnow: string[]][] = [
  ["core/model/", []],
  ["core/geometry/", ["core/model/"]],
  ["core/look/", []],
  ["core/platform/", ["core/model/"]],
  ["core/store/", ["core/model/", "core/platform/"]],
  ["core/session/", ["core/model/", "core/platform/", "core/store/"]],
  ["core/screens/", ["core/"]],
  ["editor/state/", ["core/"]],
  ["editor/scene/", ["core/", "editor/state/"]],
  ...["panels", "pointer", "services"].map((name): [string, string[]] => [
    `editor/${name}/`,
    ["core/", "editor/state/", "editor/scene/"],
  ]),
];
function mayKnow(file: string, target: string): boolean {
  if (!target.endsWith(".ts") || file === "app.ts") return true;
  const [room, known] = ARROWS.find(([name]) => file.startsWith(name)) ?? [`${file.split("/")[0]}/`, ["core/"]];
  return [room, ...known, "assets/"].some((place) => target.startsWith(place));
}

test("imports follow the arrows: core knows no feature, features know only core", () => {
  const wrong = sources.flatMap((file) =>
    (imports.get(file) ?? []).filter((target) => !mayKnow(file, target)).map((target) => `${file} → ${target}`),
  );
  expect(wrong).toEqual([]);
});

test("no import circle", () => {
  const state = new Map<string, "open" | "done">();
  const circles: string[] = [];
  function visit(file: string, path: string[]) {
    if (state.get(file) === "done") return;
    if (state.get(file) === "open") {
      circles.push([...path.slice(path.indexOf(file)), file].join(" → "));
      return;
    }
    state.set(file, "open");
    for (const target of imports.get(file) ?? []) if (imports.has(target)) visit(target, [...path, file]);
    state.set(file, "done");
  }
  for (const file of sources) visit(file, []);
  expect(circles).toEqual([]);
});

test("the model and the workers load neither the renderer nor the page", () => {
  const starts = sources.filter((file) => file.startsWith("core/model/") || file.endsWith("-worker.ts"));
  const wrong = starts.flatMap((start) => {
    const seen = new Set([start]);
    for (const file of seen) for (const target of imports.get(file) ?? []) seen.add(target);
    return [...seen]
      .filter((file) => /^three(\/|$)/.test(file) || file === "core/platform/elements.ts")
      .map((file) => `${start} → ${file}`);
  });
  expect(wrong).toEqual([]);
});

test("dialogs open where their work begins", () => {
  const opening = sources.filter((file) => /\.show(Modal)?\(\)/.test(readFileSync(join(root, file), "utf8")));
  expect(opening).toEqual(["core/platform/dialogs.ts"]);
});

test("colours come from the tokens", () => {
  const wrong = files
    .filter((file) => file.endsWith(".css") && file !== "core/look/tokens.css")
    .flatMap((file) => {
      const found = readFileSync(join(root, file), "utf8").match(
        /:[^:;{}]*(#[\da-f]{3,8}\b|\b(rgb|hsl)a?\()[^;{}]*;/gi,
      );
      return (found ?? []).map((declaration) => `${file}${declaration}`);
    });
  expect(wrong).toEqual([]);
});
