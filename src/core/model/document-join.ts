/** Joins what two windows or devices have made of one model since the state that both had. */
import { usedParameters } from "./bindings.ts";
import { isOneOf, isRecord } from "./checks.ts";
import { LOOK } from "./look.ts";
import { validDocument } from "./project-document.ts";
import { withKnownParts } from "./same-document.ts";
import { type Dispute, entries, type Join, members, type Sides, single } from "./three-way-join.ts";
import type { Bodies, Body, CadBody, ProjectDocument } from "./types.ts";

interface JoinedDocument {
  readonly document: ProjectDocument;
  /** What only one window's edit could stay of. */
  readonly disputes: readonly Dispute[];
}

export function joinModels({ common, later, earlier }: Sides<ProjectDocument>): JoinedDocument {
  const disputes: Dispute[] = [];
  // Meshes that are the same object need not be compared.
  const sides = { common, later: withKnownParts(later, common), earlier: withKnownParts(earlier, common) };
  const document = DOCUMENT(sides, { dispute: (found) => disputes.push(found) }) as ProjectDocument;
  // Together they may have more parts than a project can hold.
  return validDocument(document)
    ? { document, disputes: [...disputes, ...outdatedParts(document, [sides.later, sides.earlier])] }
    : { document: later, disputes: [{ why: "both", path: [], stands: later, lost: earlier }] };
}

/** The exact parts computed with other parameters than those that stand now: one side has changed what the other used. */
function outdatedParts(joined: ProjectDocument, sides: readonly ProjectDocument[]): Dispute[] {
  const isSound = (part: CadBody, side: ProjectDocument) => {
    const isMadeThere = side.bodies.some((body) => body.type === "cad" && body.id === part.id && body.cad === part.cad);
    const valueIn = ({ parameters = [] }: ProjectDocument, name: string) =>
      parameters.find((parameter) => parameter.name === name)?.value;
    return isMadeThere && usedParameters(part.bindings).every((name) => valueIn(side, name) === valueIn(joined, name));
  };
  return joined.bodies.flatMap((part) =>
    part.type !== "cad" || sides.some((side) => isSound(part, side))
      ? []
      : [{ why: "outdated" as const, path: ["bodies", part.name] }],
  );
}

/**
 * The parts of a `state` that this window can go back to, with what others have made of them meanwhile: its own steps are its
 * to take back, and theirs stay.
 */
export function withEditsOfOthers(state: Bodies, before: Bodies, after: Bodies): Bodies {
  const [known, now] = [byId(before), byId(after)];
  const there = new Set(state.map(({ id }) => id));
  const isNew = ({ id }: Body) => !known.has(id) && !there.has(id);
  const kept = state.flatMap((part) => {
    const [common, later] = [known.get(part.id), now.get(part.id)];
    if (common === later) return [part];
    if (!later || common === part) return later ?? [];
    return [body({ common, later, earlier: part }, SILENT) as Body];
  });
  return [...kept, ...after.filter(isNew)];
}
const byId = (parts: Bodies) => new Map(parts.map((part) => [part.id, part]));

/** The same for the parameters that belong to such a state. */
export const joinedParameters = (state: Parameters, before: Parameters, after: Parameters): Parameters =>
  PARAMETERS({ common: before ?? [], later: after ?? [], earlier: state }, SILENT) as Parameters;
type Parameters = ProjectDocument["parameters"];

const SILENT = { dispute() {} };

const memberOf = (name: string) => (entry: unknown) => (isRecord(entry) ? (entry[name] as string) : undefined);

/** Shape, size and place belong together: a part that grew on one side moves its centre. */
const body: Join = (sides, joining) => {
  const [common, later, earlier] = [sides.common, sides.later, sides.earlier].map(divided);
  const joined = LOOK_AND_SHAPE({ common, later, earlier }, joining);
  const { shape, ...look } = joined as { shape: object };
  return { ...look, ...shape };
};
const LOOK_AND_SHAPE = members({ shape: single });

function divided(part: unknown) {
  if (!isRecord(part)) return undefined;
  const isLook = ([name]: [string, unknown]) => isOneOf(name, LOOK);
  const look = Object.entries(part).filter(isLook);
  return {
    ...Object.fromEntries(look),
    shape: Object.fromEntries(Object.entries(part).filter((each) => !isLook(each))),
  };
}

const PARAMETERS = entries(memberOf("name"));

const DOCUMENT = members({
  bodies: entries(memberOf("id"), unlessSame(body)),
  comments: entries(memberOf("id")),
  parameters: PARAMETERS,
  photoDraft: single,
  underlay: single,
});

/** Most parts are the same objects on all sides. */
function unlessSame(join: Join): Join {
  return (sides, joining) => {
    if (sides.earlier === sides.common) return sides.later;
    return sides.later === sides.common ? sides.earlier : join(sides, joining);
  };
}
