/** What a person gives a part whatever its shape is. Every tool that makes a part anew takes it along from here. */
import type { Body } from "./types.ts";

export const LOOK = ["id", "name", "color", "hidden", "locked", "reference", "mirrorX", "smooth", "material"] as const;

export type Look = Pick<Body, "id" | "name" | "color"> & Partial<Pick<Body, (typeof LOOK)[number]>>;

export const lookOf = (part: Look): Look =>
  Object.fromEntries(LOOK.flatMap((field) => (part[field] === undefined ? [] : [[field, part[field]]]))) as Look;
