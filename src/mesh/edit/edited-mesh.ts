/** The mesh under the hand: what is selected on it, and the way back. No page, no renderer. */
import {
  type EdgeKey,
  edgeMap,
  MAX_FACES,
  type PolyMesh,
  type SelectionMode,
  selectionVerts,
} from "../../core/geometry/mesh-ops.ts";
import { Refusal } from "../../core/model/refusal.ts";

/** A vertex or a face by its number, an edge by its key. */
export type Item = number | EdgeKey;

export interface MeshState {
  readonly mesh: PolyMesh;
  readonly mode: SelectionMode;
  readonly selection: ReadonlySet<Item>;
}

/** What an operation leaves selected; without a mode the old one stays. */
export interface Selected {
  readonly mode?: SelectionMode;
  readonly selection: Iterable<Item>;
}

export const MAX_STEPS = 30;

export class EditedMesh {
  private state: MeshState;
  private past: MeshState[] = [];
  private future: MeshState[] = [];
  private hasOlderEdits: boolean;
  /** Both ways as they were before the newest step. */
  private ways: readonly [past: MeshState[], future: MeshState[]] = [[], []];

  /** `hasOlderEdits` is true for a mesh that was changed before, behind all ways back. */
  constructor(mesh: PolyMesh, mode: SelectionMode, hasOlderEdits = false) {
    this.state = { mesh, mode, selection: new Set() };
    this.hasOlderEdits = hasOlderEdits;
  }

  get mesh(): PolyMesh {
    return this.state.mesh;
  }
  get mode(): SelectionMode {
    return this.state.mode;
  }
  get selection(): ReadonlySet<Item> {
    return this.state.selection;
  }
  get canUndo(): boolean {
    return this.past.length > 0;
  }
  get hasEdits(): boolean {
    return this.canUndo || this.hasOlderEdits;
  }
  get canRedo(): boolean {
    return this.future.length > 0;
  }

  selectedVerts(): Set<number> {
    return selectionVerts(this.mesh, this.mode, this.selection);
  }

  /** Selecting is no step to take back. */
  select({ mode = this.mode, selection }: Selected): void {
    this.state = { mesh: this.mesh, mode, selection: new Set(selection) };
  }

  /** Selects what was hit; `add` keeps the rest and takes out what was selected already. */
  tap(item: Item | undefined, add: boolean): void {
    const selection = new Set(add ? this.selection : []);
    if (item !== undefined && !selection.delete(item)) selection.add(item);
    this.select({ selection });
  }

  selectAll(): void {
    this.select({ selection: itemsWithin(this.mesh, this.mode, new Set(this.mesh.verts.keys())) });
  }

  /** Takes the selection along: the new one holds whatever lies between the vertices of the old one. */
  setMode(mode: SelectionMode): void {
    this.select({ mode, selection: itemsWithin(this.mesh, mode, this.selectedVerts()) });
  }

  /** Begins a step: everything up to the next one is undone together. */
  checkpoint(): void {
    this.ways = [this.past, this.future];
    this.hasOlderEdits ||= this.past.length === MAX_STEPS;
    this.past = [...this.past, this.copy()].slice(-MAX_STEPS);
    this.future = [];
  }

  /** Changes the mesh as one step. A refusal is passed on and leaves mesh and selection as they were. */
  run(change: (state: MeshState) => Selected | undefined): void {
    this.checkpoint();
    try {
      const selected = change(this.state);
      if (this.mesh.faces.length > MAX_FACES) throw new Refusal(`Síť by měla víc než ${MAX_FACES} ploch.`);
      if (selected) this.select(selected);
    } catch (error) {
      this.takeBack();
      throw error;
    }
  }

  /** Forgets the step that was begun last, as if it had never been: what was undone before can still be redone. */
  takeBack(): void {
    this.state = this.past.at(-1) ?? this.state;
    [this.past, this.future] = this.ways;
  }

  undo(): void {
    this.step(this.past, this.future);
  }
  redo(): void {
    this.step(this.future, this.past);
  }

  private step(from: MeshState[], to: MeshState[]): void {
    const next = from.pop();
    if (!next) return;
    to.push(this.state);
    this.state = next;
  }

  private copy(): MeshState {
    return { ...this.state, mesh: this.mesh.clone() };
  }
}

/** All vertices, edges or faces that have no other vertices than these. */
function itemsWithin(mesh: PolyMesh, mode: SelectionMode, verts: ReadonlySet<number>): Item[] {
  if (mode === "vert") return [...verts];
  if (mode === "edge") {
    const edges = [...edgeMap(mesh)];
    return edges.filter(([, { a, b }]) => verts.has(a) && verts.has(b)).map(([key]) => key);
  }
  return [...mesh.faces.keys()].filter((face) => mesh.faces[face]!.every((corner) => verts.has(corner)));
}
