import {
  Box3,
  BufferAttribute,
  BufferGeometry,
  DirectionalLight,
  Group,
  HemisphereLight,
  type Light,
  MathUtils,
  Mesh,
  MeshStandardMaterial,
  PerspectiveCamera,
  Scene,
  Vector3,
} from "three";
import { OrbitControls } from "three/addons/controls/OrbitControls.js";
import { creasedNormals } from "../core/geometry/normals.ts";
import type { Vec3 } from "../core/model/types.ts";
import { on } from "../core/platform/page-events.ts";
import { createRenderer, setSharpness } from "../core/platform/renderer.ts";
import type { ShownPart } from "./shown-part.ts";

/** How a stage shows what stands on it. */
export interface Stage {
  /** In degrees, from the top of the picture to its bottom. */
  readonly fieldOfView: number;
  readonly lights: readonly Light[];
}

const DESIGN_STAGE: Stage = {
  fieldOfView: 38,
  lights: [new HemisphereLight("#ffffff", "#3b485b", 2), lightFrom([1, 3, 2], "#ffffff", 2)],
};
/** Where the usual side is, seen from the parts. */
const FRONT_ABOVE: Vec3 = [1, 1.4, 2];
/** Between the size of the sphere around the parts and the distance from which it is seen. */
const MARGIN = 1.15;

export interface DesignView {
  /** Shows these parts in place of the ones before, from the usual side or from the given one. */
  show(parts: readonly ShownPart[], side?: Vec3): void;
  /** The side to which the hand has turned it. */
  side(): Vec3;
  /** Gives what is shown other colours, seen from where the hand has turned it. */
  paint(colors: readonly string[]): void;
}

export function lightFrom(side: Vec3, color: string, intensity: number): Light {
  const light = new DirectionalLight(color, intensity);
  light.position.set(...side);
  return light;
}

/** The rotatable picture of a design. It is drawn only when something moves; throws when the browser offers no WebGL. */
export function createDesignView(canvas: HTMLCanvasElement, stage = DESIGN_STAGE): DesignView {
  const renderer = createRenderer({ canvas, alpha: true });
  const camera = new PerspectiveCamera(stage.fieldOfView, 1, 0.1, 10_000);
  const group = new Group();
  const scene = new Scene().add(...stage.lights, group);
  const controls = new OrbitControls(camera, canvas);
  function draw() {
    setSharpness(renderer, Math.min(devicePixelRatio, 2));
    renderer.render(scene, camera);
  }
  controls.addEventListener("change", draw);
  canvas.addEventListener("webglcontextrestored", draw);
  on("zelvorn:sharpness", draw);

  function fitCanvas() {
    const { clientWidth, clientHeight } = canvas;
    if (!clientWidth) return;
    renderer.setSize(clientWidth, clientHeight, false);
    camera.aspect = clientWidth / clientHeight;
    camera.updateProjectionMatrix();
  }
  new ResizeObserver(() => {
    fitCanvas();
    draw();
  }).observe(canvas);

  const meshes = () => group.children as Mesh<BufferGeometry, MeshStandardMaterial>[];

  return {
    show(parts, side = FRONT_ABOVE) {
      for (const { geometry, material } of meshes()) {
        geometry.dispose();
        material.dispose();
      }
      group.clear();
      if (!parts.length) return;
      group.add(...parts.map(meshOf));
      fitCanvas();
      const box = new Box3().setFromObject(group);
      const angle = Math.min(1, camera.aspect) * MathUtils.degToRad(stage.fieldOfView);
      const distance = (box.getSize(new Vector3()).length() / (2 * Math.sin(angle / 2))) * MARGIN;
      box.getCenter(controls.target);
      camera.position.copy(controls.target).addScaledVector(new Vector3(...side).normalize(), distance);
      controls.update();
      camera.zoom = roomAround(box, camera);
      camera.updateProjectionMatrix();
      draw();
    },
    side: () => camera.position.clone().sub(controls.target).toArray(),
    paint(colors) {
      meshes().forEach(({ material }, i) => {
        material.color.set(colors[i]!);
      });
      draw();
    },
  };
}

/** Flat and long parts leave most of the picture empty: how much larger they may be shown, so that they can still be turned. */
function roomAround({ min, max }: Box3, camera: PerspectiveCamera): number {
  camera.zoom = 1;
  camera.updateProjectionMatrix();
  camera.updateMatrixWorld();
  const corners = [min.x, max.x].flatMap((x) =>
    [min.y, max.y].flatMap((y) => [min.z, max.z].map((z) => new Vector3(x, y, z).project(camera))),
  );
  const reach = Math.max(...corners.flatMap(({ x, y }) => [Math.abs(x), Math.abs(y)]));
  return MathUtils.clamp(0.85 / reach, 1, 2);
}

const MATT = { roughness: 0.7, metalness: 0 };

function meshOf({ name, color, corners, pos, finish = MATT }: ShownPart): Mesh {
  const shape = new BufferGeometry()
    .setAttribute("position", new BufferAttribute(corners, 3))
    .setAttribute("normal", new BufferAttribute(creasedNormals(corners), 3));
  const mesh = new Mesh(shape, new MeshStandardMaterial({ color, ...finish }));
  mesh.name = name;
  mesh.position.set(...pos);
  return mesh;
}
