import { Refusal } from "../../core/model/refusal.ts";
import { createWorkerClient } from "../../core/platform/worker-requests.ts";
import { clearanceSteps } from "./clearance-steps.ts";
import type { Coupon, CouponRequest } from "./coupon.ts";

/** Loads what turns texts into outlines. */
export type LoadLettering = () => Promise<Pick<typeof import("../../cad/text-outline.ts"), "loadFont" | "textLoops">>;

/** Lengths are in millimetres; clearances are those on each side. */
export interface ToleranceTest {
  readonly diameter: number;
  readonly height: number;
  readonly from: number;
  readonly to: number;
  readonly step: number;
}

const LABEL_HEIGHT = 3.2;

const worker = createWorkerClient<CouponRequest, Coupon>(
  () => new Worker(new URL("./coupon-worker.ts", import.meta.url), { type: "module", name: "coupon" }),
  "Vzorek se nepodařilo vytvořit.",
  { rest: 0 },
);

export async function buildToleranceTest(test: ToleranceTest, loadLettering: LoadLettering): Promise<Coupon> {
  const { diameter, height, from, to, step } = test;
  if (!(diameter >= 2 && diameter <= 20)) throw new Refusal("Průměr kolíku musí být 2 až 20 mm.");
  if (!(height >= 3 && height <= 30)) throw new Refusal("Výška kolíku musí být 3 až 30 mm.");
  const steps = clearanceSteps(from, to, step);
  const { loadFont, textLoops } = await loadLettering();
  const font = await loadFont();
  const holes = steps.map((clearance) => {
    const text = clearance.toFixed(2).replace(/^0/, "");
    return { clearance, label: textLoops(font, text, LABEL_HEIGHT) };
  });
  return worker.ask({ diameter, height, holes });
}
