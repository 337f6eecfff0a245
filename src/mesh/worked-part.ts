import { hashRecord } from "../core/model/record-hash.ts";
import { type Body, type BodyField, SHAPE_FIELDS } from "../core/model/types.ts";
import { toast } from "../core/platform/toast.ts";
import type { InProject, Piece } from "../core/store/workbench.ts";

interface Opened {
  readonly body: Partial<Body> & Pick<Body, "id">;
  readonly newPart?: boolean;
}

/** Work fits a part as long as it has the same shape, wherever it stands. A new part has a new id each time. */
export function workedPart(
  tool: string,
  { projectId }: Pick<InProject, "projectId">,
  { body, newPart }: Opened,
): Piece {
  const fields = new Map<string, unknown>(Object.entries(body));
  const shape = ([...SHAPE_FIELDS, "size"] satisfies BodyField[]).map((field) => fields.get(field) ?? null);
  return { project: projectId(), id: `${tool} ${newPart ? "new" : body.id}`, shape: hashRecord(shape) ?? "" };
}

/** The work is kept until something new is begun on the part. */
export const outdated = (): void =>
  toast("Díl má teď jiný tvar. Rozdělané úpravy najdeš, když jeho změnu vrátíš zpět.");
