/** One machine of the cloud API and a device that calls it, for tests and benchmarks. */
import { createHash, randomBytes } from "node:crypto";
import { listen } from "../listen.ts";
import { readSettings } from "../settings.ts";
import { cloudApi } from "./api.ts";
import type { Database } from "./database.ts";

export type Blobs = Record<string, string | null>;
interface Reply {
  status: number;
  /** Fields that the path does not answer with are absent. */
  data: {
    rev: number;
    full: boolean;
    changes: Blobs;
    id: string;
    items: { id: string; title: string; thumb: string }[];
  };
  headers: Headers;
}

export async function startMachine(database: Database, env: Record<string, string> = {}) {
  const api = cloudApi(database, readSettings({ LOGINS_PER_MINUTE: "9999", LOGINS_PER_DAY: "9999", ...env }));
  const { address, close } = await listen(api.answer, { host: "127.0.0.1", port: 0 });
  return {
    address,
    async call(method: string, path: string, token = "", body?: unknown, headers = {}): Promise<Reply> {
      const response = await fetch(address + path.slice(1), {
        method,
        headers: { Authorization: `Bearer ${token}`, "Content-Type": "application/json", ...headers },
        ...(body === undefined ? {} : { body: JSON.stringify(body) }),
      });
      // A picture is no record.
      const data = await response.json().catch(() => undefined);
      return { status: response.status, data, headers: response.headers };
    },
    async close() {
      await close();
      await api.close();
    },
  };
}

export const newToken = () => `KX-${randomBytes(12).toString("hex").toUpperCase().match(/.{6}/g)?.join("-")}`;
export const recordId = (name: string) => createHash("sha256").update(name).digest("base64url").slice(0, 32);
