import type { BackedUp, RecordKey, Records } from "../../core/model/shared-records.ts";
import { raise } from "../../core/platform/page-events.ts";
import { joinIn } from "./join-in.ts";
import { notesAbout } from "./schedule.ts";
import type { SyncHooks } from "./sync-pass.ts";

/** Joins the records of a backup with those here. Where only one can stay it is that of the backup, and the other is named. */
export async function joinBackup(records: BackedUp, hooks: SyncHooks): Promise<void> {
  const restored: RecordKey[] = [];
  async function join(some: Records) {
    const disputes = await joinIn(some, Date.now, hooks.untouched, true);
    if (disputes.length) raise("zelvorn:merge-notes", notesAbout(disputes));
    restored.push(...some.keys());
  }
  await hooks.beforeSync?.();
  const workshop = new Map<RecordKey, unknown>();
  try {
    for await (const [key, record] of records) {
      if (record === undefined) continue;
      // All models together may be more than the memory holds. Prices only mean something beside the workshop's card.
      if (/^[pl]:/.test(key)) await join(new Map([[key, record]]));
      else workshop.set(key, record);
    }
    await join(workshop);
  } finally {
    await hooks.afterApply?.(restored);
    raise("trelmo-local-change");
  }
}
