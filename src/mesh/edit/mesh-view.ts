/** The mesh editor's own 3D view: camera, light, and what lies under the pointer. */
import {
  Box3,
  Color,
  DirectionalLight,
  GridHelper,
  HemisphereLight,
  Line3,
  PerspectiveCamera,
  Plane,
  Raycaster,
  Scene,
  Vector2,
  Vector3,
  type WebGLRenderer,
} from "three";
import { OrbitControls } from "three/addons/controls/OrbitControls.js";
import { edgeKey, type SelectionMode, sides } from "../../core/geometry/mesh-ops.ts";
import type { Vec2, Vec3 } from "../../core/model/types.ts";
import { oncePerFrame } from "../../core/platform/once-per-frame.ts";
import { on } from "../../core/platform/page-events.ts";
import { createRenderer, hasLostGraphics, setSharpness } from "../../core/platform/renderer.ts";
import type { EditedMesh, Item } from "./edited-mesh.ts";
import type { MeshLayers } from "./mesh-layers.ts";

export interface MeshView {
  readonly canvas: HTMLCanvasElement;
  readonly controls: OrbitControls;
  redraw(): void;
  /** Follows the size of its place; with `fit` the camera shows the whole mesh. */
  resize(fit?: boolean): void;
  /** What a tap at this point of the window selects. */
  pick(at: Vec2, mode: SelectionMode): Item | undefined;
  /** Where a point of the mesh stands in the window. */
  toWindow(point: Vec3): Vec2;
  /** The point under the pointer on the plane that goes through `through` and faces the camera. */
  onPlane(through: Vec3, at: Vec2): Vec3 | undefined;
  /** The unit vector from the model to the camera. */
  towardsCamera(): Vec3;
  dispose(): void;
}

/** Starting a drawing context and its shaders takes longest of all, so one serves every opening of the editor. */
let shared: WebGLRenderer | undefined;

function sharedRenderer(): WebGLRenderer {
  if (!shared || hasLostGraphics(shared)) shared = createRenderer({});
  return shared;
}

export function createMeshView(place: HTMLElement, edited: EditedMesh, layers: MeshLayers): MeshView {
  const renderer = sharedRenderer();
  const canvas = renderer.domElement;
  place.replaceChildren(canvas);

  const scene = new Scene();
  scene.background = new Color("#0e141e");
  const sun = new DirectionalLight("#fff6dc", 2.6);
  sun.position.set(90, 140, 110);
  const grid = new GridHelper(400, 40, "#2c435c", "#192638");
  scene.add(new HemisphereLight("#ffffff", "#5d6b7c", 2), sun, grid, layers.group);

  const camera = new PerspectiveCamera(45, 1, 0.1, 20_000);
  const controls = new OrbitControls(camera, canvas);
  function draw() {
    setSharpness(renderer, Math.min(1.5, devicePixelRatio || 1));
    renderer.render(scene, camera);
  }
  const frames = oncePerFrame(draw);
  const redraw = () => frames.add(undefined);
  controls.addEventListener("change", redraw);
  canvas.addEventListener("webglcontextrestored", redraw);
  const stopFollowing = on("zelvorn:sharpness", redraw);

  const raycaster = new Raycaster();
  function aim([x, y]: Vec2) {
    const { left, top, width, height } = canvas.getBoundingClientRect();
    raycaster.setFromCamera(new Vector2((2 * (x - left)) / width - 1, 1 - (2 * (y - top)) / height), camera);
    return raycaster;
  }
  const towardsCamera = () => camera.getWorldDirection(new Vector3()).negate();

  function showAll() {
    const box = new Box3().setFromPoints(edited.mesh.verts.map((point) => new Vector3(...point)));
    const diagonal = box.getSize(new Vector3()).length() || 10;
    box.getCenter(controls.target);
    camera.position.copy(controls.target).addScaledVector(new Vector3(0.9, 0.7, 1.1).normalize(), 1.4 * diagonal);
    camera.near = diagonal / 200;
    camera.far = 50 * diagonal;
    // Just below, where it does not shine through the underside.
    grid.position.y = box.min.y - diagonal / 1000;
    grid.scale.setScalar(Math.max(0.25, diagonal / 200));
  }

  function resize(fit = false) {
    const width = Math.max(1, place.clientWidth);
    const height = Math.max(1, place.clientHeight);
    renderer.setSize(width, height);
    camera.aspect = width / height;
    if (fit) showAll();
    camera.updateProjectionMatrix();
    controls.update();
    camera.updateMatrixWorld();
    // The canvas is empty after a change of its size, and waiting for the next frame would flicker.
    frames.drop();
    draw();
  }
  const sizes = new ResizeObserver(() => {
    // It also reports the size that was just drawn, and a second drawing makes the opening long without a graphics card.
    const { x, y } = renderer.getSize(new Vector2());
    if (x !== place.clientWidth || y !== place.clientHeight) resize();
  });
  sizes.observe(place);

  return {
    canvas,
    controls,
    redraw,
    resize,
    pick(at, mode) {
      const [hit] = aim(at).intersectObject(layers.surface);
      if (!hit) return undefined;
      const face = layers.faceOfTriangle(hit.faceIndex ?? 0);
      if (mode === "face") return face;
      const corner = (vertex: number) => new Vector3(...edited.mesh.verts[vertex]!);
      const corners = edited.mesh.faces[face]!;
      if (mode === "vert") return nearest(corners, (vertex) => corner(vertex).distanceTo(hit.point));
      const side = nearest([...sides(corners)], ([from, to]) =>
        new Line3(corner(from), corner(to)).closestPointToPoint(hit.point, true, new Vector3()).distanceTo(hit.point),
      );
      return side && edgeKey(...side);
    },
    toWindow(point) {
      const { x, y } = new Vector3(...point).project(camera);
      const { left, top, width, height } = canvas.getBoundingClientRect();
      return [left + ((x + 1) / 2) * width, top + ((1 - y) / 2) * height];
    },
    onPlane(through, at) {
      const plane = new Plane().setFromNormalAndCoplanarPoint(towardsCamera(), new Vector3(...through));
      return aim(at).ray.intersectPlane(plane, new Vector3())?.toArray();
    },
    towardsCamera: () => towardsCamera().toArray(),
    dispose() {
      frames.drop();
      sizes.disconnect();
      stopFollowing();
      canvas.removeEventListener("webglcontextrestored", redraw);
      controls.dispose();
      grid.dispose();
      layers.dispose();
      renderer.renderLists.dispose();
      place.replaceChildren();
    },
  };
}

/** The first of those with the smallest distance. */
function nearest<Item>(items: readonly Item[], distance: (item: Item) => number): Item | undefined {
  let best: { item: Item; away: number } | undefined;
  for (const item of items) {
    const away = distance(item);
    if (!best || away < best.away) best = { item, away };
  }
  return best?.item;
}
