/** Two trials for an assembly: which parts overlap, and whether the selected one can turn on a hinge without hitting the others. */
import "./assembly.css";
import { czechNumber } from "../../core/model/numbers.ts";
import { counted } from "../../core/model/phrases.ts";
import type { Bodies, Body } from "../../core/model/types.ts";
import { define } from "../../core/platform/commands.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, input, make, onPress, select, showFill } from "../../core/platform/elements.ts";
import { on } from "../../core/platform/page-events.ts";
import type { BodyPoses } from "../../editor/editor-interface.ts";
import { failureText } from "../kernel-texts.ts";
import { createShownKernel } from "../shown-kernel.ts";
import {
  type Collision,
  type CollisionResult,
  findCollisions,
  isMeasured,
  rememberingVolumes,
  unmeasured,
} from "./collisions.ts";
import { type HingePlace, turnedOnHinge } from "./hinge.ts";

declare module "../../core/platform/page-events.ts" {
  interface PageEvents {
    "trelmo:collisions": undefined;
    "trelmo:motion": undefined;
  }
}

interface AssemblyHost {
  readonly editor: BodyPoses & { bodiesSnapshot(): Bodies; selectedId(): string | undefined };
  toast(text: string): void;
}

const SWEEP_STEP = 15;

export function setupAssembly({ editor, toast }: AssemblyHost): void {
  const kernel = createShownKernel("#collision-dialog, #motion-dialog");
  const volumeOf = rememberingVolumes(kernel.volume);
  const checkCollisions = setupCollisions(volumeOf);
  const checkAll = () => void checkCollisions(editor.bodiesSnapshot());
  on("trelmo:collisions", checkAll);
  define("collisions", { run: checkAll });
  setupMotion({ editor, toast }, volumeOf, checkCollisions);
}

type CheckCollisions = (bodies: Bodies, title?: string) => Promise<void>;
type Volumes = ReturnType<typeof rememberingVolumes>;

function setupCollisions(volumeOf: Volumes): CheckCollisions {
  const box = dialog("collision-dialog");
  const info = byId("collision-info");
  const list = byId("collision-list");
  /** Nobody waits for the result of a check whose dialog was closed. */
  let check = new AbortController();
  box.onclose = () => {
    if (!box.open) check.abort();
  };

  return async (bodies, title = "") => {
    if (box.open) return;
    check.abort();
    check = new AbortController();
    const { signal } = check;
    list.replaceChildren();
    info.textContent = "Počítám překryvy dílů…";
    openDialog(box);
    try {
      const progress = (done: number, count: number) => {
        if (!signal.aborted) info.textContent = `Počítám překryvy dílů… ${done} / ${count}`;
      };
      const result = await findCollisions(bodies, volumeOf, { signal, progress });
      if (signal.aborted) return;
      const note = unmeasuredNote(bodies);
      showTexts(info, [title, verdict(result, note), note]);
      list.replaceChildren(...result.hits.map(listItem));
    } catch (error) {
      if (!signal.aborted) info.textContent = failureText(error, (reason) => `Kontrola se nepovedla: ${reason}`);
    }
  };
}

/** There is no ✓ while some parts can't be measured. */
function verdict({ hits, checked }: CollisionResult, unmeasuredNote: string): string {
  if (hits.length) return counted(hits.length, "overlap");
  if (unmeasuredNote) return checked ? "Změřené díly se nepřekrývají." : "";
  return checked ? "✓ Žádné díly se nepřekrývají." : "Žádné díly nejsou u sebe, není co kontrolovat.";
}

function unmeasuredNote(bodies: Bodies): string {
  const count = unmeasured(bodies);
  return count ? `(Nejde přesně zkontrolovat díly ze sítě, s modifikátory a se zrcadlem: ${count}.)` : "";
}

/** Sentences that are translated one by one. */
function showTexts(line: HTMLElement, texts: readonly string[]) {
  line.replaceChildren(...texts.filter(Boolean).flatMap((text, i) => [i ? " " : "", make("span", "", text)]));
}

function listItem({ a, b, overlap }: Collision): HTMLElement {
  const names = make("b", "", `${a.name} × ${b.name}`);
  names.translate = false;
  const item = make("li");
  item.append(names, make("span", "", `: překryv ${czechNumber(overlap, 1)} mm³`));
  return item;
}

function setupMotion({ editor, toast }: AssemblyHost, volumeOf: Volumes, checkCollisions: CheckCollisions) {
  const box = dialog("motion-dialog");
  const axis = select("motion-axis");
  const pivot = select("motion-pivot");
  const angle = input("motion-angle");
  const status = byId("motion-status");
  /** The part on trial, as it stands in the model. */
  let moving: Body | undefined;
  let sweep = new AbortController();

  const posed = (body: Body) =>
    turnedOnHinge(body, "xyz".indexOf(axis.value), pivot.value as HingePlace, angle.valueAsNumber);

  function preview() {
    byId("motion-angle-shown").textContent = `${angle.value}°`;
    showFill(angle);
    if (!moving) return;
    const { id, pos, rot } = posed(moving);
    editor.previewPose(id, pos, rot);
  }
  function turnTo(degrees: number) {
    angle.value = String(degrees);
    preview();
  }

  /** The model with the part on trial where it is shown now. */
  const assembly = (part: Body) => editor.bodiesSnapshot().map((body) => (body.id === part.id ? part : body));

  function open() {
    const id = editor.selectedId();
    moving = editor.bodiesSnapshot().find((body) => body.id === id);
    if (!moving) {
      toast("Nejdřív vyber díl, který se má hýbat.");
      return;
    }
    status.textContent = "";
    openDialog(box);
    document.body.classList.add("motion-open");
    turnTo(0);
  }

  async function tryWholeRange(body: Body, signal: AbortSignal) {
    if (!isMeasured(body)) {
      status.textContent = "Tenhle díl nejde přesně zkontrolovat, takže se neví, jestli naráží.";
      return;
    }
    const bad: number[] = [];
    let movesFreely = false;
    for (let degrees = -180; degrees <= 180; degrees += SWEEP_STEP) {
      status.textContent = `Zkouším úhel ${degrees}°…`;
      turnTo(degrees);
      const part = posed(body);
      const { hits } = await findCollisions(assembly(part), volumeOf, { with: part, signal });
      signal.throwIfAborted();
      if (hits.length) bad.push(degrees);
      else movesFreely = true;
    }
    const places = bad.map((degrees) => `${degrees}°`).join(", ");
    const bodies = editor.bodiesSnapshot();
    const note = unmeasuredNote(bodies);
    let result = "✓ Díl se v celém rozsahu hýbe bez nárazu.";
    if (note) result = bodies.filter(isMeasured).length > 1 ? "Do změřených dílů nenaráží." : "";
    if (bad.length) result = movesFreely ? `Naráží při úhlech: ${places}.` : "Naráží při každém úhlu.";
    showTexts(status, [result, `Zkoušeno po ${SWEEP_STEP}°.`, note]);
  }

  axis.onchange = pivot.onchange = angle.oninput = preview;
  onPress("motion-sweep", async () => {
    if (!moving) return;
    sweep = new AbortController();
    const { signal } = sweep;
    try {
      await tryWholeRange(moving, signal);
    } catch (error) {
      if (!signal.aborted) status.textContent = failureText(error, (reason) => `Nepovedlo se: ${reason}`);
    }
    if (!signal.aborted) turnTo(0);
  });
  button("motion-check").onclick = () => {
    if (moving) void checkCollisions(assembly(posed(moving)), `Při úhlu ${angle.value}°:`);
  };
  button("motion-keep").onclick = () => {
    if (!moving) return;
    const { id, pos, rot } = posed(moving);
    moving = undefined;
    editor.setPose(id, pos, rot);
    box.close();
    toast("Díl ponechán v nové poloze (Ctrl+Z vrátí).");
  };
  box.onclose = () => {
    if (box.open) return;
    document.body.classList.remove("motion-open");
    sweep.abort();
    if (moving) editor.endPreview(moving.id);
    moving = undefined;
  };
  on("trelmo:motion", open);
  define("motion", { run: open });
}
