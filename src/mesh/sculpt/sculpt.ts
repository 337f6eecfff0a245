/** Shaping a part with brushes, like clay. The project changes only when the result is applied. */
import "../workbench.css";
import "./sculpt.css";
import type { SculptSymmetry } from "../../core/geometry/sculpt-brushes.ts";
import { MAX_SCULPT_TRIANGLES } from "../../core/geometry/sculpt-limits.ts";
import { czechNumber } from "../../core/model/numbers.ts";
import { attemptNow } from "../../core/platform/attempt.ts";
import { openDialog, trelmoAsk } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, input, select, showFill, showText } from "../../core/platform/elements.ts";
import { keysOf } from "../../core/platform/keys.ts";
import { hasMouse } from "../../core/platform/pc-layout.ts";
import { createWorkbench, type InProject } from "../../core/store/workbench.ts";
import type { SculptHost, SculptTool } from "../../editor/tools-interface.ts";
import { outdated, workedPart } from "../worked-part.ts";
import { createSculptWorkspace, type HandTool, type SculptWorkspace } from "./sculpt-workspace.ts";
import { packedSculpture } from "./sculpture.ts";
import { radiusRange } from "./stroke-rules.ts";

const brushHelp = () =>
  hasMouse()
    ? "Levé tlačítko = štětec · pravé = otáčení · kolečko = zoom."
    : "1 prst = štětec · 2 prsty kdykoli = otáčení a zoom.";
const HELP: Partial<Record<HandTool, string>> = {
  grab: "Chytni místo na modelu a táhni — vytáhne křídlo, příď nebo tvar v prostoru.",
  trim: "Táhni přímku přes model — část nad/vpravo od čáry se na rovno seřízne.",
};

export function setupSculpt(host: SculptHost & InProject) {
  const { getPart, commit, toast, getSettings } = host;
  const box = dialog("sculpt-dialog");
  const radius = input("sculpt-radius");
  const strength = input("sculpt-strength");
  const symmetry = select("sculpt-symmetry");
  const mirror = input("sculpt-mirror");
  const look = select("sculpt-matcap");
  const settings = byId("sculpt-tool-menu");
  const tools = box.querySelectorAll<HTMLButtonElement>("[data-sculpt-tool]");
  const bench = createWorkbench({ ...packedSculpture, outdated });
  let workspace: SculptWorkspace | undefined;
  let isNewPart = false;

  async function open(starter: boolean, wanted: SculptTool = "settings") {
    if (box.open) return;
    const part = getPart(starter);
    if (!part) return;
    const piece = workedPart("sculpt", host, part);
    const left = await bench.take(piece);
    if (box.open) return;
    attemptNow(() => {
      const { sculptSymmetry, sculptMatcap } = getSettings();
      symmetry.value = sculptSymmetry;
      mirror.checked = sculptSymmetry === "x";
      look.value = sculptMatcap;
      isNewPart = part.newPart;
      const hand = {
        options: () => ({
          radius: radius.valueAsNumber,
          strength: strength.valueAsNumber / 100,
          symmetry: symmetry.value as SculptSymmetry,
        }),
        hasFreeOrbit: () => getSettings().sculptVelnoNav,
        refresh() {
          refresh();
          bench.changed();
        },
      };
      const opened = createSculptWorkspace(part, hand, left);
      workspace = opened;
      bench.begin(piece, () => (opened.hasEdits() ? opened.sculpture() : undefined));
      opened.setLook(look.value);
      byId("sculpt-title").textContent = part.body.name;
      setRadius(opened.extent);
      strength.value = "45";
      showValues();
      const isTool = wanted !== "settings" && wanted !== "starter";
      setTool(isTool ? wanted : "raise");
      // Beside a PC's model there is room for them.
      showSettings(starter || !isTool || hasMouse());
      showError("");
      refresh();
      openDialog(box);
      opened.showAll();
    }, toast);
  }

  /** Whatever is neither applied nor given up stays for the next time, however the dialog was closed. */
  function close() {
    workspace?.dispose();
    workspace = undefined;
    if (bench.leave()) toast("Rozdělané úpravy najdeš při dalším otevření.");
    box.close();
  }

  /** A running stroke refuses everything else; other refusals stand in the dialog, where the person looks. */
  function tryTo(act: (workspace: SculptWorkspace) => unknown) {
    const opened = workspace;
    if (!opened || opened.isSculpting()) return;
    showError("");
    attemptNow(() => act(opened), showError);
    refresh();
    bench.changed();
  }

  function refresh() {
    if (!workspace) return;
    const isBusy = workspace.isSculpting();
    button("sculpt-undo").disabled = isBusy || !workspace.canUndo();
    button("sculpt-redo").disabled = isBusy || !workspace.canRedo();
    button("sculpt-apply").disabled = isBusy || !(isNewPart || workspace.hasEdits());
    button("sculpt-subdivide").disabled = isBusy || 4 * workspace.triangles() > MAX_SCULPT_TRIANGLES;
    byId("sculpt-tri-count").textContent = `${czechNumber(workspace.triangles())} △`;
  }

  function setTool(tool: HandTool) {
    if (!workspace || workspace.isSculpting()) return;
    workspace.setTool(tool);
    for (const each of tools) each.ariaPressed = String(each.dataset.sculptTool === tool);
    byId("sculpt-help").textContent = HELP[tool] ?? brushHelp();
  }

  function setRadius(extent: number) {
    const { min, max, step, value } = radiusRange(extent);
    radius.min = String(min);
    radius.max = String(max);
    radius.step = String(step);
    radius.value = String(value);
  }

  function showValues() {
    byId("sculpt-radius-value").textContent = `${radius.value} mm`;
    byId("sculpt-strength-value").textContent = `${strength.value} %`;
    for (const slider of [radius, strength]) showFill(slider);
  }

  function showSettings(shown: boolean) {
    settings.hidden = !shown;
    button("sculpt-tool-toggle").ariaExpanded = String(shown);
  }

  for (const each of tools) each.onclick = () => setTool(each.dataset.sculptTool as HandTool);
  radius.oninput = strength.oninput = showValues;
  symmetry.onchange = () => {
    mirror.checked = symmetry.value === "x";
  };
  mirror.onchange = () => {
    symmetry.value = mirror.checked ? "x" : "none";
  };
  look.onchange = () => workspace?.setLook(look.value);
  button("sculpt-tool-toggle").onclick = () => showSettings(Boolean(settings.hidden));
  const undo = () => tryTo((opened) => opened.undo());
  const redo = () => tryTo((opened) => opened.redo());
  button("sculpt-undo").onclick = undo;
  button("sculpt-redo").onclick = redo;
  button("sculpt-subdivide").onclick = () =>
    tryTo(({ refine, triangles }) => {
      refine();
      toast(`Síť zjemněna na ${czechNumber(triangles())} trojúhelníků`);
    });
  button("sculpt-apply").onclick = () =>
    tryTo(async ({ result }) => {
      if (!(await commit(result(), { newPart: isNewPart }))) return;
      bench.end(host.saved());
      close();
    });
  button("sculpt-cancel").onclick = async () => {
    if (workspace?.hasEdits() && !(await trelmoAsk("Zahodit úpravy povrchu?", "", "Zahodit"))) return;
    bench.end();
    close();
  };
  box.onkeydown = (event) => {
    const step = new Map([
      ["mod+z", undo],
      ["mod+shift+z", redo],
      ["mod+y", redo],
    ]).get(keysOf(event));
    if (!step) return;
    event.preventDefault();
    if (!workspace?.drop()) step();
  };
  box.onclose = () => {
    if (!box.open) close();
  };
  return { open };
}

const showError = (text: string) => showText("sculpt-error", text);
