import type { FileWriters } from "../exchange/exchange-interface.ts";
import type { DesignPart, FieldValues } from "./design-template.ts";
import type { ShownPart } from "./shown-part.ts";

/** What a template with controls of its own may do. */
export interface Configurator {
  /** The controls have changed. */
  update(): void;
  /** Throws when a value is out of its bounds. */
  readFields(): FieldValues;
  analyzePart(part: DesignPart): Promise<ShownPart>;
  export3MF: FileWriters["export3MF"];
  say(text: string): void;
}
