/** Pictures of the model for a game that is seen obliquely from above. */
import {
  DirectionalLight,
  Group,
  HemisphereLight,
  Mesh,
  OrthographicCamera,
  Scene,
  Vector3,
  type WebGLRenderer,
} from "three";
import { Refusal } from "../../core/model/refusal.ts";
import type { Vec3 } from "../../core/model/types.ts";
import { needTruePixels } from "../../core/platform/true-pixels.ts";
import type { SpriteMode } from "../editor-interface.ts";
import { around, looseBox } from "../scene/bounds.ts";
import type { BodyMesh } from "../scene/displayed-part.ts";
import { createSnapshots } from "../scene/snapshots.ts";

interface Sheet {
  readonly frame: number;
  readonly columns: number;
  readonly rows: number;
}

/** One picture, or the model turned in even steps: row by row, from left to right. */
const SHEETS: Readonly<Record<SpriteMode, Sheet>> = {
  top: { frame: 512, columns: 1, rows: 1 },
  sheet360: { frame: 256, columns: 8, rows: 4 },
};

/** Smaller models are all drawn at the same scale. */
const SMALLEST_RADIUS = 10;

export async function drawSprite(
  renderer: WebGLRenderer,
  meshes: readonly BodyMesh[],
  mode: SpriteMode,
): Promise<Uint8Array<ArrayBuffer>> {
  if (!meshes.length) throw new Refusal("Model neobsahuje žádný díl pro export spritu.");
  needTruePixels();
  const { frame, columns, rows } = SHEETS[mode];
  const canvas = document.createElement("canvas");
  [canvas.width, canvas.height] = [frame * columns, frame * rows];
  const drawing = canvas.getContext("2d");

  const box = around(meshes.map(looseBox));
  const { scene, pivot } = litScene(meshes, box.getCenter(new Vector3()));
  const camera = obliqueCamera(Math.max(SMALLEST_RADIUS, box.getSize(new Vector3()).length() / 2));
  const snapshots = createSnapshots(renderer, frame, frame, 4);
  try {
    for (let i = 0; i < columns * rows; i++) {
      pivot.rotation.y = (i / (columns * rows)) * 2 * Math.PI;
      drawing?.putImageData(snapshots.take(scene, camera), (i % columns) * frame, Math.floor(i / columns) * frame);
    }
  } finally {
    snapshots.release();
  }
  const file = await new Promise<Blob | null>((done) => canvas.toBlob(done, "image/png"));
  if (!file) throw new Refusal("Nepodařilo se vykreslit PNG.");
  return new Uint8Array(await file.arrayBuffer());
}

/** The meshes as they look now, around the middle of a pivot. They share surfaces and materials with the originals. */
function litScene(meshes: readonly BodyMesh[], centre: Vector3): { scene: Scene; pivot: Group } {
  const scene = new Scene();
  const pivot = new Group();
  for (const mesh of meshes) {
    const copy = new Mesh(mesh.geometry, mesh.material);
    copy.position.copy(mesh.position).sub(centre);
    copy.quaternion.copy(mesh.quaternion);
    copy.scale.copy(mesh.scale);
    pivot.add(copy);
  }
  const lamp = (color: string, intensity: number, from: Vec3) => {
    const light = new DirectionalLight(color, intensity);
    light.position.set(...from);
    return light;
  };
  scene.add(
    new HemisphereLight("#eef6ff", "#1e293b", 2.4),
    lamp("#ffffff", 3, [80, 180, 90]),
    lamp("#38bdf8", 1.5, [-90, 70, -110]),
    pivot,
  );
  return { scene, pivot };
}

function obliqueCamera(radius: number): OrthographicCamera {
  const half = 1.12 * radius;
  const camera = new OrthographicCamera(-half, half, half, -half, 0.1, 30 * radius);
  camera.position.set(0, 5 * radius, 1.55 * radius);
  camera.lookAt(0, 0, 0);
  return camera;
}
