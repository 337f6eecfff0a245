import { expect, test } from "vitest";
import { sampleBody } from "./body-samples.ts";
import { holeError } from "./through-holes.ts";
import type { Body, Hole } from "./types.ts";

const hole: Hole = { x: 0, z: 0, diameter: 4 };

const COUNT = "Jedno těleso může mít nejvýše 24 děr.";
const SHAPE = "Díry jsou dostupné pro kvádr, válec a vytaženou skicu.";
const DIAMETER = "Průměr díry musí být alespoň 1 mm.";
const MARGIN = "Díra musí zůstat uvnitř tělesa s okrajem alespoň 0,1 mm.";
const TOUCHING = "Díry se nesmí dotýkat ani překrývat.";

test.each<[Partial<Body>, unknown, string]>([
  [{}, [{ ...hole, x: 7.9 }], ""],
  [{}, [{ ...hole, x: 7.91 }], MARGIN],
  [{ type: "cylinder" }, [{ ...hole, z: 7.89 }], ""],
  [{ type: "cylinder" }, [{ ...hole, z: 7.9 }], MARGIN],
  [{ type: "extrusion", profile: "circle" }, [{ ...hole, x: 6, z: 6 }], MARGIN],
  [{}, [{ ...hole, diameter: 0.9 }], DIAMETER],
  [{}, [{ diameter: 5, z: 0 }], DIAMETER],
  [{}, [null], DIAMETER],
  [
    {},
    [
      { ...hole, diameter: 2 },
      { x: 2.1, z: 0, diameter: 2 },
    ],
    "",
  ],
  [
    {},
    [
      { ...hole, diameter: 2 },
      { x: 2.09, z: 0, diameter: 2 },
    ],
    TOUCHING,
  ],
  [{ type: "cone" }, [hole], SHAPE],
  [{ type: "cone" }, Array(25).fill(hole), COUNT],
  [{}, {}, COUNT],
])("%j with the holes %j is answered with «%s»", (change, holes, error) => {
  expect(holeError(sampleBody(change), holes as Hole[])).toBe(error);
});
