import {
  Box3,
  BufferAttribute,
  BufferGeometry,
  DirectionalLight,
  Group,
  HemisphereLight,
  MathUtils,
  Mesh,
  MeshStandardMaterial,
  PerspectiveCamera,
  Scene,
  Vector3,
  WebGLRenderer,
} from "three";
import { OrbitControls } from "three/addons/controls/OrbitControls.js";
import { creasedNormals } from "../core/geometry/normals.ts";
import type { ShownPart } from "./shown-part.ts";

const FIELD_OF_VIEW = 38;
const DIRECTION = new Vector3(1, 1.4, 2).normalize();
/** Between the size of the sphere around the parts and the distance from which it is seen. */
const MARGIN = 1.15;

export interface DesignView {
  /** Shows these parts in place of the ones before, from the usual side. */
  show(parts: readonly ShownPart[]): void;
}

/** The rotatable picture of a design. It is drawn only when something moves; throws when the browser offers no WebGL. */
export function createDesignView(canvas: HTMLCanvasElement): DesignView {
  const renderer = new WebGLRenderer({ canvas, antialias: true, alpha: true });
  renderer.setPixelRatio(Math.min(devicePixelRatio, 2));
  const camera = new PerspectiveCamera(FIELD_OF_VIEW, 1, 0.1, 10_000);
  const sun = new DirectionalLight("#ffffff", 2);
  sun.position.set(1, 3, 2);
  const group = new Group();
  const scene = new Scene().add(new HemisphereLight("#ffffff", "#3b485b", 2), sun, group);
  const controls = new OrbitControls(camera, canvas);
  const draw = () => renderer.render(scene, camera);
  controls.addEventListener("change", draw);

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

  return {
    show(parts) {
      for (const { geometry, material } of group.children as Mesh<BufferGeometry, MeshStandardMaterial>[]) {
        geometry.dispose();
        material.dispose();
      }
      group.clear();
      if (!parts.length) return;
      group.add(...parts.map(meshOf));
      fitCanvas();
      const box = new Box3().setFromObject(group);
      const angle = Math.min(1, camera.aspect) * MathUtils.degToRad(FIELD_OF_VIEW);
      const distance = (box.getSize(new Vector3()).length() / (2 * Math.sin(angle / 2))) * MARGIN;
      box.getCenter(controls.target);
      camera.position.copy(controls.target).addScaledVector(DIRECTION, distance);
      controls.update();
      draw();
    },
  };
}

function meshOf({ name, color, corners, pos }: ShownPart): Mesh {
  const shape = new BufferGeometry()
    .setAttribute("position", new BufferAttribute(corners, 3))
    .setAttribute("normal", new BufferAttribute(creasedNormals(corners), 3));
  const mesh = new Mesh(shape, new MeshStandardMaterial({ color, roughness: 0.7 }));
  mesh.name = name;
  mesh.position.set(...pos);
  return mesh;
}
