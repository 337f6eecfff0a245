/** The records of a full backup, checked before they are written: the store and sync take what comes. */
import { type Fields, isRecord, isText } from "../../core/model/checks.ts";
import { cloneDocument } from "../../core/model/clone-document.ts";
import { validDocument } from "../../core/model/project-document.ts";
import { isList } from "../../core/model/record-joins.ts";
import type { RecordChange } from "../../core/model/shared-records.ts";
import { storableRow } from "../../core/model/workshop-rows.ts";
import { STOCK_STORES } from "../../core/store/workshop-db.ts";

interface CheckedBackup {
  readonly records: readonly RecordChange[];
  /** How many are damaged. One of them would keep whole lists from being shown. */
  readonly damaged: number;
}

/** Kinds that this version doesn't know come from a later one: they are left out, and not counted. */
export function checkedBackup(backup: Fields): CheckedBackup {
  const known = Object.entries(backup).filter(([key]) => checkOf(key));
  const records = known.flatMap(([key, value]): RecordChange[] => {
    const storable = checkOf(key)?.(cloneDocument(value), key.slice(key.lastIndexOf(":") + 1));
    return storable === undefined ? [] : [{ key, value: storable }];
  });
  return { records, damaged: known.length - records.length };
}

/** Returns what may be stored of a record with this id, or undefined. */
type Check = (value: unknown, id: string) => unknown;

function checkOf(key: string): Check | undefined {
  const [kind, name] = key.split(":");
  if (kind === "x") return (value) => ((isList(key) ? Array.isArray(value) : isRecord(value)) ? value : undefined);
  if (kind === "p") return (value, id) => (hasId(value, id) && isProject(value) ? value : undefined);
  if (kind === "l") return (value, id) => (hasId(value, id) && isLibraryItem(value) ? value : undefined);
  const store = STOCK_STORES.find((each) => kind === "s" && each === name);
  return store && ((value, id) => (hasId(value, id) ? storableRow(store, value) : undefined));
}

const hasId = (value: unknown, id: string): value is Fields => isRecord(value) && String(value.id) === id;
const isName = (name: unknown) => isText(name, 100) && name !== "";
const isTime = (time: unknown) => typeof time === "string" && !Number.isNaN(Date.parse(time));

const isProject = ({ name, parentId, createdAt, updatedAt, document }: Fields): boolean =>
  isName(name) &&
  (parentId === null || parentId === undefined || isText(parentId, 100)) &&
  isTime(createdAt) &&
  isTime(updatedAt) &&
  validDocument(document);

const isLibraryItem = ({ name, tags, savedAt, document }: Fields): boolean =>
  isName(name) &&
  Array.isArray(tags) &&
  tags.every((tag) => typeof tag === "string") &&
  isTime(savedAt) &&
  validDocument(document);
