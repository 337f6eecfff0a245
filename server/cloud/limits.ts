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

/** Counts one attempt and refuses it when it is one too many. */
export async function countAttempt(
  { query }: Queries,
  limits: readonly Limit[],
  { account, network }: Caller,
): Promise<void> {
  const keys = limits.map(({ name, together }) => `${name}: ${together ? "everybody" : account || network}`);
  // Whoever goes on and on after the last one costs a look, and nothing is written.
  const spent = await query(
    `SELECT 1 FROM zelvorn.attempts
     JOIN unnest(string_to_array($1, ','), string_to_array($2, ',')::integer[]) AS used_up (name, most) ON key = name AND n >= most
     WHERE ends_at > now()`,
    [keys.join(), limits.map(({ most }) => most).join()],
  );
  if (spent.length > 0) throw tooMany(account);
  for (const [index, { seconds, most }] of limits.entries()) {
    const [counter] = await query<{ n: number }>(
      `INSERT INTO zelvorn.attempts (key, ends_at, n)
       VALUES ($1, to_timestamp((floor(extract(epoch FROM now()) / $2::integer) + 1) * $2::integer), 1)
       ON CONFLICT (key, ends_at) DO UPDATE SET n = attempts.n + 1
       RETURNING n`,
      [keys[index], seconds],
    );
    if ((counter?.n ?? 0) > most) throw tooMany(account);
  }
}

/** Others in the same network may have used up what a person needs who logs in for the first time. */
export const tooMany = (account: string) =>
  new Refusal(
    429,
    account
      ? "Příliš mnoho pokusů. Zkus to později."
      : "Příliš mnoho pokusů z tvé sítě. Zkus to později, nebo z jiné sítě, třeba přes mobilní data.",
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
