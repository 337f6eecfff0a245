/** Holders, covers and boxes for wiring. Each is a file of its own in `electrical/`; they are offered in this order. */
import type { DesignCollection } from "./design-template.ts";
import { cableComb } from "./electrical/cable-comb.ts";
import { conduitConnector } from "./electrical/conduit-connector.ts";
import { dinClip } from "./electrical/din-clip.ts";
import { dupontCover } from "./electrical/dupont-cover.ts";
import { grommet } from "./electrical/grommet.ts";
import { junctionBox } from "./electrical/junction-box.ts";
import { ledSolderingJig } from "./electrical/led-soldering-jig.ts";
import { magneticConnector } from "./electrical/magnetic-connector.ts";
import { panelMount } from "./electrical/panel-mount.ts";
import { pcbMount } from "./electrical/pcb-mount.ts";
import { wago } from "./electrical/wago.ts";
import { wagoFeedthrough } from "./electrical/wago-feedthrough.ts";
import { xt } from "./electrical/xt.ts";

/**
 * `satisfies` checks every entry but keeps the literal keys and each template's own type, so
 * `keyof typeof electricalDesigns` is a union of exactly these names; an annotation would widen
 * it. The keys keep the order in which they are written, so moving a line changes the order of the
 * offer, and renaming one changes the design's key.
 */
export const electricalDesigns = {
  wago,
  xt,
  wagoFeedthrough,
  conduitConnector,
  magneticConnector,
  dupontCover,
  ledSolderingJig,
  panelMount,
  dinClip,
  junctionBox,
  pcbMount,
  grommet,
  cableComb,
} satisfies DesignCollection;
