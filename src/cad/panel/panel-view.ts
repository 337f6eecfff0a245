/** Draws the exact-CAD panel: what is picked, what can be picked, and what can be done with it. */
import { isMeshLike } from "../../core/model/cad-schema.ts";
import type { Bodies, Body, CadResult } from "../../core/model/types.ts";
import { button, byId, make, select } from "../../core/platform/elements.ts";
import { raise } from "../../core/platform/page-events.ts";
import type { PickMode } from "../../editor/tools-interface.ts";
import type { FeatureKind } from "./feature-dialog.ts";
import type { PickedPart } from "./panel-context.ts";

export interface PanelState {
  readonly body: Body | undefined;
  readonly bodies: Bodies;
  readonly mode: PickMode;
  readonly edges: ReadonlySet<number>;
  readonly picked: PickedPart | undefined;
  readonly isBusy: boolean;
}

export interface PanelActions {
  chooseMode(mode: PickMode): void;
  chooseFace(index: number | undefined): void;
  toggleEdge(index: number): void;
  openEdges(kind: "fillet" | "chamfer"): void;
  openFeature(kind: FeatureKind): void;
  openBoolean(): void;
}

/** More would make a list that nobody reads; every edge can be picked on the model. */
const LISTED_EDGES = 150;

export function setupPanelView(actions: PanelActions): { show(state: PanelState): void } {
  const modes = [...byId("cad-panel").querySelectorAll<HTMLButtonElement>("[data-pick-mode]")];
  const faces = select("cad-faces");
  const edgeList = byId("cad-edge-list");
  /** What the lists show; they are filled anew for another result only, so that a keyboard can walk through them. */
  let listed: CadResult | undefined | null = null;

  for (const each of modes) {
    each.onclick = () => {
      const mode = each.dataset.pickMode as PickMode;
      actions.chooseMode(mode);
      // Faces and edges are picked on the model, which the phone's sheet must not cover then.
      if (mode !== "body") raise("trelmo:mobile-panel", { panel: "tools", open: false });
    };
  }
  faces.onchange = () => actions.chooseFace(faces.value ? Number(faces.value) : undefined);
  edgeList.onchange = ({ target }) => actions.toggleEdge(Number((target as HTMLInputElement).value));
  button("cad-fillet").onclick = () => actions.openEdges("fillet");
  button("cad-chamfer").onclick = () => actions.openEdges("chamfer");
  button("cad-sketch-face").onclick = () => actions.openFeature("add");
  button("cad-pocket").onclick = () => actions.openFeature("cut");
  button("cad-hole-face").onclick = () => actions.openFeature("hole");
  button("cad-text-face").onclick = () => actions.openFeature("text");
  button("cad-boolean").onclick = actions.openBoolean;

  function fillLists(result: CadResult | undefined) {
    const empty = result ? "Vyber plochu v modelu nebo v seznamu" : "Nejdřív zvol režim Plocha";
    const names = result?.faces.map(
      ({ index, normal }) => new Option(`Plocha ${index + 1} · ${normal ? "rovinná" : "zakřivená"}`, String(index)),
    );
    faces.replaceChildren(new Option(empty, ""), ...(names ?? []));
    edgeList.replaceChildren(
      ...(result?.edges.slice(0, LISTED_EDGES) ?? []).map(({ index, type, length }) => {
        const row = make("label", "check");
        const box = Object.assign(make("input"), { type: "checkbox", value: String(index) });
        const kind = type === "LINE" ? "přímá" : "křivka";
        row.append(box, make("span", "", `Hrana ${index + 1} · ${kind} · ${length.toFixed(1)} mm`));
        return row;
      }),
    );
  }

  function show({ body, bodies, mode, edges, picked, isBusy }: PanelState) {
    const isMesh = isMeshLike(body);
    byId("cad-panel").hidden = !body || isMesh;
    for (const each of modes) {
      each.ariaPressed = String(each.dataset.pickMode === mode);
      each.disabled = isBusy || !body;
    }
    const result = picked?.result;
    if (result !== listed) fillLists(result);
    listed = result;
    const face = picked?.face;
    faces.value = face ? String(face.index) : "";
    faces.disabled = isBusy || !result;
    for (const box of edgeList.querySelectorAll("input")) {
      box.checked = edges.has(Number(box.value));
      box.disabled = isBusy;
    }

    button("cad-boolean").disabled = isBusy || bodies.filter((each) => !isMeshLike(each)).length < 2;
    for (const id of ["cad-sketch-face", "cad-pocket", "cad-hole-face"]) button(id).disabled = isBusy || !face?.normal;
    for (const id of ["cad-fillet", "cad-chamfer"]) button(id).disabled = isBusy || !edges.size;
    byId("cad-edge-count").textContent = String(edges.size);
    byId("cad-selection").textContent = selectionText(picked);
    byId("cad-metrics").textContent = result
      ? `Objem ${result.volume.toFixed(1)} mm³ · ${result.faces.length} ploch · ${result.solidCount} samostatných částí`
      : "";
    const isPreset = body?.type === "preset";
    raise("trelmo:selection", {
      mode,
      edges: edges.size,
      face: !!face,
      body: !!body,
      busy: isBusy,
      mesh: isMesh,
      params: isPreset,
      parametric: isPreset,
      exact: body?.type === "cad",
      resizable: !!body && body.type !== "cad" && !isPreset,
    });
  }
  return { show };
}

function selectionText(picked: PickedPart | undefined): string {
  const { face, edges = [] } = picked ?? {};
  if (edges.length) return `Vybráno hran: ${edges.length}`;
  if (!face) return "Plochu nebo hranu vyber klepnutím. Pro snadnější výběr můžeš použít seznam.";
  const state = face.normal ? "připravená pro skicu" : "skicu lze založit na rovinné ploše";
  return `Plocha ${face.index + 1} · ${state}`;
}
