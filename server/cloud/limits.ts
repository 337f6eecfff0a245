/** How often one may try. The counters stand in the database, because several machines may share it. */
import type { Settings } from "../settings.ts";
import { Refusal } from "./calls.ts";
import type { Queries } from "./database.ts";

interface Limit {
  name: string;
  seconds: number;
  most: number;
}

export const loginLimits = (name: string, settings: Settings): Limit[] => [
  { name: `${name} a minute`, seconds: 60, most: settings.loginsPerMinute },
  { name: `${name} a day`, seconds: 86_400, most: settings.loginsPerDay },
];

const daily = (name: string, most: number): Limit[] => [{ name, seconds: 86_400, most }];
/** Links and published models. */
export const shareLimit = ({ sharesPerDay }: Settings): Limit[] => daily("shares", sharesPerDay);
/** Problems and complaints about models. */
export const reportLimit = ({ reportsPerDay }: Settings): Limit[] => daily("reports", reportsPerDay);
export const telemetryLimit = ({ telemetryPerDay }: Settings): Limit[] => daily("telemetry", telemetryPerDay);

/** Counts one attempt and refuses it when it is one too many. */
export async function countAttempt({ query }: Queries, limits: readonly Limit[], who: string): Promise<void> {
  for (const { name, seconds, most } of limits) {
    const [counter] = await query<{ n: number }>(
      `INSERT INTO zelvorn.attempts (key, ends_at, n)
       VALUES ($1, to_timestamp((floor(extract(epoch FROM now()) / $2::integer) + 1) * $2::integer), 1)
       ON CONFLICT (key, ends_at) DO UPDATE SET n = attempts.n + 1
       RETURNING n`,
      [`${name}: ${who}`, seconds],
    );
    if ((counter?.n ?? 0) > most) throw tooMany();
  }
}

/** Refuses whoever has used up a limit, without counting. */
export async function refuseAbove({ query }: Queries, limits: readonly Limit[], who: string): Promise<void> {
  for (const { name, most } of limits) {
    const spent = await query("SELECT 1 FROM zelvorn.attempts WHERE key = $1 AND n >= $2 AND ends_at > now()", [
      `${name}: ${who}`,
      most,
    ]);
    if (spent.length > 0) throw tooMany();
  }
}

const tooMany = () => new Refusal(429, "Příliš mnoho pokusů z tvé sítě. Zkus to později.");

/** One household or one machine: the address, of IPv6 the half that names the network. */
export function networkOf(address: string): string {
  const plain = address.replace(/^::ffff:(?=\d+\.)/i, "");
  if (!plain.includes(":")) return plain;
  const [head = "", tail] = plain.split("::");
  const groups = head.split(":").filter(Boolean);
  const after = tail?.split(":").filter(Boolean) ?? [];
  const missing = tail === undefined ? 0 : 8 - groups.length - after.length;
  return [...groups, ...Array<string>(Math.max(0, missing)).fill("0"), ...after].slice(0, 4).join(":");
}
