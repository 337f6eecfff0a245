/*
 * Shows where a plane would cut a part, in a small 3D view that can be turned. Both halves draw
 * the same geometry and differ only in colour and clipping plane, so moving the cut changes two
 * planes and a sheet but no triangles. There is no render loop: a picture is drawn when the cut,
 * the camera, the size or the sharpness changes, or a lost context returns. The owner has to call
 * dispose at the end.
 */
import {
  BufferAttribute,
  BufferGeometry,
  DirectionalLight,
  DoubleSide,
  HemisphereLight,
  Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  PerspectiveCamera,
  Plane,
  PlaneGeometry,
  Scene,
  Vector3,
} from "three";
import { OrbitControls } from "three/addons/controls/OrbitControls.js";
import { on } from "../../core/platform/page-events.ts";
import { createRenderer, setSharpness } from "../../core/platform/renderer.ts";
import type { PlaneCutRequest } from "./split-body.ts";

export interface CutPreview {
  /** Half the width of everything that a plane could cut. */
  readonly radius: number;
  show(cut: Pick<PlaneCutRequest, "normal" | "offset" | "keep">): void;
  dispose(): void;
}

const FRONT = new Vector3(0, 0, 1);

/** The part in two colours with the plane between them; each half is the whole part, clipped. */
export function createCutPreview(place: HTMLElement, positions: Float32Array): CutPreview {
  const shape = new BufferGeometry().setAttribute("position", new BufferAttribute(positions, 3));
  shape.computeVertexNormals();
  shape.computeBoundingSphere();
  const { radius, center } = shape.boundingSphere!;

  const halves = ["#ebad75", "#59bfb5"].map((color) => {
    const side = new Plane();
    const material = new MeshStandardMaterial({ color, side: DoubleSide, clippingPlanes: [side] });
    return { side, mesh: new Mesh(shape, material) };
  });
  const plane = new Mesh(
    new PlaneGeometry(2.25 * radius, 2.25 * radius),
    new MeshBasicMaterial({ color: "#a6bce3", transparent: true, opacity: 0.16, side: DoubleSide, depthWrite: false }),
  );
  const sun = new DirectionalLight("#ffffff", 1.5);
  sun.position.set(2, 3, 1);
  const meshes = [...halves.map(({ mesh }) => mesh), plane];
  const scene = new Scene().add(...meshes, sun, new HemisphereLight("#ffffff", "#8888aa", 2));

  const renderer = createRenderer({ alpha: true });
  // Without this, three.js ignores the clipping planes of materials, and both halves would show
  // whole.
  renderer.localClippingEnabled = true;
  place.replaceChildren(renderer.domElement);
  const camera = new PerspectiveCamera(38, 1, 0.01, 30_000);
  // The length is set before the centre is added, so it is the distance from the part. At 38
  // degrees a sphere fills a square view from about 3.1 radii.
  camera.position
    .set(1, 0.85, 1.2)
    .setLength(3.8 * radius)
    .add(center);
  const controls = new OrbitControls(camera, renderer.domElement);
  controls.target.copy(center);
  controls.update();
  function draw() {
    setSharpness(renderer, Math.min(devicePixelRatio, 2));
    renderer.render(scene, camera);
  }
  controls.addEventListener("change", draw);
  renderer.domElement.addEventListener("webglcontextrestored", draw);
  const stopFollowing = on("zelvorn:sharpness", draw);
  const sized = new ResizeObserver(() => {
    const { clientWidth, clientHeight } = place;
    // A hidden place has no width; the observer reports again once it has one.
    if (!clientWidth) return;
    renderer.setSize(clientWidth, clientHeight);
    camera.aspect = clientWidth / clientHeight;
    camera.updateProjectionMatrix();
    draw();
  });
  sized.observe(place);

  // Offsets count from the origin, not from the part: a centre 30 away and a radius of 20 give 50.
  return {
    radius: radius + center.length(),
    // The normal must have length 1, for the offset as well as for the rotation.
    show({ normal, offset, keep }) {
      const up = new Vector3(...normal);
      halves.forEach(({ side, mesh }, i) => {
        // A plane keeps what lies on its normal's side: with the normal up and offset 10, half 0
        // shows everything above 10, and half 1, negated, everything below.
        side.set(up, -offset);
        if (i) side.negate();
        mesh.visible = keep === "both" || keep === String(i);
      });
      plane.quaternion.setFromUnitVectors(FRONT, up);
      plane.position.copy(up).multiplyScalar(offset);
      draw();
    },
    dispose() {
      sized.disconnect();
      stopFollowing();
      controls.dispose();
      for (const { geometry, material } of meshes) {
        geometry.dispose();
        material.dispose();
      }
      renderer.dispose();
      // Browsers allow only a limited number of live contexts, so this one is given back at once.
      renderer.forceContextLoss();
      place.replaceChildren();
    },
  };
}
