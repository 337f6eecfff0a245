/** Tells the rest of the app what is true in the editor, once for everything that changed in a turn. */
import { sameDocument } from "../../core/model/same-document.ts";
import { commandsChanged } from "../../core/platform/commands.ts";
import { on } from "../../core/platform/page-events.ts";
import type { EditorContext } from "../editor-context.ts";
import type { EditorState, GizmoState, ViewState } from "../editor-interface.ts";
import { sizeText } from "../state/display-units.ts";
import { EMPTY_STATE } from "../state/empty-state.ts";
import type { SelectionState } from "../tools-interface.ts";

interface StateTeller {
  current(): EditorState;
  /** Calls `draw` whenever a part of the state has changed. */
  follow(draw: (state: EditorState) => void): void;
  /** Something may have changed. */
  changed(): void;
}

export function createStateTeller(
  ctx: EditorContext,
  gizmo: () => GizmoState,
  view: () => ViewState,
  is3D: () => boolean,
): StateTeller {
  const followers: ((state: EditorState) => void)[] = [];
  let selection: Omit<SelectionState, "body"> = EMPTY_STATE;
  let measured = "";
  let told: EditorState | undefined;
  let isWaiting = false;

  function current(): EditorState {
    const body = ctx.store.current();
    const { unit } = ctx.settings();
    return {
      ...selection,
      body,
      bodyCount: ctx.store.bodies().length,
      size: body ? sizeText(body.size, ctx.settings()) : "",
      unit,
      ...gizmo(),
      surfaceTool: ctx.surfaceMode.active()?.name,
      measured,
      is3D: is3D(),
      view: view(),
    };
  }
  function tell(): void {
    isWaiting = false;
    const next = current();
    if (told && hasSameFields(told, next)) return;
    told = next;
    for (const draw of followers) draw(next);
  }
  function changed(): void {
    commandsChanged();
    if (!isWaiting) queueMicrotask(tell);
    isWaiting = true;
  }

  on("trelmo:selection", (next) => {
    selection = next;
    changed();
  });
  on("trelmo:measure-status", (text) => {
    measured = text;
    changed();
  });
  on("trelmo:view-state", changed);
  return { current, follow: (draw) => void followers.push(draw), changed };
}

/** Parts are compared as records: one that has changed is another one. */
function hasSameFields({ view, ...one }: EditorState, { view: otherView, ...other }: EditorState): boolean {
  const keys = Object.keys(other) as (keyof typeof other)[];
  return keys.every((key) => one[key] === other[key]) && sameDocument(view, otherView);
}
