/** The small pictures of models on the cards of projects and of the parts library. */
import {
  type BufferGeometry,
  Color,
  DirectionalLight,
  Group,
  HemisphereLight,
  Matrix4,
  Mesh,
  MeshStandardMaterial,
  OrthographicCamera,
  Scene,
  Vector3,
  type WebGLRenderer,
} from "three";
import type { CreateCadClient } from "../../cad/cad-interface.ts";
import { passingGeometry } from "../../core/geometry/display-geometry.ts";
import { localRecipe } from "../../core/model/cad-schema.ts";
import { isPainted, isReshaped, needsExactSolid } from "../../core/model/exact-surface.ts";
import type { Bodies, Body, CadResult } from "../../core/model/types.ts";
import { hasLostGraphics } from "../../core/platform/renderer.ts";
import { needTruePixels } from "../../core/platform/true-pixels.ts";
import { around, preciseBox } from "../scene/bounds.ts";
import { place } from "../scene/displayed-part.ts";
import { exactSurface } from "../scene/exact-surface.ts";
import { colorGeometry } from "../scene/face-regions.ts";
import { paintKeys } from "../scene/paint-keys.ts";
import { createSnapshots } from "../scene/snapshots.ts";

/** Rises when the pictures look different from now on. */
export const thumbnailVersion = 2;

const WIDTH = 240;
const HEIGHT = 200;
const RATIO = WIDTH / HEIGHT;
/** Half of the picture, with a little air around the model. */
const HALF_FRAME = 0.58;
const SEEN_FROM = new Vector3(1, 0.78, 1.12);

interface ThumbnailHost {
  readonly renderer: WebGLRenderer;
  /** The exact result that the editor already has of a body. */
  getExact(body: Body): CadResult | undefined;
  readonly createCADClient: CreateCadClient;
}

type Part = Mesh<BufferGeometry, MeshStandardMaterial>;

export function setupProjectThumbnails(host: ThumbnailHost): (bodies: Bodies) => Promise<string | null> {
  const { renderer } = host;
  const snapshots = createSnapshots(renderer, WIDTH, HEIGHT, 2);
  const canvas = document.createElement("canvas");
  [canvas.width, canvas.height] = [WIDTH, HEIGHT];

  // The camera looks straight ahead, and the model is turned with its light: its box is then what the camera sees.
  const scene = new Scene();
  scene.background = new Color("#162132");
  const turned = new Group();
  turned.quaternion
    .setFromRotationMatrix(new Matrix4().lookAt(SEEN_FROM, new Vector3(), new Vector3(0, 1, 0)))
    .invert();
  const light = new DirectionalLight("#ffffff", 2);
  light.position.set(2, 4, 3);
  const parts = new Group();
  turned.add(new HemisphereLight("#ffffff", "#738096", 2), light, parts);
  scene.add(turned);

  const kernel = host.createCADClient();
  let last: Promise<unknown> = Promise.resolve();

  async function exactSolid(body: Body): Promise<CadResult | undefined> {
    const known = host.getExact(body);
    return known || !needsExactSolid(body) ? known : kernel.analyze(localRecipe(body));
  }

  async function addPart(body: Body): Promise<void> {
    const solid = await exactSolid(body);
    const result = isReshaped(body) ? undefined : solid;
    const surface = result ? exactSurface(result) : passingGeometry(body);
    const painted = isPainted(body);
    const material = new MeshStandardMaterial({
      color: painted ? "#ffffff" : body.color,
      vertexColors: painted,
      roughness: 0.42,
      metalness: 0.07,
      transparent: !!body.reference,
      opacity: body.reference ? 0.3 : 1,
    });
    const part: Part = new Mesh(
      painted ? colorGeometry(surface, body, paintKeys(surface, body, solid)) : surface,
      material,
    );
    parts.add(part);
    place(part, body, !!result);
  }

  function picture(): string | null {
    scene.updateMatrixWorld();
    const box = around((parts.children as Part[]).map(preciseBox));
    if (box.isEmpty()) return null;
    const size = box.getSize(new Vector3());
    const halfHeight = Math.max(size.y, size.x / RATIO, 0.001) * HALF_FRAME;
    const distance = Math.max(1, 2 * size.length());
    const halfWidth = halfHeight * RATIO;
    const camera = new OrthographicCamera(-halfWidth, halfWidth, halfHeight, -halfHeight, 0.01, 3 * distance);
    camera.position.copy(box.getCenter(new Vector3()));
    camera.position.z += distance;
    canvas.getContext("2d")?.putImageData(snapshots.take(scene, camera), 0, 0);
    return canvas.toDataURL("image/jpeg", 0.87);
  }

  async function draw(bodies: Bodies): Promise<string | null> {
    if (!bodies.length || hasLostGraphics(renderer)) return null;
    needTruePixels();
    try {
      for (const body of bodies) await addPart(body);
      return picture();
    } finally {
      for (const part of parts.children as Part[]) {
        part.geometry.dispose();
        part.material.dispose();
      }
      parts.clear();
    }
  }

  /** There is one scene: whoever asks while a picture is being made waits for it. */
  return (bodies) => {
    const turn = last.then(() => draw(bodies));
    last = turn.catch(() => {});
    return turn;
  };
}
