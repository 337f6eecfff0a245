import {
  BufferGeometry,
  Group,
  Line,
  LineBasicMaterial,
  Mesh,
  MeshBasicMaterial,
  type Scene,
  SphereGeometry,
  Vector3,
} from "three";
import { czechNumber } from "../../core/model/numbers.ts";
import { define } from "../../core/platform/commands.ts";
import { button, byId, input } from "../../core/platform/elements.ts";
import { raise } from "../../core/platform/page-events.ts";
import type { EditorContext } from "../editor-context.ts";
import type { ModelReadings } from "../editor-interface.ts";
import type { SurfaceHit } from "../scene/rays.ts";

declare module "../../core/platform/page-events.ts" {
  interface PageEvents {
    /** What a measurement says in a few words; empty while nobody measures. */
    "trelmo:measure-status": string;
  }
}

interface MeasuringHost {
  readonly scene: Scene;
  readonly toScreen: ModelReadings["toScreen"];
  viewDistance(): number;
  /** Ends what else uses the pointer. */
  begins(): void;
}

interface Measuring {
  isOn(): boolean;
  clear(): void;
  refresh(): void;
  /** Keeps the distance at its line while the view turns. */
  follow(): void;
}

const COLOR = "#c75c30";

/** The straight distance between two points of the model's surface; nothing of it is stored. */
export function setupMeasuring(ctx: EditorContext, host: MeasuringHost): Measuring {
  const { surfaceMode } = ctx;
  const tag = byId("model-measurement-tag");
  const toggle = button("measure-mode");
  const drawing = new Group();
  host.scene.add(drawing);
  const marks = new MeshBasicMaterial({ color: COLOR, depthTest: false, transparent: true });
  const line = new LineBasicMaterial({ color: COLOR, depthTest: false, transparent: true });
  let points: Vector3[] = [];
  const isOn = () => surfaceMode.active() === tool;

  function say(text: string, short: string): void {
    byId("measure-result").textContent = text;
    raise("trelmo:measure-status", isOn() ? short : "");
  }

  function draw(shape: Mesh | Line): void {
    shape.renderOrder = 20;
    drawing.add(shape);
  }

  function clear(): void {
    points = [];
    for (const shape of drawing.children as (Mesh | Line)[]) shape.geometry.dispose();
    drawing.clear();
    tag.hidden = true;
    say("Klepni na první bod modelu.", "Klepni na 1. bod");
    ctx.redraw();
  }

  function tap(hit: SurfaceHit): void {
    if (points.length === 2) clear();
    const point = input("measure-snap").checked ? nearestCorner(hit) : hit.point.clone();
    points.push(point);
    const mark = new Mesh(new SphereGeometry(Math.max(0.3, host.viewDistance() / 500), 12, 8), marks);
    mark.position.copy(point);
    draw(mark);
    const [first, second] = points;
    if (first && second) {
      draw(new Line(new BufferGeometry().setFromPoints(points), line));
      const { distance, differences } = measured(first, second);
      tag.textContent = distance;
      say(`Vzdálenost ${distance} · Rozdíly po osách v mm: ${differences}`, distance);
    } else {
      say("První bod vybrán. Klepni na druhý.", "Klepni na 2. bod");
    }
    ctx.redraw();
  }

  const tool = { name: "measure" as const, tap };

  function measureOrStop(): void {
    if (isOn()) surfaceMode.end();
    else {
      host.begins();
      surfaceMode.begin(tool, ctx.store.current()?.id);
    }
    ctx.exact().bodySelected();
    clear();
    ctx.refresh();
    if (isOn()) raise("trelmo:mobile-panel", { panel: "edit", open: false });
  }
  define("measure", { isMode: true, isOn, run: measureOrStop });
  button("measure-clear").onclick = clear;

  return {
    isOn,
    clear,
    refresh() {
      toggle.textContent = isOn() ? "Ukončit měření" : "Změřit dva body";
    },
    follow() {
      const [first, second] = points;
      if (!first || !second) return;
      const { x, y, visible } = host.toScreen(first.clone().lerp(second, 0.5).toArray());
      tag.hidden = !visible;
      tag.style.translate = `${x}px ${y}px`;
    },
  };
}

/** The corner of the touched triangle that is nearest to the touch. */
function nearestCorner({ object, face, point }: SurfaceHit): Vector3 {
  const corners = face ? [face.a, face.b, face.c] : [];
  const places = corners.map((corner) =>
    object.getVertexPosition(corner, new Vector3()).applyMatrix4(object.matrixWorld),
  );
  const distances = places.map((place) => place.distanceTo(point));
  return places[distances.indexOf(Math.min(...distances))] ?? point.clone();
}

/** Always in millimetres, whatever unit the fields have. */
function measured(from: Vector3, to: Vector3): { distance: string; differences: string } {
  const delta = to.clone().sub(from);
  const differences = (["x", "y", "z"] as const).map(
    (axis) => `${axis.toUpperCase()} ${czechNumber(Math.abs(delta[axis]), 3)}`,
  );
  return { distance: `${czechNumber(delta.length(), 3)} mm`, differences: differences.join(" · ") };
}
