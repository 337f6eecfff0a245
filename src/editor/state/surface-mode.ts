/** A tool that takes over the taps on the model until it is ended. */
export type SurfaceTool = "measure";

/** Which tool has the taps; it belongs to the body that was selected when it began. */
export interface SurfaceMode {
  active(): SurfaceTool | undefined;
  begin(tool: SurfaceTool, bodyId: string | undefined): void;
  end(): void;
  /** Another body is worked on now. */
  endUnlessOn(bodyId: string | undefined): void;
}

export function createSurfaceMode(): SurfaceMode {
  let mode: { tool: SurfaceTool; bodyId: string | undefined } | undefined;
  const end = () => {
    mode = undefined;
  };
  return {
    active: () => mode?.tool,
    begin(tool, bodyId) {
      mode = { tool, bodyId };
    },
    end,
    endUnlessOn(bodyId) {
      if (mode?.bodyId !== bodyId) end();
    },
  };
}
