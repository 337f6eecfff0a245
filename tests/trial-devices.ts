/** Devices of one account for tests of the sync: each has databases, settings and a clock of its own, and all meet one real server. */
import "fake-indexeddb/auto";
import { IDBFactory } from "fake-indexeddb";
import { vi } from "vitest";
import { cloudApi } from "../server/cloud/api.ts";
import { type Database, openDatabase } from "../server/cloud/database.ts";
import { embedded } from "../server/cloud/trial-engines.ts";
import { listen } from "../server/listen.ts";
import { readSettings } from "../server/settings.ts";
import { generateKey } from "../src/cloud/account/account-key.ts";
import { forgetAccount, storeAccount } from "../src/cloud/account/account-store.ts";
import { authToken } from "../src/cloud/account/key-material.ts";
import { api } from "../src/cloud/server-request.ts";
import { type SyncHooks, syncOnce } from "../src/cloud/sync/sync-pass.ts";
import { createSyncWork, type SyncWork } from "../src/cloud/sync/sync-work.ts";
import type { RecoverySnapshot } from "../src/core/model/types.ts";
import type { ProjectsDb } from "../src/core/store/projects-db.ts";
import { createRepository } from "../src/core/store/stored-projects.ts";

type Notice = (path: string, method: string) => Promise<unknown> | unknown;

export interface TrialCloud {
  readonly database: Database;
  readonly folder: string;
  /**
   * What happens to each request on its way to the server, and to each answer on its way back: throwing cuts the wire.
   * `accepted` hears what the server has taken in.
   */
  readonly wire: { out: Notice; back: Notice; accepted(body: string): unknown };
  close(): Promise<void>;
}

/** Slow to start on a busy machine. */
export async function startTrialCloud(): Promise<TrialCloud> {
  const { choice, remove } = embedded();
  const database = await openDatabase(choice);
  const cloud = cloudApi(database, readSettings({ LOGINS_PER_MINUTE: "100000", LOGINS_PER_DAY: "100000" }));
  const server = await listen(cloud.answer, { host: "127.0.0.1", port: 0 });
  const wire: TrialCloud["wire"] = { out() {}, back() {}, accepted() {} };
  const send = globalThis.fetch;
  vi.stubGlobal("fetch", async (url: string, init: RequestInit) => {
    const method = init.method ?? "GET";
    await wire.out(url, method);
    const answer = await byServersClock(() => send(server.address + url.slice(url.indexOf("/api/") + 5), init));
    if (answer.ok && typeof init.body === "string") await wire.accepted(init.body);
    await wire.back(url, method);
    return answer;
  });
  return {
    database,
    folder: choice.dataFolder,
    wire,
    async close() {
      vi.unstubAllGlobals();
      await server.close();
      await cloud.close();
      await database.close();
      remove();
    },
  };
}

/** The server runs in this process too, but must not believe what a device takes for the time. */
async function byServersClock<T>(act: () => Promise<T>): Promise<T> {
  if (!vi.isFakeTimers()) return act();
  const deviceTime = Date.now();
  vi.setSystemTime(vi.getRealSystemTime());
  try {
    return await act();
  } finally {
    vi.setSystemTime(deviceTime);
  }
}

interface TrialPass {
  readonly signal?: AbortSignal;
  readonly batchBytes?: number;
  readonly partBytes?: number;
  /** Called between what the worker writes and what the page writes. */
  afterMerge?(): unknown;
}

export interface TrialDevice {
  /** Does something on this device. */
  on<T>(act: () => Promise<T>): Promise<T>;
  sync(hooks?: SyncHooks, trial?: TrialPass): ReturnType<typeof syncOnce>;
  link(key: string): Promise<void>;
  /** Logs out; `link` logs in again. */
  leave(): Promise<void>;
}

/** Only one device acts at a time, but another one may act while this one waits for the server. */
export function trialDevice(): TrialDevice {
  const idb = new IDBFactory();
  const settings = new Map<string, string>();
  const storage = {
    getItem: (key: string) => settings.get(key) ?? null,
    setItem: (key: string, value: string) => void settings.set(key, value),
    removeItem: (key: string) => void settings.delete(key),
    key: (place: number) => [...settings.keys()][place] ?? null,
    get length() {
      return settings.size;
    },
  };
  async function on<T>(act: () => Promise<T>): Promise<T> {
    const previous = [globalThis.indexedDB, globalThis.localStorage];
    vi.stubGlobal("indexedDB", idb);
    vi.stubGlobal("localStorage", storage);
    try {
      return await act();
    } finally {
      vi.stubGlobal("indexedDB", previous[0]);
      vi.stubGlobal("localStorage", previous[1]);
    }
  }
  return {
    on,
    sync: (hooks = {}, { signal, batchBytes, partBytes, afterMerge } = {}) =>
      on(() => {
        const work = createSyncWork(batchBytes, partBytes);
        const merge: SyncWork["merge"] = async (protectedKeys) => {
          const merged = await work.merge(protectedKeys);
          afterMerge?.();
          return merged;
        };
        return syncOnce({ ...work, merge }, hooks, signal);
      }),
    link: (key) => on(async () => storeAccount(key)),
    leave: () => on(async () => forgetAccount()),
  };
}

/** From now on there is no room, once so many more trials have found some. The answer makes room again. */
export function fillDisk(trials = 0): () => void {
  const { put } = IDBObjectStore.prototype;
  const full = vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(function (this: IDBObjectStore, ...row) {
    if (row[0] instanceof Uint8Array && trials-- <= 0) throw new DOMException("Full", "QuotaExceededError");
    return put.apply(this, row);
  });
  return () => full.mockRestore();
}

/** Browsers write the settings late: the answer puts them back to this moment. */
export function rememberSettings(): () => void {
  const names = () => Array.from({ length: localStorage.length }, (_, place) => String(localStorage.key(place)));
  const before = names().map((name) => [name, String(localStorage.getItem(name))] as const);
  return () => {
    for (const name of names()) localStorage.removeItem(name);
    for (const entry of before) localStorage.setItem(...entry);
  };
}

export async function trialAccount(devices: readonly TrialDevice[]): Promise<string> {
  const key = generateKey();
  await api("/link", { method: "POST", json: { token: await authToken(key) } });
  for (const device of devices) await device.link(key);
  return key;
}

/** The saved versions of a project with their documents. */
export async function versionsOf(db: ProjectsDb, project: string): Promise<RecoverySnapshot[]> {
  const store = createRepository(db);
  const whole: RecoverySnapshot[] = [];
  for (const version of await store.savedVersions(project)) {
    const document = await store.savedVersion(project, version);
    if (document) whole.push({ ...version, document });
  }
  return whole;
}
