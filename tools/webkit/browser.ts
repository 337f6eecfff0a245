/** Drives WebKit by the WebDriver protocol, on a screen of its own. Debian's packages webkit2gtk-driver and xvfb hold both. */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";

export interface WebKitPage {
  open(address: string): Promise<void>;
  resize(width: number, height: number): Promise<void>;
  /** Runs a function in the page; it sees nothing but its arguments. */
  run<Args extends unknown[], Result>(act: (...args: Args) => Result, ...args: Args): Promise<Result>;
  /** The text of an element, as soon as it is shown and reads as wanted. */
  text(selector: string, wanted?: RegExp): Promise<string>;
  /** Presses an element that can be seen, with all of the given text if there are several. */
  press(selector: string, text?: string): Promise<void>;
  type(selector: string, text: string): Promise<void>;
  /** Gives a file to a field, which may be out of sight. */
  give(selector: string, path: string): Promise<void>;
  close(): Promise<void>;
}

/** A busy machine may need long. */
const PATIENCE_MS = 90_000;
const STEP_MS = 100;

export async function openWebKit(): Promise<WebKitPage> {
  // Its settings, its cache and what it saves go with it.
  const home = mkdtempSync(join(tmpdir(), "zelvorn-webkit-"));
  const running: ChildProcess[] = [];
  const start = async (program: string, args: string[], env = process.env) => {
    const child = spawn(program, args, { env, stdio: ["ignore", "ignore", "ignore", "pipe"] });
    running.push(child);
    await once(child, "spawn").catch(() => {
      throw new Error(`${program} is missing: apt-get install webkit2gtk-driver xvfb`);
    });
    return child;
  };
  const stop = () => {
    for (const child of running.toReversed()) child.kill();
    rmSync(home, { recursive: true, force: true, maxRetries: 5 });
  };

  try {
    const screen = await start("Xvfb", ["-displayfd", "3", "-screen", "0", "1280x900x24", "-nolisten", "tcp"]);
    const [display] = await once(screen.stdio[3]!, "data");
    const port = await freePort();
    const env = { ...process.env, HOME: home, DISPLAY: `:${String(display).trim()}`, LANG: "C.UTF-8" };
    await start("WebKitWebDriver", [`--port=${port}`], env);
    const address = `http://127.0.0.1:${port}`;
    await patiently("WebKitWebDriver answers", () => fetch(`${address}/status`).then(({ ok }) => ok));
    const { sessionId } = await request(`${address}/session`, "POST", { capabilities: {} });
    return pageOf(`${address}/session/${sessionId}`, stop);
  } catch (error) {
    stop();
    throw error;
  }
}

function pageOf(session: string, stop: () => void): WebKitPage {
  const send = (command: string, body: object) => request(`${session}/${command}`, "POST", body);
  const run: WebKitPage["run"] = (act, ...args) =>
    send("execute/sync", { script: `return (${act})(...arguments)`, args });
  /** The protocol names an element by an object with one member, its number. */
  const numberOf = async (find: (selector: string, text: string) => Element | null, selector: string, text = "") => {
    const reference: unknown = await run(find, selector, text);
    return Object.values(reference ?? {})[0];
  };

  /** What the driver refuses now may be possible in a moment, when something else no longer lies over it. */
  const actOn = (selector: string, text: string, act: (element: string) => Promise<unknown>) =>
    patiently(`${selector} ${text}`, async () => {
      const element = await numberOf(usableElement, selector, text);
      if (element) await act(element);
      return element;
    });

  return {
    open: (url) => send("url", { url }),
    resize: (width, height) => send("window/rect", { x: 0, y: 0, width, height }),
    run,
    text: (selector, wanted = /./) =>
      patiently(`${selector} reads ${wanted}`, async () => {
        const text = await run((place) => {
          const element = document.querySelector(place);
          return element?.checkVisibility() ? element.textContent?.replace(/\s+/g, " ") : "";
        }, selector);
        return wanted.test(text ?? "") && text;
      }),
    async press(selector, text = "") {
      await actOn(selector, text, (element) => send(`element/${element}/click`, {}));
    },
    async type(selector, text) {
      await actOn(selector, "", async (element) => {
        await send(`element/${element}/clear`, {});
        await send(`element/${element}/value`, { text });
      });
    },
    async give(selector, path) {
      const element = await numberOf((place) => document.querySelector(place), selector);
      await send(`element/${element}/value`, { text: path });
    },
    async close() {
      await request(session, "DELETE").catch(() => {});
      stop();
    },
  };
}

function usableElement(selector: string, text: string): HTMLElement | null {
  const found = [...document.querySelectorAll<HTMLElement>(selector)].find(
    (element) =>
      element.checkVisibility({ visibilityProperty: true }) &&
      !element.matches(":disabled") &&
      (!text || element.textContent?.trim() === text),
  );
  found?.scrollIntoView({ block: "center" });
  return found ?? null;
}

async function request(url: string, method: string, body?: object) {
  const answer = await fetch(url, { method, body: body ? JSON.stringify(body) : null });
  const { value } = await answer.json();
  if (!answer.ok) throw new Error(`${value.error}: ${value.message}`);
  return value;
}

/** Tries until it succeeds with something, and names what never did. */
async function patiently<Result>(what: string, attempt: () => Promise<Result | false | undefined>): Promise<Result> {
  const end = Date.now() + PATIENCE_MS;
  for (;;) {
    let cause: unknown;
    try {
      const result = await attempt();
      if (result) return result;
    } catch (error) {
      cause = error;
    }
    if (Date.now() > end) throw new Error(`In vain: ${what}`, { cause });
    await pause(STEP_MS);
  }
}

async function freePort(): Promise<number> {
  const server = createServer().listen(0, "127.0.0.1");
  await once(server, "listening");
  const address = server.address();
  server.close();
  return typeof address === "object" && address ? address.port : 0;
}
