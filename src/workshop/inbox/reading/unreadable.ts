/** The refusal of a file that is no document, or a damaged one. What exactly the decoders found is of no use to a person. */
import { Refusal } from "../../../core/model/refusal.ts";

export const unreadable = (cause?: unknown): Error =>
  new Refusal("Tento soubor není čitelný text, PDF ani podporovaná fotka.", { cause });
