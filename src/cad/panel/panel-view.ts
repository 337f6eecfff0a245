/** Draws the exact-CAD panel: what is picked, what can be picked, and what can be done with it. */

import { isMeshLike } from "../../core/model/cad-schema.ts";
import { counted } from "../../core/model/phrases.ts";
import type { Bodies, Body, CadResult } from "../../core/model/types.ts";
import { define } from "../../core/platform/commands.ts";
import { byId, make, select } from "../../core/platform/elements.ts";
import { raise } from "../../core/platform/page-events.ts";
import { toast } from "../../core/platform/toast.ts";
import type { PickMode } from "../../editor/tools-interface.ts";
import type { FeatureKind } from "./feature-dialog.ts";
import type { PickedPart } from "./panel-context.ts";

interface PanelState {
  readonly body: Body | undefined;
  readonly bodies: Bodies;
  readonly mode: PickMode;
  readonly edges: ReadonlySet<number>;
  readonly picked: PickedPart | undefined;
  readonly isBusy: boolean;
}

interface PanelActions {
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
  const faces = select("cad-faces");
  const edgeList = byId("cad-edge-list");
  /** What the lists show; they are filled anew for another result only, so that a keyboard can walk through them. */
  let listed: CadResult | undefined | null = null;
  let shown: PanelState | undefined;

  /** Only an exact part's own faces and edges are picked in the view; everything else is picked in the mesh editor. */
  function pick(mode: "face" | "edge"): void {
    if (isMeshLike(shown?.body)) {
      raise("trelmo:mesh-edit", { mode });
      return;
    }
    actions.chooseMode(mode);
    // They are picked on the model, which the phone's sheet must not cover then.
    raise("trelmo:mobile-panel", { panel: "tools", open: false });
  }
  const isPicking = (mode: PickMode) => () => Boolean(shown?.body) && shown?.mode === mode;
  define("pickBody", { isOn: isPicking("body"), run: () => actions.chooseMode("body") });
  define("pickFace", { isOn: isPicking("face"), run: () => pick("face") });
  define("pickEdge", { isOn: isPicking("edge"), run: () => pick("edge") });
  faces.onchange = () => actions.chooseFace(faces.value ? Number(faces.value) : undefined);
  edgeList.onchange = ({ target }) => actions.toggleEdge(Number((target as HTMLInputElement).value));

  const hasEdges = () => Boolean(shown?.edges.size);
  define("fillet", { isPossible: hasEdges, run: () => actions.openEdges("fillet") });
  define("chamfer", { isPossible: hasEdges, run: () => actions.openEdges("chamfer") });
  const hasFlatFace = () => Boolean(shown?.picked?.face?.normal);
  define("sketchOnFace", { isPossible: hasFlatFace, run: () => actions.openFeature("add") });
  define("pocket", { isPossible: hasFlatFace, run: () => actions.openFeature("cut") });
  define("holeInFace", { isPossible: hasFlatFace, run: () => actions.openFeature("hole") });
  define("textOnFace", { run: writeOnFace });
  define("combine", {
    isPossible: () => (shown?.bodies.filter((each) => !isMeshLike(each)).length ?? 0) > 1,
    run: actions.openBoolean,
  });

  function writeOnFace(): void {
    if (isMeshLike(shown?.body)) {
      toast("Text jde na přesné CAD díly. U sítě použij Úpravu sítě.");
      return;
    }
    if (shown?.picked?.face) {
      actions.openFeature("text");
      return;
    }
    if (shown?.mode !== "face") pick("face");
    toast("Klikni na plochu, na kterou chceš text, a pak na „Text na plochu“.");
  }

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

  function show(state: PanelState) {
    shown = state;
    const { body, mode, edges, picked, isBusy } = state;
    const isMesh = isMeshLike(body);
    byId("cad-panel").hidden = !body || isMesh;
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

    byId("cad-edge-count").textContent = String(edges.size);
    byId("cad-selection").textContent = selectionText(picked);
    byId("cad-metrics").textContent = result
      ? `Objem ${result.volume.toFixed(1)} mm³ · ${counted(result.faces.length, "face")} · ${counted(result.solidCount, "pieceOfSolid")}`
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
