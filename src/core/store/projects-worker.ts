import { answerRequests } from "../platform/worker-answers.ts";
import { lasting } from "./local-db.ts";
import type { ProjectRepository, StoreRequest } from "./projects.ts";
import { openProjectsDb, type ProjectsDb } from "./projects-db.ts";
import { createRepository } from "./stored-projects.ts";

const database = lasting(openProjectsDb);
const repositories = new WeakMap<ProjectsDb, ProjectRepository>();

answerRequests(async ({ operation, given }: StoreRequest) => {
  const db = await database();
  const repository = repositories.get(db) ?? createRepository(db);
  repositories.set(db, repository);
  const act = repository[operation] as (...given: readonly unknown[]) => Promise<unknown>;
  return act(...given);
});
