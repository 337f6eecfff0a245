/** The part of the saving benchmark that runs in the browser. */
import { sampleBody } from "../src/core/model/body-samples.ts";
import { CAD_ENGINE } from "../src/core/model/cad-schema.ts";
import type { Body, ListedProject, ProjectDocument, RecipeNode } from "../src/core/model/types.ts";
import { openRepository } from "../src/core/store/projects.ts";
import { openProjectsDb } from "../src/core/store/projects-db.ts";

const PROJECTS = 100;
const VERSIONS = 8;
const PARTS = 30;

const store = openRepository();
let project: ListedProject;

/** A box with a rounded edge and a hole, as the CAD tools leave it. */
function exactPart(index: number): Body {
  const box: RecipeNode = { kind: "primitive", type: "box", size: [40, 20, 30] };
  const drill: RecipeNode = { kind: "primitive", type: "cylinder", size: [6, 24, 6] };
  const edges = [{ type: "LINE", start: [-20, 10, 15], end: [20, 10, 15], mid: [0, 10, 15], length: 40 }] as const;
  const root: RecipeNode = {
    kind: "boolean",
    op: "cut",
    left: { kind: "fillet", radius: 2, edges, source: box },
    right: { kind: "transform", source: drill, pos: [index / 3, 0, 0], rot: [0, 0, 0] },
  };
  return sampleBody({ id: `part ${index}`, type: "cad", cad: { version: 1, engine: CAD_ENGINE, root } });
}

const model = (height: number): ProjectDocument => ({
  bodies: Array.from({ length: PARTS }, (_, index) => ({ ...exactPart(index), pos: [0, height, index] })),
  photoDraft: null,
});

export async function fill(): Promise<void> {
  const db = await openProjectsDb();
  const savedAt = new Date().toISOString();
  for (let number = 0; number < PROJECTS; number++) {
    const document = model(0);
    project = await store.create({ name: `Projekt ${number}`, document });
    const recovery = Array.from({ length: VERSIONS }, (_, version) => ({ savedAt, document: model(version + 1) }));
    const { bodyCount, ...record } = project;
    await db.put("projects", { ...record, document, recovery });
  }
}

export async function save(): Promise<void> {
  const document = model(project.revision % 500);
  project = await store.save(project.id, project.revision, { name: project.name, document });
}

export const list = async (): Promise<number> => (await store.list()).projects.length;
