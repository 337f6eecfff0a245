import { MeshBasicMaterial, MOUSE, type Object3D, OrthographicCamera, type Scene, TOUCH, Vector3 } from "three";
import { OrbitControls } from "three/addons/controls/OrbitControls.js";
import { createRenderer, setSharpness } from "../../core/platform/renderer.ts";
import { around, looseBox } from "./bounds.ts";
import { endGlide } from "./cameras.ts";
import type { BodyMesh } from "./displayed-part.ts";

/** A view from straight above with a renderer of its own, in which parts are see-through silhouettes. */
export interface Plan {
  readonly canvas: HTMLCanvasElement;
  readonly camera: OrthographicCamera;
  /** Shows the whole model; takes effect with the next size. */
  frame(): void;
  setSize(width: number, height: number): void;
  /** Draws when something has changed or the view was moved; returns whether it still glides. */
  redraw(changed: boolean): boolean;
}

interface PlanHost {
  readonly scene: Scene;
  /** What has no place in the plan. */
  readonly only3D: readonly Object3D[];
  meshes(): readonly BodyMesh[];
  invalidate(): void;
}

const HEIGHT = 15_000;
const SMALLEST_FRAME = 20;
const MARGIN = 0.65;
/** A glide that moves the picture by less than this from one frame to the next has ended. */
const VISIBLE_PIXELS = 0.1;

/** Throws when the browser has no room for a second renderer. */
export function createPlan({ scene, only3D, meshes, invalidate }: PlanHost): Plan {
  const renderer = createRenderer({});
  const canvas = renderer.domElement;
  canvas.ariaLabel = "Model shora";
  canvas.setAttribute("role", "img");

  const camera = new OrthographicCamera(-1, 1, 1, -1, 0.1, 2 * HEIGHT);
  camera.up.set(0, 0, -1);
  camera.position.set(0, HEIGHT, 0);
  const controls = new OrbitControls(camera, canvas);
  controls.enableRotate = false;
  controls.enableDamping = true;
  controls.minZoom = 0.1;
  controls.maxZoom = 40;
  controls.mouseButtons.LEFT = MOUSE.PAN;
  controls.touches.ONE = TOUCH.PAN;
  controls.addEventListener("change", invalidate);
  canvas.addEventListener("webglcontextrestored", invalidate);

  const silhouette = new MeshBasicMaterial({ color: "#91a7bb", transparent: true, opacity: 0.24, depthWrite: false });
  /** Half of what the shorter side shows, in mm. */
  let frame = 100;
  let size = { width: 0, height: 0 };

  function draw(): void {
    const shown = meshes().filter(({ userData }) => !userData.pending);
    const materials = shown.map((mesh) => mesh.material);
    const hidden = only3D.filter(({ visible }) => visible);
    // That texture lives in the other renderer.
    const { environment } = scene;
    scene.environment = null;
    for (const mesh of shown) mesh.material = silhouette;
    for (const thing of hidden) thing.visible = false;
    try {
      setSharpness(renderer, Math.min(devicePixelRatio, 1.5));
      renderer.render(scene, camera);
    } finally {
      scene.environment = environment;
      shown.forEach((mesh, i) => {
        mesh.material = materials[i]!;
      });
      for (const thing of hidden) thing.visible = true;
    }
  }

  return {
    canvas,
    camera,
    frame() {
      const box = around(meshes().map(looseBox));
      const centre = box.isEmpty() ? new Vector3() : box.getCenter(new Vector3());
      const extent = box.getSize(new Vector3());
      endGlide(controls);
      frame = Math.max(SMALLEST_FRAME, MARGIN * extent.x, MARGIN * extent.z);
      camera.zoom = 1;
      camera.position.copy(centre).setY(centre.y + HEIGHT);
      controls.target.copy(centre);
    },
    setSize(width, height) {
      const ratio = width / height;
      camera.right = frame * Math.max(1, ratio);
      camera.left = -camera.right;
      camera.top = frame * Math.max(1, 1 / ratio);
      camera.bottom = -camera.top;
      camera.updateProjectionMatrix();
      controls.update();
      if (width === size.width && height === size.height) return;
      size = { width, height };
      renderer.setSize(width, height);
      // The canvas is empty now; waiting for the next frame would flicker.
      draw();
    },
    redraw(changed) {
      const before = camera.position.clone();
      const moved = controls.update();
      if (changed || moved) draw();
      const pixels = (size.height * camera.zoom) / (camera.top - camera.bottom);
      return moved && camera.position.distanceTo(before) * pixels > VISIBLE_PIXELS;
    },
  };
}
