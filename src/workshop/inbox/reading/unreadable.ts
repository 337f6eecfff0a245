/** The refusal of a file that is no document, or a damaged one. What exactly the decoders found is of no use to a person. */
export const unreadable = (cause?: unknown): Error =>
  new Error("Tento soubor není čitelný text, PDF ani podporovaná fotka.", { cause });
