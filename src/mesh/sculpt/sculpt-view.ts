/** The sculpting dialog's own 3D view: camera, light, and the ways between the screen and the surface. */
import {
  type BufferGeometry,
  Color,
  DirectionalLight,
  HemisphereLight,
  MathUtils,
  Mesh,
  MeshMatcapMaterial,
  MeshStandardMaterial,
  MOUSE,
  PerspectiveCamera,
  Plane,
  type Ray,
  Raycaster,
  Scene,
  TOUCH,
  Vector2,
  Vector3,
} from "three";
import { OrbitControls } from "three/addons/controls/OrbitControls.js";
import { createMatCapTexture } from "../../core/look/mat-cap.ts";
import type { Vec2 } from "../../core/model/types.ts";
import { on } from "../../core/platform/page-events.ts";
import { createRenderer, setSharpness } from "../../core/platform/renderer.ts";

const FIELD_OF_VIEW = 38;
const HALF_VIEW = Math.tan(MathUtils.degToRad(FIELD_OF_VIEW / 2));
/** The share of the view that the whole part fills at most. */
const FILLED = 0.78;

export interface SculptView {
  readonly canvas: HTMLCanvasElement;
  readonly controls: OrbitControls;
  /** Draws if anything has changed since the last frame. */
  drawFrame(): void;
  redraw(): void;
  showSurface(geometry: BufferGeometry): void;
  /** "clay", "metal" or the part's own colour. */
  setLook(look: string): void;
  /** Turns the camera so that the whole part is in view. */
  showAll(): void;
  /** From the camera through a point of the window. */
  rayAt(at: Vec2): Ray;
  /** The point under the pointer on the plane that goes through `through` and faces the camera. */
  onPlane(through: Vector3, at: Vec2): Vector3 | undefined;
  /** The unit vector from the camera into the view. */
  direction(): Vector3;
  /** How long a millimetre is on the screen at this point. */
  pixelsPerMillimetre(point: Vector3): number;
  dispose(): void;
}

export function createSculptView(place: HTMLElement, geometry: BufferGeometry, color: string): SculptView {
  const renderer = createRenderer({});
  const canvas = renderer.domElement;
  canvas.ariaLabel = "Tvaruj povrch tahem prstu nebo myši";
  place.replaceChildren(canvas);

  const clay = new MeshMatcapMaterial({ matcap: createMatCapTexture("clay") });
  const metal = new MeshMatcapMaterial({ matcap: createMatCapTexture("metal") });
  const colored = new MeshStandardMaterial({ color, roughness: 0.46, metalness: 0.16 });
  const surface = new Mesh<BufferGeometry, MeshMatcapMaterial | MeshStandardMaterial>(geometry, clay);
  const scene = new Scene();
  scene.background = new Color("#0e141e");
  const sun = new DirectionalLight("#fff6dc", 2.8);
  sun.position.set(90, 140, 110);
  scene.add(new HemisphereLight("#ffffff", "#5d6b7c", 2), sun, surface);

  const camera = new PerspectiveCamera(FIELD_OF_VIEW, 1, 0.01, 18_000);
  camera.position.set(120, 85, 130);
  const controls = new OrbitControls(camera, canvas);
  controls.enableDamping = true;
  controls.enablePan = false;
  controls.touches.TWO = TOUCH.DOLLY_ROTATE;
  controls.mouseButtons.RIGHT = MOUSE.ROTATE;

  function draw() {
    setSharpness(renderer, Math.min(1.5, devicePixelRatio || 1));
    renderer.render(scene, camera);
  }
  let isDirty = true;
  const redraw = () => {
    isDirty = true;
  };
  function resize() {
    const { clientWidth: width, clientHeight: height } = place;
    if (!width || !height) return;
    renderer.setSize(width, height);
    camera.aspect = width / height;
    camera.updateProjectionMatrix();
    // The canvas is empty now, and waiting for the next frame would flicker.
    draw();
  }
  const sizes = new ResizeObserver(resize);
  sizes.observe(place);
  canvas.addEventListener("webglcontextrestored", redraw);
  const stopFollowing = on("zelvorn:sharpness", redraw);

  const raycaster = new Raycaster();
  function rayAt([x, y]: Vec2) {
    const { left, top, width, height } = canvas.getBoundingClientRect();
    raycaster.setFromCamera(new Vector2((2 * (x - left)) / width - 1, 1 - (2 * (y - top)) / height), camera);
    return raycaster.ray;
  }
  const direction = () => camera.getWorldDirection(new Vector3());

  return {
    canvas,
    controls,
    redraw,
    drawFrame() {
      const moved = controls.update();
      if (isDirty || moved) draw();
      isDirty = false;
    },
    showSurface(next) {
      surface.geometry = next;
      redraw();
    },
    setLook(look) {
      surface.material = look === "clay" ? clay : look === "metal" ? metal : colored;
      redraw();
    },
    showAll() {
      resize();
      const box = surface.geometry.boundingBox!;
      const size = box.getSize(new Vector3());
      const extent = Math.max(size.x, size.y, size.z);
      const distance = Math.max(0.3 * extent, distanceToShow(size, camera.aspect));
      box.getCenter(controls.target);
      camera.position.copy(controls.target).addScaledVector(USUAL_SIDE, distance);
      controls.minDistance = Math.max(0.01, 0.1 * extent);
      controls.maxDistance = Math.max(1, 8 * distance);
      controls.update();
      redraw();
    },
    rayAt,
    onPlane(through, at) {
      const plane = new Plane().setFromNormalAndCoplanarPoint(direction(), through);
      return rayAt(at).intersectPlane(plane, new Vector3()) ?? undefined;
    },
    direction,
    pixelsPerMillimetre: (point) => canvas.clientHeight / (2 * camera.position.distanceTo(point) * HALF_VIEW),
    dispose() {
      sizes.disconnect();
      stopFollowing();
      controls.dispose();
      for (const material of [clay, metal]) material.matcap?.dispose();
      for (const material of [clay, metal, colored]) material.dispose();
      renderer.dispose();
      renderer.forceContextLoss();
      place.replaceChildren();
    },
  };
}

const USUAL_SIDE = new Vector3(1, 0.8, 1.35).normalize();

/** How far the camera stands from the middle of a box, seen from the usual side, to have all its corners well in view. */
function distanceToShow(size: Vector3, aspect: number): number {
  const right = new Vector3(0, 1, 0).cross(USUAL_SIDE).normalize();
  const up = new Vector3().crossVectors(USUAL_SIDE, right);
  const high = HALF_VIEW * FILLED;
  const wide = high * aspect;
  const corners = [0, 1, 2, 3, 4, 5, 6, 7].map((i) =>
    new Vector3(i & 1, (i >> 1) & 1, i >> 2).subScalar(0.5).multiply(size),
  );
  return Math.max(
    ...corners.map(
      (corner) =>
        corner.dot(USUAL_SIDE) + Math.max(Math.abs(corner.dot(right)) / wide, Math.abs(corner.dot(up)) / high),
    ),
  );
}
