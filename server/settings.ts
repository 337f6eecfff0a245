/** Everything that the person who runs the server can choose, read once from the environment. */
import { resolve } from "node:path";
import { type Environment, settingsOf } from "./environment.ts";

export interface Settings {
  host: string;
  port: number;
  /** Where the embedded database lives; unused with `databaseUrl`. */
  dataFolder: string;
  /** An existing PostgreSQL; empty for the embedded one. */
  databaseUrl: string;
  databaseConnections: number;
  /** The header in which the proxy in front names the caller's address; empty when there is no proxy. */
  addressHeader: string;
  /** Other origins whose pages may call the API. */
  corsOrigins: readonly string[];
  loginsPerMinute: number;
  loginsPerDay: number;
  /** All addresses together, against guessing from many machines at once. */
  loginsPerMinuteOverall: number;
  pairingsPerMinute: number;
  sharesPerDay: number;
  reportsPerDay: number;
  /** All addresses together. */
  telemetryPerDay: number;
  /** What the moderator of the gallery logs in with; empty when there is none. */
  moderationKey: string;
  accountBytes: number;
  keepDeletionsDays: number;
}

/** Reads the settings, or throws one sentence that names the wrong one. */
export function readSettings(env: Environment): Settings {
  const { text, whole } = settingsOf(env);
  return {
    host: text("HOST", "127.0.0.1"),
    port: whole("PORT", 4180, 0, 65535),
    dataFolder: resolve(text("DATA_DIR", "data")),
    databaseUrl: databaseAddress(text("DATABASE_URL", "")),
    databaseConnections: whole("DATABASE_CONNECTIONS", 5, 1, 100),
    addressHeader: headerName(text("ADDRESS_HEADER", "")),
    corsOrigins: text("CORS_ORIGINS", "http://127.0.0.1:18790,https://appassets.androidplatform.net")
      .split(",")
      .map((origin) => webOrigin(origin.trim())),
    loginsPerMinute: whole("LOGINS_PER_MINUTE", 10, 1, 1e6),
    loginsPerDay: whole("LOGINS_PER_DAY", 100, 1, 1e9),
    loginsPerMinuteOverall: whole("LOGINS_PER_MINUTE_OVERALL", 600, 1, 1e6),
    pairingsPerMinute: whole("PAIRINGS_PER_MINUTE", 20, 1, 1e6),
    sharesPerDay: whole("SHARES_PER_DAY", 100, 1, 1e9),
    reportsPerDay: whole("REPORTS_PER_DAY", 30, 1, 1e9),
    telemetryPerDay: whole("TELEMETRY_PER_DAY", 10_000, 0, 1e9),
    moderationKey: secret("MODERATION_KEY", text("MODERATION_KEY", "")),
    accountBytes: whole("ACCOUNT_MB", 4000, 1, 1e6) * 1e6,
    keepDeletionsDays: whole("KEEP_DELETIONS_DAYS", 365, 1, 36500),
  };
}

function databaseAddress(value: string): string {
  if (value && !/^postgres(ql)?:\/\/./.test(value))
    throw new Error("DATABASE_URL must begin with postgres:// or postgresql://.");
  return value;
}

function headerName(value: string): string {
  if (!/^[A-Za-z0-9-]*$/.test(value)) throw new Error(`ADDRESS_HEADER must be the name of a header, not "${value}".`);
  return value.toLowerCase();
}

function webOrigin(value: string): string {
  if (!/^https?:\/\//.test(value) || !URL.canParse(value) || new URL(value).origin !== value)
    throw new Error(`CORS_ORIGINS must list origins such as https://example.org, not "${value}".`);
  return value;
}

function secret(name: string, value: string): string {
  if (value && !/^\S{16,}$/.test(value)) throw new Error(`${name} must have at least 16 characters and no spaces.`);
  return value;
}
