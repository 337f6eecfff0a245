/** How often one may try. The counters stand in the database, because several machines may share it. */
import { isIPv6 } from "node:net";
import type { Settings } from "../settings.ts";
import { type Caller, Refusal } from "./calls.ts";
import type { Queries } from "./database.ts";

export interface Limit {
  name: string;
  seconds: number;
  most: number;
  /** Counts everybody together instead of each account, or each network of those who have proven none. */
  together?: boolean;
}

const daily = (name: string, most: number): Limit => ({ name, seconds: 86_400, most });

/** Making accounts, and everything else by which one could find out a password or a key. */
export const loginLimits = (settings: Settings): Limit[] => [
  { name: "logins a minute", seconds: 60, most: settings.loginsPerMinute },
  daily("logins a day", settings.loginsPerDay),
  { name: "logins overall", seconds: 60, most: settings.loginsPerMinuteOverall, together: true },
];
/** Links and published models. */
export const shareLimit = ({ sharesPerDay }: Settings): Limit[] => [daily("shares", sharesPerDay)];
/** Problems and complaints about models. */
export const reportLimit = ({ reportsPerDay }: Settings): Limit[] => [daily("reports", reportsPerDay)];
/** Only together: the people were promised that their address is not noted. */
export const telemetryLimit = ({ telemetryPerDay }: Settings): Limit[] => [
  { ...daily("telemetry", telemetryPerDay), together: true },
];

type Counted = Pick<Caller, "account" | "network">;

const countersOf = (limits: readonly Limit[], { account, network }: Counted) =>
  limits.map(({ name, seconds, most, together }) => {
    // Of none at all one attempt is too much.
    const each = seconds / (most || 0.5);
    return { key: `${name}: ${together ? "everybody" : account || network}`, each, rest: seconds - each };
  });

/** Refuses whoever has no attempt left. */
export async function requireAttempt(
  { query }: Queries,
  limits: readonly Limit[],
  caller: Counted,
  refusal = (minutes: number) => tooMany(caller.account, minutes),
): Promise<void> {
  const counters = countersOf(limits, caller);
  const [spent] = await query<{ seconds: number }>(
    `SELECT extract(epoch FROM ends_at - now())::float8 - rest AS seconds FROM zelvorn.attempts
     JOIN unnest(string_to_array($1, ','), string_to_array($2, ',')::float8[]) AS counter (name, rest) ON key = name
     WHERE ends_at > now() + rest * interval '1 second' ORDER BY seconds DESC`,
    [counters.map(({ key }) => key).join(), counters.map(({ rest }) => rest).join()],
  );
  if (spent) throw refusal(Math.ceil(spent.seconds / 60));
}

/**
 * Counts one attempt and refuses it when it is one too many. What is used up comes back little by little, so that nobody
 * waits longer than one attempt takes to recover; `ends_at` is when all of it will be back.
 */
export async function countAttempt(
  queries: Queries,
  limits: readonly Limit[],
  caller: Counted,
  refusal = (minutes: number) => tooMany(caller.account, minutes),
): Promise<void> {
  // Whoever goes on and on after the last one costs a look, and nothing is written.
  await requireAttempt(queries, limits, caller, refusal);
  for (const { key, each, rest } of countersOf(limits, caller)) {
    const counted = await queries.query(
      `INSERT INTO zelvorn.attempts SELECT $1, now() + $2::float8 * interval '1 second' WHERE $3::float8 >= 0
       ON CONFLICT (key) DO UPDATE SET ends_at = greatest(attempts.ends_at, now()) + $2::float8 * interval '1 second'
         WHERE attempts.ends_at <= now() + $3::float8 * interval '1 second'
       RETURNING 1`,
      [key, each, rest],
    );
    if (counted.length === 0) throw refusal(Math.ceil(each / 60));
  }
}

/** Others in the same network may have used up what a person needs. */
export const tooMany = (account: string, minutes: number) =>
  new Refusal(
    429,
    account
      ? `Příliš mnoho pokusů. Zkus to za ${minutes} min.`
      : `Příliš mnoho pokusů z tvé sítě. Zkus to za ${minutes} min, nebo z jiné sítě, třeba přes mobilní data.`,
  );

/**
 * One household or one machine: an IPv4 address, however it is written, or what providers give one customer of IPv6.
 * Some proxies name the port, too.
 */
export function networkOf(address: string): string {
  const bare = address.replace(/^\[(.*)\].*$|^([\d.]+):\d+$|%.*$/, "$1$2");
  if (!isIPv6(bare)) return bare;
  const groups = groupsOf(bare);
  const start = groups.slice(0, 6).join();
  // Inside an IPv6 address, behind a provider's translator, or in a tunnel over IPv4.
  if (start === "0,0,0,0,0,65535" || start === "100,65435,0,0,0,0") return dotted(groups.slice(6));
  if (groups[0] === 0x2002) return dotted(groups.slice(1, 3));
  return `${groups
    .slice(0, 4)
    .map((group, place) => (place === 3 ? group & 0xff00 : group).toString(16))
    .join(":")}::/56`;
}

function groupsOf(address: string): number[] {
  // The way in which a URL writes an address is always the same.
  const [head = [], tail] = new URL(`http://[${address}]`).hostname
    .slice(1, -1)
    .split("::")
    .map((part) => part.split(":").flatMap((group) => (group ? [Number.parseInt(group, 16)] : [])));
  return tail ? [...head, ...Array<number>(8 - head.length - tail.length).fill(0), ...tail] : head;
}

const dotted = (groups: readonly number[]) => groups.flatMap((group) => [group >> 8, group & 255]).join(".");
