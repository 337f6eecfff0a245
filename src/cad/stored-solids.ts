/**
 * Exact solids that were computed on this device before, so that a project with many exact parts is there at once. They can
 * be thrown away at any time: whatever is missing is computed again.
 */
import { type DBSchema, type IDBPDatabase, openDB } from "idb";
import { CAD_ENGINE } from "../core/model/cad-schema.ts";
import type { CadResult, RecipeNode } from "../core/model/types.ts";

interface StoredSolid {
  readonly key: string;
  readonly solid: Omit<CadResult, "root">;
  readonly bytes: number;
  readonly used: number;
}

interface Schema extends DBSchema {
  solids: { key: string; value: StoredSolid; indexes: { used: number } };
}

/** To be raised when a solid is described or drawn in another way. */
const FORM = 2;
const MOST_BYTES = 100_000_000;
const DAY_MS = 86_400_000;

let opening: Promise<IDBPDatabase<Schema>> | undefined;
function database(): Promise<IDBPDatabase<Schema>> {
  opening ??= openDB<Schema>("zelvorn-solids", 1, {
    upgrade: (db) => void db.createObjectStore("solids", { keyPath: "key" }).createIndex("used", "used"),
    // Another version of the app wants it.
    blocking: (_, __, event) => (event.target as IDBDatabase).close(),
  });
  return opening;
}

async function keyOf(root: RecipeNode): Promise<string> {
  const text = new TextEncoder().encode(`${CAD_ENGINE} ${FORM} ${JSON.stringify(root)}`);
  const hash = new Uint8Array(await crypto.subtle.digest("SHA-256", text));
  return Array.from(hash, (byte) => byte.toString(16).padStart(2, "0")).join("");
}

/** Nothing for a recipe that is new here, nor when the browser keeps no database. */
export async function storedSolid(root: RecipeNode): Promise<CadResult | undefined> {
  try {
    const [db, key] = await Promise.all([database(), keyOf(root)]);
    const found = await db.get("solids", key);
    if (found && Date.now() - found.used > DAY_MS) await db.put("solids", { ...found, used: Date.now() });
    return found && { ...found.solid, root };
  } catch {
    return undefined;
  }
}

export async function storeSolid({ root, ...solid }: CadResult): Promise<void> {
  try {
    const [db, key] = await Promise.all([database(), keyOf(root)]);
    const { mesh, edgeMesh } = solid;
    const arrays = [mesh.triangles, mesh.vertices, mesh.normals, edgeMesh.lines];
    const bytes = arrays.reduce((sum, { byteLength }) => sum + byteLength, 0);
    await db.put("solids", { key, solid, bytes, used: Date.now() });
  } catch {
    // It will be computed again.
  }
}

/** Forgets what wasn't used for longest. */
export async function trimStoredSolids(): Promise<void> {
  try {
    const db = await database();
    const { store } = db.transaction("solids", "readwrite");
    let bytes = 0;
    for (let at = await store.index("used").openCursor(null, "prev"); at; at = await at.continue()) {
      bytes += at.value.bytes;
      if (bytes > MOST_BYTES) await at.delete();
    }
  } catch {
    // The browser itself clears what it has no room for.
  }
}
