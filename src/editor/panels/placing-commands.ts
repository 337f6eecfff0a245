import type { Axis } from "../../core/model/axes.ts";
import type { Body } from "../../core/model/types.ts";
import { define } from "../../core/platform/commands.ts";
import type { EditorContext } from "../editor-context.ts";
import { boundsOf } from "../scene/world-bounds.ts";
import {
  AXIS_NAMES,
  centredBody,
  onBed,
  transformedBody,
  type WorldBox,
  withTransform,
} from "../state/transform-rules.ts";
import { turnedAbout } from "../state/turns.ts";

/** Runs a change of the selected part, and says its answer where the person looks. */
export type Act = (change: (body: Body) => string | undefined) => void;

interface Fixture {
  put(body: Body, box: () => WorldBox): Body;
  readonly done: string;
  /** When the part was there before. */
  readonly already: string;
}

const moved = (body: Body, axis: Axis, by: number) =>
  transformedBody(body, { mode: "pos", axis, value: body.pos[axis] + by });

const FIXTURES = {
  toBed: {
    put: (body, box) => onBed(body, box()),
    done: "Díl posazen na podložku (Y = 0).",
    already: "Díl už leží na podložce (Y = 0).",
  },
  toAxisX: {
    put(body, box) {
      const { min, max } = box();
      return moved(body, 0, -(min[0] + max[0]) / 2);
    },
    done: "Díl vystředěn na osu X = 0.",
    already: "Díl už leží na ose symetrie X = 0.",
  },
  toCentre: {
    put: (body, box) => centredBody(body, box()),
    done: "Díl vystředěn na střed podložky (X = 0, Z = 0).",
    already: "Díl už je uprostřed podložky (X = 0, Z = 0).",
  },
  resetTurn: {
    put: (body) => withTransform(body, "rot", [0, 0, 0]),
    done: "Otočení je vynulované.",
    already: "Otočení už je nulové.",
  },
} satisfies Record<string, Fixture>;

/** Buttons that put the selected part in its place. `commit` tells whether anything has changed; `axis` is the chosen one. */
export function definePlacingCommands(
  ctx: EditorContext,
  act: Act,
  commit: (body: Body, next: Body) => boolean,
  axis: () => Axis,
): void {
  const fixture = ({ put, done, already }: Fixture) => {
    const place = (body: Body) => put(body, () => boundsOf(body, ctx.meshOf(body.id)));
    return { run: () => act((body) => (commit(body, place(body)) ? done : already)) };
  };
  define("toBed", fixture(FIXTURES.toBed));
  define("toAxisX", fixture(FIXTURES.toAxisX));
  define("toCentre", fixture(FIXTURES.toCentre));
  define("resetTurn", fixture(FIXTURES.resetTurn));
  define("turn90", {
    run: () =>
      act((body) => {
        const rot = turnedAbout(body.rot, axis(), 90);
        if (!commit(body, withTransform(body, "rot", rot))) return undefined;
        return `Otočeno o +90° kolem osy ${AXIS_NAMES[axis()]} (${rot[axis()]}°).`;
      }),
  });
}
