/** A tool that takes over the taps on the model until it is ended, such as measuring. */
interface SurfaceTool<Hit> {
  readonly name: "measure" | "paint";
  tap(hit: Hit): void;
}

/** Which tool has the taps, one at a time; it belongs to the body that was selected when it began. */
export interface SurfaceMode<Hit> {
  active(): SurfaceTool<Hit> | undefined;
  begin(tool: SurfaceTool<Hit>, bodyId: string | undefined): void;
  end(): void;
  /** Another body may be worked on now. */
  endUnlessOn(bodyId: string | undefined): void;
}

export function createSurfaceMode<Hit>(): SurfaceMode<Hit> {
  let mode: { tool: SurfaceTool<Hit>; bodyId: string | undefined } | undefined;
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
