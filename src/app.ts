/** The composition root: the start-up of the whole app as one readable list. It imports everything and is imported by nothing. */
import "./core/look/look.css";
import "./core/screens/frame.css";
import "./core/screens/cards.css";
import "./core/screens/screens.css";
import { byId } from "./core/platform/elements.ts";

byId("boot").hidden = true;
byId("app").hidden = false;
