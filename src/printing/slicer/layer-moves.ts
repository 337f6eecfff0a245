/** The moves of one layer, each as fast as the printer may run and the material can bear. */
import { polylineTime } from "../estimate/motion.ts";
import { KOBRA3V2_PROFILE } from "../estimate/profile.ts";
import type { Pen } from "./route.ts";
import type { SliceSettings } from "./slice-settings.ts";
import type { Point } from "./ways.ts";

interface LayerMoves {
  /** x and y of where the nozzle starts, and of the end of each move. */
  readonly points: Float64Array;
  /** In mm/s. */
  readonly speeds: Float64Array;
  /** What each move extrudes, in mm³; 0 for a move without printing. */
  readonly volumes: Float64Array;
  readonly seconds: number;
}

/** In mm: nobody moves less. */
const NO_WAY = 0.01;
/** The estimate reckons with the same planner, so that both say the same time. */
const { accelToDecel, scv, minSpeed } = KOBRA3V2_PROFILE;

/** Gives the moves of one layer after the other, from the bottom up. They are good until the next layer is drawn. */
export function createMoves(start: Point, { material, mostFlow, layerHeight, speeds: wanted, accel }: SliceSettings) {
  let points = new Float64Array(2048);
  let speeds = new Float64Array(1024);
  let volumes = new Float64Array(1024);
  let count = 0;
  let isFirst = true;
  let [x, y] = start;
  /** Of what is printed: its length, and its time without the slowing down at corners. */
  let [mm, least] = [0, 0];

  function move(toX: number, toY: number, speed: number, flow: number): void {
    const way = Math.sqrt((toX - x) ** 2 + (toY - y) ** 2);
    if (way < NO_WAY) return;
    if (count + 1 === speeds.length) [points, speeds, volumes] = [doubled(points), doubled(speeds), doubled(volumes)];
    speeds[count] = speed;
    volumes[count++] = way * flow;
    points[2 * count] = x = toX;
    points[2 * count + 1] = y = toY;
    if (!flow) return;
    mm += way;
    least += way / speed;
  }

  const pen: Pen = {
    moveTo: (toX, toY) => move(toX, toY, wanted.travel, 0),
    drawTo(toX, toY, width, isOuterWall) {
      const flow = width * layerHeight * material.flow;
      const usual = isFirst ? wanted.firstLayer : isOuterWall ? wanted.outerWall : wanted.print;
      move(toX, toY, Math.min(usual, mostFlow / flow), flow);
    },
  };

  return function layerMoves(draw: (pen: Pen) => void): LayerMoves {
    points.set([x, y]);
    count = mm = least = 0;
    draw(pen);
    isFirst = false;
    const moves = {
      points: points.subarray(0, 2 * count + 2),
      speeds: speeds.subarray(0, count),
      volumes: volumes.subarray(0, count),
    };
    const firm = Math.min(material.slowLayerTime, mm / minSpeed);
    return least < firm ? cooled(moves, firm, accel) : { ...moves, seconds: secondsOf(moves, accel) };
  };
}

function doubled(values: Float64Array<ArrayBuffer>): Float64Array<ArrayBuffer> {
  const larger = new Float64Array(2 * values.length);
  larger.set(values);
  return larger;
}

type Moves = Omit<LayerMoves, "seconds">;

const secondsOf = ({ points, speeds }: Moves, accel: number, times?: number[]): number =>
  polylineTime(points, speeds, accel, accel * accelToDecel, scv, times);

const MOST_TRIES = 6;
const ALMOST = 0.99;

/** A short layer is printed more slowly, so that it is firm before the next one comes. */
function cooled(moves: Moves, firm: number, accel: number): LayerMoves {
  let { speeds } = moves;
  for (let tries = 1; ; tries++) {
    const times: number[] = [];
    const seconds = secondsOf({ ...moves, speeds }, accel, times);
    const printing = times.reduce((sum, time, i) => (moves.volumes[i] ? sum + time : sum), 0);
    const share = printing / firm;
    if (share > ALMOST || tries === MOST_TRIES) return { ...moves, speeds, seconds };
    speeds = speeds.map((speed, i) => (moves.volumes[i] ? speed * share : speed));
  }
}
