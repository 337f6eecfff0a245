/** Joins another part to the selected one, or subtracts it. */
import { isMeshLike, worldRecipe } from "../../core/model/cad-schema.ts";
import { isReshaped } from "../../core/model/exact-surface.ts";
import { refuseLocked } from "../../core/model/parts.ts";
import type { Body, RecipeNode } from "../../core/model/types.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import { byId, dialog, input, onSubmit, select } from "../../core/platform/elements.ts";
import { mergedMoves } from "../recipe-frames.ts";
import type { PanelContext } from "./panel-context.ts";

/** The moves of a long history are merged now: later, expressions may be bound to those of a tool. */
const toolRecipe = (tool: Body): RecipeNode =>
  tool.type === "cad" ? mergedMoves(worldRecipe(tool)) : worldRecipe(tool);

export function setupBooleanDialog({ host, ...panel }: PanelContext): () => void {
  const box = dialog("cad-boolean-dialog");
  const tools = select("cad-tool");
  const operation = select("cad-boolean-op");

  /** False when the person would rather keep what the exact solids of the two know nothing of. */
  async function agrees(body: Body, tool: Body): Promise<boolean> {
    if (!(await panel.agrees(body))) return false;
    // The mirror image of a part gets that of the tool.
    if (!isReshaped(tool) && (!tool.mirrorX || body.mirrorX)) return true;
    const text = "Druhé těleso se použije jen ve svém základním tvaru: bez zúžení, živých modifikátorů a zrcadla.";
    return host.ask("Pokračovat bez modifikátorů?", text, "Pokračovat");
  }

  async function submit() {
    const body = host.current();
    const tool = host.getBodies().find(({ id }) => id === tools.value);
    if (!body || !tool) return;
    const used = input("cad-keep-tool").checked ? undefined : tool;
    if (used) refuseLocked(used);
    const op = operation.value === "cut" ? "cut" : "union";
    const step: RecipeNode = { kind: "boolean", op, left: worldRecipe(body), right: toolRecipe(tool) };
    if (!(await agrees(body, tool))) return;
    const result = await panel.solve(body, step, { box });
    if (!result) return;
    box.close();
    panel.apply(body, result, used);
    host.toast(op === "union" ? "Tělesa spojena do jednoho dílu." : "Těleso odečteno od vybraného dílu.");
  }

  onSubmit("cad-boolean-form", () => panel.attempt(submit));

  return () => {
    const body = host.current();
    if (!body) return;
    byId("cad-target-name").textContent = body.name;
    const others = host.getBodies().filter((other) => other !== body && !isMeshLike(other));
    tools.replaceChildren(...others.map(({ name, id }) => new Option(name, id)));
    // Parts that lie apart can't be joined, nor can one be cut out of the other.
    tools.value = (others.find((other) => host.touch(body, other)) ?? others[0])?.id ?? "";
    panel.showError("");
    openDialog(box);
  };
}
