/** The polygon operations as the editor offers them: what each needs, does and says. */
import {
  bevelEdges,
  deleteFaces,
  edgeKey,
  extrudeFaces,
  insetFaces,
  loopCut,
  rimOf,
  type SelectionMode,
  subdivide,
} from "../../core/geometry/mesh-ops.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Item, MeshState, Selected } from "./edited-mesh.ts";

/** The number fields, in millimetres; an empty field is 0. */
interface Amounts {
  readonly amount: number;
  readonly bevelWidth: number;
}

interface Operation {
  readonly needs: Need;
  readonly done: string;
  act(state: MeshState, amounts: Amounts): Selected;
}

/** What must be selected before something can be done. */
export type Need = "nothing" | "something" | "faces" | "area" | "one edge";

export function isMet(need: Need, { mode, selection }: { mode: SelectionMode; selection: ReadonlySet<Item> }): boolean {
  if (need === "nothing") return true;
  if (need === "one edge") return mode === "edge" && selection.size === 1;
  const modes = { something: ["vert", "edge", "face"], faces: ["face"], area: ["edge", "face"] }[need];
  return selection.size > 0 && modes.includes(mode);
}

const facesOf = ({ selection }: MeshState) => [...selection].map(Number);
const NOTHING = { selection: [] };

export const OPERATIONS = {
  extrude: {
    needs: "faces",
    done: "Plochy vytaženy. Doladit je můžeš tažením.",
    act: (state, { amount }) => ({ selection: extrudeFaces(state.mesh, facesOf(state), amount || 5) }),
  },
  inset: {
    needs: "faces",
    done: "Plochy vsazeny.",
    act: (state, { amount }) => ({
      selection: insetFaces(state.mesh, facesOf(state), Math.min(0.95, Math.abs(amount) / 10) || 0.3),
    }),
  },
  bevel: {
    needs: "area",
    done: "Hrany zkoseny.",
    act(state, { bevelWidth }) {
      const { mode, mesh, selection } = state;
      const rim = () => rimOf(facesOf(state).map((face) => mesh.faces[face]!)).map((ends) => edgeKey(...ends));
      const edges = mode === "face" ? rim() : [...selection].map(String);
      if (!edges.length) throw new Refusal("Vybraná oblast nemá okraj (vyber jen část dílu).");
      bevelEdges(mesh, edges, bevelWidth);
      return NOTHING;
    },
  },
  loopcut: {
    needs: "one edge",
    done: "Smyčkový řez přidán.",
    act: ({ mesh, selection }) => ({ mode: "edge", selection: loopCut(mesh, String([...selection][0])) }),
  },
  subdivide: {
    needs: "nothing",
    done: "Síť vyhlazena.",
    act({ mesh }) {
      subdivide(mesh);
      return NOTHING;
    },
  },
  delete: {
    needs: "faces",
    done: "Plochy smazány. Síť je teď otevřená.",
    act(state) {
      deleteFaces(state.mesh, facesOf(state));
      return NOTHING;
    },
  },
} satisfies Record<string, Operation>;
