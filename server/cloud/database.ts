/** One way to speak to the database, whether it is embedded or an existing PostgreSQL. */
import { embeddedDatabase } from "./embedded-database.ts";
import { existingDatabase } from "./existing-database.ts";
import { migrate } from "./migrations.ts";
import type { Disk } from "./scratch.ts";

export interface Queries {
  /** Runs one statement. Whole numbers of any width arrive as `number`. */
  query<Row>(sql: string, values?: readonly unknown[]): Promise<Row[]>;
}

export interface Database extends Queries {
  /** All or nothing: an error thrown by `work` undoes everything it wrote. */
  transaction<Result>(work: (queries: Queries) => Promise<Result>): Promise<Result>;
  /** How many callers it works for at once. */
  readonly connections: number;
  /** Where large things lie while they are on their way. */
  readonly disk: Disk;
  close(): Promise<void>;
}

export interface DatabaseChoice {
  dataFolder: string;
  databaseUrl: string;
  databaseConnections: number;
}

export async function openDatabase(choice: DatabaseChoice): Promise<Database> {
  const database = choice.databaseUrl
    ? await existingDatabase(choice.databaseUrl, choice.databaseConnections)
    : await embeddedDatabase(choice.dataFolder);
  try {
    await migrate(database);
  } catch (error) {
    await database.close();
    throw error;
  }
  return database;
}
