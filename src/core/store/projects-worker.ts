import { answerRequests } from "../platform/worker-answers.ts";
import type { StoreRequest } from "./projects.ts";
import { openProjectsDb } from "./projects-db.ts";
import { createRepository } from "./stored-projects.ts";

const opening = openProjectsDb().then(createRepository);
// Each request that waits for it reports the failure.
opening.catch(() => {});

answerRequests(async ({ operation, given }: StoreRequest) => {
  const act = (await opening)[operation] as (...given: readonly unknown[]) => Promise<unknown>;
  return act(...given);
});
