/** The saved versions of a project: every document that another one took the place of, the newest first. */
import { MOST_VERSIONS } from "../model/limits.ts";
import { sameDocument } from "../model/same-document.ts";
import type { ProjectDocument, RecoverySnapshot, StoredProject } from "../model/types.ts";

/** The versions of a stored project once `document` has taken the place of its own, which gets the `mark`. */
export function versionsAfter(
  { recovery = [], updatedAt, document: replaced }: StoredProject,
  document: ProjectDocument,
  mark: Pick<RecoverySnapshot, "unsent"> = {},
): readonly RecoverySnapshot[] {
  if (sameDocument(replaced, document)) return recovery;
  return withVersion(recovery, { savedAt: updatedAt, document: replaced, ...mark });
}

export const withVersion = (
  versions: readonly RecoverySnapshot[] = [],
  version: RecoverySnapshot,
): readonly RecoverySnapshot[] => [version, ...versions].slice(0, MOST_VERSIONS);
