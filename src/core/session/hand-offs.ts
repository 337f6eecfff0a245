/** Bodies that other tools have made, on their way into a project. A refusal is theirs to show. */
import { Refusal } from "../model/refusal.ts";
import type { Bodies, Body } from "../model/types.ts";
import type { Session } from "./session.ts";

/** Where they go; without a 3D view there is no such place. */
type PartsTaker =
  | { readonly available: false }
  | {
      readonly available: true;
      insertParts(parts: Bodies): void;
      insertMesh(part: Body): void;
      upsertPhotoBody(part: Body): Promise<void>;
    };

export const createHandOffs = (session: Session, editor: PartsTaker) => ({
  /** For parts that take a while to make: they belong to the project that was open when that began. */
  startInsert() {
    const project = session.getProject()?.id;
    return (parts: Bodies): void => {
      if (session.getProject()?.id !== project) throw new Refusal("Projekt, pro který vznikal, už není otevřený.");
      if (editor.available) editor.insertParts(parts);
    };
  },

  /** Imported parts go into a new project or into the one that was open when the import began. */
  insert: (parts: Body | Bodies, destination: string): Promise<void> =>
    session.join(async () => {
      const bodies = "id" in parts ? [parts] : parts;
      await session.flush();
      if (destination === "new") {
        return session.openNew({ name: bodies[0]?.name ?? "", document: { bodies, photoDraft: null } });
      }
      if (session.getProject()?.id !== destination) {
        throw new Refusal("Původní projekt už není otevřený. Vyber nový projekt.");
      }
      if (!editor.available) throw new Refusal("Pro vložení do editoru je potřeba podpora WebGL.");
      await session.show("editor");
      const [only, ...others] = bodies;
      if (only && !others.length) editor.insertMesh(only);
      else editor.insertParts(bodies);
      // The parts are in the project now, and nobody waits for the save; a refused one shows its own panel.
      void session.flush().catch(() => {});
    }),

  /** The part made from a photograph replaces its earlier form. */
  onCreate: (body: Body, projectId: string): Promise<void> =>
    session.join(async () => {
      if (session.getProject()?.id !== projectId) throw new Refusal("Projekt se změnil. Vytvoř náhled znovu.");
      if (!editor.available) throw new Refusal("3D zobrazení není dostupné. Aktualizuj Android System WebView.");
      await session.flush();
      await editor.upsertPhotoBody(body);
      await session.flush();
      await session.show("editor");
    }),
});
