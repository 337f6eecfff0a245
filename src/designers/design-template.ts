/**
 * A template is plain data: the fields that the configurator asks for, and the parts that their values make. To add one,
 * write a file of its own like `planter-design.ts` and name it in `designs.ts`; its English texts stand in a `.en.json`.
 */
import type { Body, RecipeNode } from "../core/model/types.ts";

/** Any value within the bounds, or with a step only whole steps from the least one. */
type NumberField = readonly [key: string, label: string, initial: number, min: number, max: number, step?: number];
type ChoiceField = readonly [
  key: string,
  label: string,
  initial: string,
  options: readonly (readonly [value: string, caption: string])[],
];
export type Field = NumberField | ChoiceField;

export const isChoice = (field: Field): field is ChoiceField => Array.isArray(field[3]);

/** Solid of a recipe in millimetres with Y up. It stays where the recipe puts it, moved by `x` and `z`. */
export interface RecipePart {
  readonly name: string;
  readonly root: RecipeNode;
  readonly color: string;
  readonly x: number;
  readonly z?: number;
}

/** A body that is complete already; the preview doesn't turn it. */
interface ReadyPart {
  readonly body: Body;
}

export type DesignPart = RecipePart | ReadyPart;

export type FieldValues = Readonly<Record<string, number | string>>;

export interface DesignTemplate {
  /** Title of the dialog, and the beginning of the names of its files. */
  readonly name: string;
  readonly fields: readonly Field[];
  /** Called before the values are read: it may disable a field, which then has no value. */
  sync?(form: HTMLFieldSetElement): void;
  /** Throws a sentence for the person when these values make no sound part. */
  build(values: FieldValues): readonly DesignPart[];
}

export const initialValues = ({ fields }: DesignTemplate): FieldValues =>
  Object.fromEntries(fields.map(([key, , initial]) => [key, initial]));

/** Templates that are offered together, in this order. */
export type DesignCollection = Readonly<Record<string, DesignTemplate>>;

export type ValuesOf<Fields extends readonly Field[]> = {
  readonly [Row in Fields[number] as Row[0]]: Row extends ChoiceField ? Row[3][number][0] : number;
};

/** A template whose `build` knows the names of its fields and the values of its choices. */
export const defineDesign = <const Fields extends readonly Field[]>(template: {
  readonly name: string;
  readonly fields: Fields;
  sync?(form: HTMLFieldSetElement): void;
  build(values: ValuesOf<Fields>): readonly DesignPart[];
}): DesignTemplate => template;

export const YES_NO = [
  ["yes", "Ano"],
  ["no", "Ne"],
] as const;

/** For `sync`: a field that is asked for only while a choice isn't "no". */
export const neededUnlessNo = (choice: string, field: string) => (form: HTMLFieldSetElement) => {
  const chosen = form.elements.namedItem(choice);
  const needed = form.elements.namedItem(field);
  if (!(chosen instanceof HTMLSelectElement && needed instanceof HTMLInputElement)) return;
  needed.required = chosen.value !== "no";
  needed.disabled = !needed.required;
};
