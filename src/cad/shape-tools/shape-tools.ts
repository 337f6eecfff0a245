/** Three small dialogs: a part that leads from one outline to another, and hollowing and tapering the selected part. */
import "./shape-tools.css";
import { newCadBody, validRecipe } from "../../core/model/cad-schema.ts";
import type { Bodies, LoftSection, RecipeNode } from "../../core/model/types.ts";
import { attempt } from "../../core/platform/attempt.ts";
import { define } from "../../core/platform/commands.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import { byId, dialog, input, onSubmit, select } from "../../core/platform/elements.ts";
import { inLanguage } from "../../core/platform/i18n.ts";
import { on } from "../../core/platform/page-events.ts";
import { typingIsDone } from "../../core/session/typed-work.ts";
import type { ExactOperations } from "../../editor/editor-interface.ts";
import { createShownKernel } from "../shown-kernel.ts";
import { typeTogether } from "../typed-together.ts";

declare module "../../core/platform/page-events.ts" {
  interface PageEvents {
    "trelmo:loft": undefined;
    /** Hollows the selected part; its picked face stays open. */
    "trelmo:shell": undefined;
    /** Tilts the sides that stand on the picked face. */
    "trelmo:draft": undefined;
  }
}

interface ShapeToolsHost {
  readonly editor: Pick<ExactOperations, "shellSelected" | "draftSelected" | "cadFaceIndex">;
  toast(text: string): void;
  /** Asked before the computing; the returned function refuses the parts when another project is open by then. */
  startInsert(): (parts: Bodies) => void;
}

export function setupShapeTools(host: ShapeToolsHost): void {
  const { editor } = host;
  setupLoft(host);
  const openShell = setupFaceTool(host, {
    name: "shell",
    size: input("shell-thickness"),
    wrongSize: "Tloušťka musí být 0,1 až 100 mm.",
    noFace: "Nejdřív vyber rovnou plochu, která má zůstat otevřená (dvojklik na díl nebo „Plocha“).",
    done: "Díl vydlabán. Tloušťku změníš v Historii úprav.",
    act: editor.shellSelected,
  });
  define("hollowFromFace", { run: openShell });
  const openDraft = setupFaceTool(host, {
    name: "draft",
    size: input("draft-angle"),
    wrongSize: "Úhel musí být 0,1 až 45°.",
    noFace: "Nejdřív vyber rovnou plochu, od které se úkos měří – třeba spodek dílu (dvojklik na díl nebo „Plocha“).",
    done: "Boky nakloněny. Úhel změníš v Historii úprav.",
    act: (angle) => editor.draftSelected(select("draft-direction").value === "in" ? -angle : angle),
  });
  define("draft", { run: openDraft });
}

function setupLoft({ startInsert, toast }: ShapeToolsHost) {
  const box = dialog("loft-dialog");
  const bottom = sectionFields("loft-bottom", { shape: "circle", w: 40, d: 40, n: 6 });
  const top = sectionFields("loft-top", { shape: "rect", w: 25, d: 25, n: 6 });
  const kernel = createShownKernel("#loft-dialog");

  onSubmit("loft-form", () => {
    const root: RecipeNode = {
      kind: "loft",
      bottom: bottom.read(),
      top: top.read(),
      height: input("loft-height").valueAsNumber,
    };
    if (!validRecipe(root)) {
      toast("Zkontroluj rozměry (0,5 až 1 000 mm, 3 až 24 stran).");
      return undefined;
    }
    const insert = startInsert();
    return attempt(async () => {
      const result = await kernel.analyze(root, { normalizeResult: true });
      insert([newCadBody({ name: inLanguage("Přechod"), color: "#4d8ada" }, result)]);
      // Also when it was left meanwhile.
      typingIsDone(box);
      box.close();
      toast("Přechod vytvořen.");
    });
  });
  const open = () => {
    for (const section of [bottom, top]) section.begin();
    openDialog(box);
  };
  on("trelmo:loft", open);
  define("loft", { run: open });
}

/** The fields of one outline; each opening of the dialog begins with what they hold. */
function sectionFields(id: string, start: Required<LoftSection>): { begin(): void; read(): LoftSection } {
  const group = byId(id, HTMLFieldSetElement);
  const field = (name: keyof LoftSection) => group.elements.namedItem(name) as HTMLInputElement;
  for (const [name, value] of Object.entries(start)) field(name as keyof LoftSection).value = String(value);
  const isPolygon = () => field("shape").value === "polygon";
  const update = () => {
    field("d").closest("label")!.hidden = isPolygon();
    field("n").closest("label")!.hidden = !isPolygon();
  };
  group.addEventListener("change", update);
  update();

  const sides = new Map((["w", "d"] as const).map((name) => [name as string, field(name)]));
  let wasRound = true;
  const together = typeTogether(sides, () => (wasRound && field("shape").value === "circle" ? [...sides.keys()] : []));
  return {
    begin() {
      together.forget();
      wasRound = field("w").value === field("d").value;
    },
    read() {
      const number = (name: keyof LoftSection) => field(name).valueAsNumber;
      return {
        shape: field("shape").value as LoftSection["shape"],
        w: number("w"),
        ...(isPolygon() ? { n: number("n") } : { d: number("d") }),
      };
    },
  };
}

interface FaceTool {
  readonly name: "shell" | "draft";
  readonly size: HTMLInputElement;
  readonly wrongSize: string;
  readonly noFace: string;
  readonly done: string;
  /** False when the part was not changed. */
  act(size: number): Promise<boolean>;
}

/** A dialog that asks for one number and changes the part at its picked face. Returns what opens it. */
function setupFaceTool({ editor, toast }: ShapeToolsHost, tool: FaceTool): () => void {
  const box = dialog(`${tool.name}-dialog`);
  onSubmit(`${tool.name}-form`, () => {
    const { size } = tool;
    if (!size.validity.valid) {
      toast(tool.wrongSize);
      return undefined;
    }
    return attempt(async () => {
      if (!(await tool.act(size.valueAsNumber))) return;
      box.close();
      toast(tool.done);
    });
  });
  const open = () => (editor.cadFaceIndex() === undefined ? toast(tool.noFace) : openDialog(box));
  on(`trelmo:${tool.name}`, open);
  return open;
}
