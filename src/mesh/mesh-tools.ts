/** What shapes a part's mesh is large and rarely the first thing that somebody does, so it is loaded beside the work. */
import { attempt } from "../core/platform/attempt.ts";
import type { Session } from "../core/session/session.ts";
import type { InProject } from "../core/store/workbench.ts";
import type { ModellingTools } from "../editor/tools-interface.ts";
import { followEarlyKeys } from "./early-keys.ts";

type MeshTools = Pick<ModellingTools, "setupSculpt" | "setupMeshEdit" | "buildShellMeshBody">;

export function createMeshTools({ loadWith, projectId, saved }: Pick<Session, "loadWith"> & InProject): MeshTools {
  const withEarlyKeys = followEarlyKeys();
  const build = loadWith([], () => import("./build/shell-body.ts"));
  return {
    setupSculpt(host) {
      const dialog = loadWith([], async () =>
        (await import("./sculpt/sculpt.ts")).setupSculpt({ ...host, projectId, saved }),
      );
      return {
        open: (starter, tool) => void attempt(() => withEarlyKeys(async () => (await dialog()).open(starter, tool))),
      };
    },
    setupMeshEdit(host) {
      const dialog = loadWith([], async () =>
        (await import("./edit/mesh-edit.ts")).setupMeshEdit({ ...host, projectId, saved }),
      );
      return { open: (...how) => void attempt(() => withEarlyKeys(async () => (await dialog()).open(...how))) };
    },
    buildShellMeshBody: async (...part) => (await build()).buildShellMeshBody(...part),
  };
}
