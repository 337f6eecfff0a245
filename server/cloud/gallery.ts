/** The public gallery: models that people show to everybody, and what others think of them. */
import { randomBytes } from "node:crypto";
import {
  LICENSES,
  LONGEST_DESCRIPTION,
  LONGEST_TITLE,
  parseTags,
  publicName,
  SHORTEST_TITLE,
} from "../../src/cloud/gallery/publication.ts";
import { type Fields, isText } from "../../src/core/model/checks.ts";
import { fold } from "../../src/core/model/text-search.ts";
import { requireSpace, signedIn, TOKEN } from "./account.ts";
import { hasMoreValues } from "./bodies.ts";
import {
  type Answer,
  API_ROOT,
  type Asking,
  anybody,
  type Call,
  type Caller,
  FEW_WORDS,
  malformed,
  type Paths,
  Refusal,
  storable,
  tooLarge,
} from "./calls.ts";
import { hashOf } from "./guesses.ts";
import { reportLimit, shareLimit } from "./limits.ts";
import { moderator } from "./moderator.ts";
import { storedPieces } from "./pieces.ts";
import { publicPart } from "./public-models.ts";

/** A project comes as a text inside the body, and holds values of its own. */
const MOST_PROJECT_VALUES = 1_000_000;
const MAX_THUMB = 300_000;
const MOST_MODELS = 200;
const PAGE = 24;
/** So many households that complain hide a model until a moderator has looked at it. */
const HIDING_COMPLAINTS = 3;

export interface GalleryRow {
  id: string;
  tags: string;
  status: string;
  picture_key: string;
}

/** Only whoever may see a model that isn't public learns this; its id may have been public before. */
const PICTURE_KEY = "encode(sha256(convert_to(id || account, 'UTF8')), 'hex')";

/** The gallery with what people think of its models. */
const MODELS = `(
  SELECT gallery.*, (SELECT count(*) FROM zelvorn.likes WHERE item = gallery.id) AS likes,
    EXISTS (SELECT 1 FROM zelvorn.complaints WHERE item = gallery.id) AS is_reported
  FROM zelvorn.gallery WHERE is_stripped
) AS models`;
/** What a person sees of a model; whose account it belongs to stays here. */
const SHOWN = `id, title, author, description, tags, license, parts, status, downloads, likes, ${PICTURE_KEY} AS picture_key,
  (extract(epoch FROM created_at) * 1000)::bigint AS created_at`;
/** Selects models for `itemOf`. */
export const selectModels = (condition: string, more = ""): string =>
  `SELECT ${SHOWN}${more} FROM ${MODELS} WHERE ${condition}`;
/** Holds for a model that has every word of the first value. */
export const HAS_WORDS =
  "NOT EXISTS (SELECT 1 FROM unnest(string_to_array($1, ' ')) AS word WHERE strpos(words, word) = 0)";
export const wordsIn = (query: URLSearchParams): string => fold(query.get("q")?.slice(0, LONGEST_TITLE));

/** An image element cannot log in, so the address of the picture holds all that it takes. */
export const itemOf = ({ tags, picture_key, ...row }: GalleryRow) => ({
  ...row,
  tags: tags ? tags.split(",") : [],
  thumb: `${API_ROOT}/gallery/${row.id}/thumb${row.status === "public" ? "" : `?key=${picture_key}`}`,
});

const ORDERS = new Map([
  ["new", "created_at DESC"],
  ["popular", "likes + downloads DESC"],
  ["likes", "likes DESC"],
]);

/** Whether somebody looks at the models. */
const isModerated = ({ moderationKey }: Call["settings"]): boolean => moderationKey !== "";

const missing = () => new Refusal(404, "Tenhle model už v galerii není.");

async function list({ database, query }: Call): Promise<Answer> {
  const page = Number(query.get("page") ?? "0");
  if (!Number.isSafeInteger(page) || page < 0) throw malformed();
  const order = ORDERS.get(query.get("sort") ?? "new") ?? "created_at DESC";
  const found = await database.query<GalleryRow>(
    `${selectModels(`status = 'public' AND ${HAS_WORDS}`)} ORDER BY ${order}, id LIMIT $2 OFFSET $3`,
    [wordsIn(query), PAGE + 1, page * PAGE],
  );
  return { status: 200, body: { items: found.slice(0, PAGE).map(itemOf), more: found.length > PAGE } };
}

async function mine({ database, settings, caller }: Call): Promise<Answer> {
  const found = await database.query<GalleryRow>(`${selectModels("account = $1")} ORDER BY created_at DESC, id`, [
    caller.account,
  ]);
  return { status: 200, body: { items: found.map(itemOf), more: false, isModerated: isModerated(settings) } };
}

/** What isn't public is there for its author and the moderator only. */
async function reader(asking: Asking): Promise<Caller> {
  if (TOKEN.test(asking.bearer)) return signedIn(asking);
  return asking.bearer ? moderator(asking) : anybody(asking);
}

/** A model with its project. */
async function download({ database, id, caller }: Call): Promise<Answer> {
  const [row] = await database.query<GalleryRow>(
    selectModels("id = $1 AND (status = 'public' OR account = $2 OR $3::boolean)"),
    [id, caller.account, caller.isModerator ?? false],
  );
  if (!row) throw missing();
  // A count that cannot be written, as on a full disk, keeps nobody from the model.
  if (row.status === "public")
    await database.query("UPDATE zelvorn.gallery SET downloads = downloads + 1 WHERE id = $1", [id]).catch(() => {});
  return { status: 200, body: modelPieces(database, row) };
}

async function* modelPieces(database: Call["database"], row: GalleryRow) {
  yield JSON.stringify({ ...itemOf(row), project: "" }).slice(0, -2);
  const decoder = new TextDecoder();
  for await (const bytes of storedPieces(database, "gallery", "project", row.id))
    yield JSON.stringify(decoder.decode(bytes, { stream: true })).slice(1, -1);
  yield '"}';
}

async function thumb({ database, id, query }: Call): Promise<Answer> {
  const found = await database.query(
    `SELECT 1 FROM zelvorn.gallery WHERE id = $1 AND is_stripped AND (status = 'public' OR ${PICTURE_KEY} = $2)`,
    [id, query.get("key")],
  );
  if (found.length === 0) throw missing();
  return { status: 200, type: "image/jpeg", body: storedPieces(database, "gallery", "decode(thumb, 'base64')", id) };
}

async function publish(call: Call): Promise<Answer> {
  const { database, settings, caller, body } = call;
  const { title, author, description, tags, license, parts, project, thumb } = readPublication(body);
  const status = isModerated(settings) ? "pending" : "public";
  const words = fold([title, description, tags, author].join(" "));
  await database.transaction(async (queries) => {
    await requireSpace(queries, call, project.length + thumb.length);
    const [held] = await queries.query<{ models: number }>(
      "SELECT count(*) AS models FROM zelvorn.gallery WHERE account = $1",
      [caller.account],
    );
    if (held && held.models >= MOST_MODELS)
      throw new Refusal(413, "Máš v galerii už hodně modelů. Nejdřív nějaký odeber.");
    await queries.query(
      `INSERT INTO zelvorn.gallery
         (id, account, status, title, author, description, tags, license, parts, words, project, thumb, is_stripped)
       VALUES ($1, $2, $3, $4, $5, $6, $7, $8, $9, $10, convert_to($11, 'UTF8'), $12, true)`,
      [
        randomBytes(16).toString("base64url"),
        ...[caller.account, status, title, author, description, tags, license, parts, words, project, thumb],
      ],
    );
  });
  return { status: 201, body: { status } };
}

/** The fields as they are stored. Nobody should find a model that then refuses to open. */
function readPublication({ title, description, tags, license, author, project, thumb }: Fields) {
  const isComplete =
    isText(title, LONGEST_TITLE) &&
    title.trim().length >= SHORTEST_TITLE &&
    isText(description, LONGEST_DESCRIPTION) &&
    Array.isArray(tags) &&
    typeof author === "string" &&
    typeof project === "string" &&
    isText(thumb, MAX_THUMB);
  const [, picture = ""] = /^data:image\/jpeg;base64,(\/9j\/[A-Za-z0-9+/]+={0,2})$/.exec(String(thumb)) ?? [];
  if (!isComplete || !picture || !LICENSES.has(String(license))) throw malformed();
  const shownTitle = storable(title.trim());
  return {
    title: shownTitle,
    description: storable(description.trim()),
    // Earlier versions of the app send the login name.
    author: storable(publicName(author.trim()).slice(0, LONGEST_TITLE)) || "Anonym",
    tags: parseTags(tags.join()).join(),
    license,
    ...modelOf({ title: shownTitle, project, thumb: picture }),
  };
}

function modelOf(sent: Parameters<typeof publicPart>[0]) {
  if (hasMoreValues(sent.project, MOST_PROJECT_VALUES)) throw tooLarge();
  try {
    return publicPart(sent);
  } catch {
    throw new Refusal(400, "Soubor není platný projekt Zelvorn.");
  }
}

async function like(call: Call): Promise<Answer> {
  const { database, id } = call;
  const { account } = call.caller;
  await requirePublic(call);
  const taken = await database.query("DELETE FROM zelvorn.likes WHERE item = $1 AND account = $2 RETURNING 1", [
    id,
    account,
  ]);
  const liked = taken.length === 0;
  if (liked) await database.query("INSERT INTO zelvorn.likes VALUES ($1, $2) ON CONFLICT DO NOTHING", [id, account]);
  const [count] = await database.query<{ likes: number }>(
    "SELECT count(*) AS likes FROM zelvorn.likes WHERE item = $1",
    [id],
  );
  return { status: 200, body: { liked, likes: count?.likes ?? 0 } };
}

/** Each household counts once for a model, so that no single one can take a model away. */
async function complain(call: Call): Promise<Answer> {
  const { database, settings, caller, id } = call;
  await requirePublic(call);
  await database.query("INSERT INTO zelvorn.complaints VALUES ($1, $2) ON CONFLICT DO NOTHING", [
    id,
    hashOf(`${id} ${caller.network}`),
  ]);
  await database.query(
    `UPDATE zelvorn.gallery SET status = 'hidden'
     WHERE id = $1 AND (SELECT count(*) FROM zelvorn.complaints WHERE item = $1) >= $2`,
    [id, HIDING_COMPLAINTS],
  );
  return { status: 200, body: { isModerated: isModerated(settings) } };
}

async function requirePublic({ database, id }: Call): Promise<void> {
  const found = await database.query("SELECT 1 FROM zelvorn.gallery WHERE id = $1 AND status = 'public'", [id]);
  if (found.length === 0) throw missing();
}

async function remove({ database, id, caller }: Call): Promise<Answer> {
  const gone = await database.query("DELETE FROM zelvorn.gallery WHERE id = $1 AND account = $2 RETURNING 1", [
    id,
    caller.account,
  ]);
  if (gone.length === 0) throw missing();
  return { status: 200, body: {} };
}

export const galleryPaths: Paths = {
  "GET /gallery": { who: anybody, answer: list },
  "GET /gallery/mine": { who: signedIn, answer: mine },
  "GET /gallery/:id": { who: reader, answer: download },
  "GET /gallery/:id/thumb": { who: anybody, answer: thumb },
  "POST /gallery": { who: signedIn, limit: shareLimit, body: { bytes: 40_000_000, values: 100 }, answer: publish },
  "POST /gallery/:id/like": { who: signedIn, body: FEW_WORDS, answer: like },
  "POST /gallery/:id/report": { who: anybody, limit: reportLimit, body: FEW_WORDS, answer: complain },
  "DELETE /gallery/:id": { who: signedIn, answer: remove },
};
