import type { ImportOptions } from "../../core/model/mesh-data.ts";
import type { Bodies, Body, Vec3 } from "../../core/model/types.ts";

/** A kind of model file that the import dialog reads. Each is read in a worker, and `signal` ends that. */
export interface ModelFormat {
  readonly title: string;
  /** The name of a part whose file has none. */
  readonly unnamed: string;
  readonly tooLarge: string;
  /** What the person reads while the file is opened, and while the worker reads it. */
  readonly opening: string;
  readonly reading: string;
  /** Whether the surface is made of triangles only here, so that the person chooses how fine it gets. */
  readonly hasQuality: boolean;
  /** May empty the buffer when there is no quality to choose. */
  read(file: ArrayBuffer, quality: string, signal: AbortSignal): Promise<ImportedModel>;
}

export interface ImportedModel {
  /** In the file's own units and axes. */
  readonly rawSize: Vec3;
  readonly triangles: number;
  readonly parts: number;
  /** What of the file is left out or in doubt, as sentences. */
  readonly remarks: readonly string[];
  bodies(options: Required<ImportOptions>): Body | Bodies;
  /** What is said when the model is in the project. */
  readonly done: string;
}
