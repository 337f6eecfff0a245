import { joinedParameters } from "../../core/model/document-join.ts";
import type { Bodies, ProjectParameter } from "../../core/model/types.ts";

/** Undo brings back the very list of parts that was there before, and so the parameters that its sizes came from. */
const parametersOf = new WeakMap<Bodies, readonly ProjectParameter[]>();

export const rememberParameters = (bodies: Bodies, parameters: readonly ProjectParameter[] = []): void =>
  void parametersOf.set(bodies, parameters);

/** Undefined for parts that no change of the parameters has led to or from. */
export const rememberedParameters = (bodies: Bodies): readonly ProjectParameter[] | undefined =>
  parametersOf.get(bodies);

/** For lists that take the place of others, since somebody else has edited the project: what was changed there stays so. */
export const followParameters = (before: Parameters, after: Parameters) => (old: Bodies, list: Bodies) => {
  const remembered = parametersOf.get(old);
  if (remembered) parametersOf.set(list, joinedParameters(remembered, before, after) ?? []);
};
type Parameters = readonly ProjectParameter[] | undefined;
