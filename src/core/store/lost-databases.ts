/**
 * WebKit may take all databases away from a page, mostly while a phone sleeps. It refuses the same document every new one then,
 * and its workers, too, but not another document. So the page goes on with those of an empty frame.
 */
import { openDB } from "idb";
import { isLost } from "../model/refusal.ts";

type Home = Window & typeof globalThis;

let home = globalThis as Home;
let turn: Promise<unknown> = Promise.resolve();

/** Workers that use databases are made by its `Worker`. */
export const homeOfDatabases = (): Home => home;

/** `openDB`, which also brings lost databases back. */
export const openDatabase: typeof openDB = async (...given) =>
  openDB(...given).catch((error) => {
    if (!isLost(error) || !globalThis.document) throw error;
    // What the first one finds serves those that come after it.
    const again = turn.then(() => openDB(...given).catch(() => openInFrame(() => openDB(...given))));
    turn = again.catch(() => {});
    return again;
  });

async function openInFrame<Db>(open: () => Promise<Db>): Promise<Db> {
  const frame = Object.assign(document.createElement("iframe"), { hidden: true });
  document.body.append(frame);
  const next = frame.contentWindow as Home;
  makeFamiliar(next);
  const before = indexedDB;
  useFactory(next.indexedDB);
  const opening = open();
  useFactory(before);
  try {
    const db = await opening;
    useFactory(next.indexedDB);
    // The frame before stays: something may still be going on in it.
    home = next;
    return db;
  } catch (error) {
    frame.remove();
    throw error;
  }
}

/** Whoever asks for it by its name gets this one. */
const useFactory = (value: IDBFactory) => Object.defineProperty(window, "indexedDB", { value, configurable: true });

/** What comes out of another window is of that one's classes, and neither `idb` nor the renderer would know it. */
function makeFamiliar(next: Home): void {
  const classes = (from: Home) => from as unknown as Record<string, { prototype: object }>;
  for (const name of Object.getOwnPropertyNames(next).filter((each) => /^(IDB.*|DOMException|Event)$/.test(each)))
    Object.setPrototypeOf(classes(next)[name]!.prototype, classes(window)[name]!.prototype);
  for (const [name, content] of [
    ["IDBRequest", "result"],
    ["MessageEvent", "data"],
  ] as const) {
    const { prototype } = classes(next)[name]!;
    const { get } = Object.getOwnPropertyDescriptor(prototype, content)!;
    Object.defineProperty(prototype, content, {
      get() {
        const found = get?.call(this);
        return found instanceof IDBCursor ? found : structuredClone(found);
      },
    });
  }
}
