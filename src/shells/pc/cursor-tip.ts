/** A mouse that rests on the model is told what it can do there, and one that has to wait for the model, why. */
import "./cursor-tip.css";
import { keyText } from "../../core/platform/command-keys.ts";
import { define } from "../../core/platform/commands.ts";
import { byId, make } from "../../core/platform/elements.ts";
import { DEVICE_SETTINGS } from "../../core/platform/kept-by-device.ts";
import { readSetting, writeSetting } from "../../core/platform/key-value.ts";
import { isPcEditor } from "../../core/platform/pc-layout.ts";
import { toast } from "../../core/platform/toast.ts";
import type { Editor, EditorState } from "../../editor/editor-interface.ts";
import { isFloatingOpen } from "./floating-panels.ts";

const REST_MS = 900;

type Place = Pick<MouseEvent, "clientX" | "clientY">;

export interface CursorTip {
  /** Keeps a text at this place of the window until it is told to take it away. */
  hold(text: string, at: Place): void;
  release(): void;
}

export function setupCursorTip(editor: Editor): CursorTip {
  const view = byId("viewport");
  const tip = byId("pc-cursor-tip");
  let isOn = readSetting(DEVICE_SETTINGS.cursorTips) !== "0";
  let isHeld = false;
  let waiting: ReturnType<typeof setTimeout> | undefined;

  function hide(): void {
    clearTimeout(waiting);
    if (!isHeld) tip.hidden = true;
  }

  function write(texts: readonly string[]): void {
    tip.replaceChildren(...texts.map((text, i) => (i % 2 ? make("b", "", text) : text)));
  }

  function show(texts: readonly string[], { clientX, clientY }: Place): void {
    write(texts);
    const { left, top, width, height } = view.getBoundingClientRect();
    tip.style.left = `${Math.min(clientX - left + 18, width - 270)}px`;
    tip.style.top = `${Math.min(clientY - top + 20, height - 60)}px`;
    tip.hidden = false;
  }

  function advise(at: Place): void {
    if (isHeld || !isPcEditor() || isFloatingOpen() || document.querySelector("dialog[open]")) return;
    show(tipText(editor.state()), at);
  }

  view.addEventListener("pointermove", (event) => {
    hide();
    if (isOn && isPcEditor() && !event.buttons && event.target instanceof HTMLCanvasElement) {
      waiting = setTimeout(advise, REST_MS, event);
    }
  });
  view.addEventListener("pointerleave", hide);
  view.addEventListener("pointerdown", hide, { capture: true });
  // A key may change what the resting mouse can do.
  editor.follow((state) => {
    if (!tip.hidden && !isHeld) write(tipText(state));
  });
  define("tips", {
    isOn: () => isOn,
    run() {
      isOn = !isOn;
      writeSetting(DEVICE_SETTINGS.cursorTips, isOn ? "1" : "0");
      toast(isOn ? "Bubliny s nápovědou zapnuty." : "Bubliny s nápovědou vypnuty.");
    },
  });

  return {
    hold(text, at) {
      isHeld = true;
      show([text], at);
    },
    release() {
      if (!isHeld) return;
      isHeld = false;
      hide();
    },
  };
}

/** Plain and bold pieces in turn, a plain one first. */
function tipText({ body, mode, face, tool }: EditorState): readonly string[] {
  if (!body) return ["", "Klikni", " na díl, nebo přidej nový: ", keyText("addPart")];
  if (mode === "face" && face) {
    return ["Plocha vybraná → ", "vpravo", " zvol, co s ní (díra, text, barva). ", "Esc", " = zpět"];
  }
  if (mode === "face") return ["", "Klikni", " na plochu dílu. ", "Esc", " = zpět na díl"];
  if (mode === "edge") return ["", "Klikni", " na hrany (Shift přidá další) → vpravo Zaoblit / Srazit"];
  return tool === "select"
    ? ["", "Dvojklik", " na díl vybere plochu · ", keyText("translate"), " = posun"]
    : TOOL_TIPS[tool];
}

const TOOL_TIPS: Record<Exclude<EditorState["tool"], "select">, readonly string[]> = {
  translate: ["", "Chyť díl", " a táhni po podložce · ", "dvojklik", " = vybrat plochu"],
  rotate: ["", "Táhni kroužek", " kolem dílu · ", "dvojklik", " = vybrat plochu"],
  scale: ["", "Táhni kostičku", " na šipce · přesně vpravo v Rozměrech"],
};
