/** The clearance test: a print that shows which clearance this printer needs. */
import { binaryStl } from "../../core/geometry/binary-stl.ts";
import { sentenceOf } from "../../core/model/refusal.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, input } from "../../core/platform/elements.ts";
import { download } from "../../core/platform/files.ts";
import { beginWork } from "../../core/session/typed-work.ts";
import { buildToleranceTest, type LoadLettering, type ToleranceTest } from "./build-tolerance-test.ts";
import { clearanceSteps } from "./clearance-steps.ts";

export interface ToleranceTestHost {
  loadLettering: LoadLettering;
  toast(text: string): void;
}

/** Returns what opens its dialog. */
export function setupToleranceTest({ toast, loadLettering }: ToleranceTestHost): () => void {
  const box = dialog("tolerance-dialog");
  const form = byId("tolerance-form", HTMLFormElement);
  const save = button("tolerance-save");
  const say = (text: string) => {
    byId("tolerance-status").textContent = text;
  };
  let isBuilding = false;
  const numberIn = (name: string) => input(`tolerance-${name}`).valueAsNumber;
  const read = (): ToleranceTest => ({
    diameter: numberIn("diameter"),
    height: numberIn("height"),
    from: numberIn("from"),
    to: numberIn("to"),
    step: numberIn("step"),
  });

  function showSteps() {
    if (isBuilding) return;
    const { from, to, step } = read();
    try {
      const steps = clearanceSteps(from, to, step).map((clearance) => clearance.toFixed(2));
      say(`Vůle na stranu: ${steps.join(" · ")} mm`);
      save.disabled = false;
    } catch (error) {
      say(sentenceOf(error));
      save.disabled = true;
    }
  }

  form.oninput = showSteps;
  form.onsubmit = async (event) => {
    event.preventDefault();
    const test = read();
    const finish = beginWork(box);
    save.disabled = isBuilding = true;
    say("Generuji vzorek…");
    try {
      const { positions, triangles, size } = await buildToleranceTest(test, loadLettering);
      download(binaryStl([positions]), `Zkouska-vuli-${test.diameter}mm.stl`, "model/stl");
      finish();
      say(`Staženo: ${triangles} trojúhelníků · ${size.map(Math.round).join(" × ")} mm.`);
      toast("Vzorek vůlí stažen jako STL.");
    } catch (error) {
      say(sentenceOf(error));
    } finally {
      save.disabled = isBuilding = false;
    }
  };
  showSteps();
  return () => openDialog(box);
}
