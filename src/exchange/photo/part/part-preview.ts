/** A small 3D view of the finished part. Loaded with the first one, as the renderer is large. */
import {
  BufferAttribute,
  BufferGeometry,
  Color,
  DirectionalLight,
  HemisphereLight,
  LineBasicMaterial,
  LineSegments,
  Mesh,
  MeshStandardMaterial,
  PerspectiveCamera,
  Scene,
} from "three";
import { OrbitControls } from "three/addons/controls/OrbitControls.js";
import type { CadResult } from "../../../core/model/types.ts";
import { createRenderer, setSharpness } from "../../../core/platform/renderer.ts";

export type PartPreview = ReturnType<typeof createPhotoPreview>;

const FIELD_OF_VIEW = 38;

export function createPhotoPreview(place: HTMLElement) {
  const renderer = createRenderer({});
  const canvas = renderer.domElement;
  canvas.setAttribute("aria-label", "Otáčející se 3D náhled dílu");
  place.prepend(canvas);

  const scene = new Scene();
  scene.background = new Color("#e8eef7");
  const sun = new DirectionalLight("white", 3);
  sun.position.set(70, 120, 100);
  scene.add(new HemisphereLight("white", "#70829c", 3), sun);
  const camera = new PerspectiveCamera(FIELD_OF_VIEW, 1, 0.1, 20_000);
  const controls = Object.assign(new OrbitControls(camera, canvas), {
    enableDamping: true,
    minDistance: 2,
    maxDistance: 10_000,
  });
  const surface = new MeshStandardMaterial({ color: "#4d8ada", metalness: 0.08, roughness: 0.4 });
  const edge = new LineBasicMaterial({ color: "#214977", opacity: 0.65, transparent: true });
  // Undefined until the first part is shown and again after clear, and frame and the drawing loop
  // both do nothing in that state.
  let model: Mesh | undefined;
  let largest = 0;

  function clear() {
    if (!model) return;
    scene.remove(model);
    // Dropping the reference doesn't free the buffers on the graphics card, so the geometries of
    // the solid and of its edges are disposed here. The two materials are shared by successive
    // models and must outlive them.
    model.geometry.dispose();
    for (const child of model.children) (child as LineSegments).geometry.dispose();
    model = undefined;
  }

  function resize() {
    const { clientWidth: width, clientHeight: height } = place;
    // A hidden place measures 0 × 0, which would make the aspect NaN, so the camera keeps its last
    // good shape.
    if (!width || !height) return;
    renderer.setSize(width, height);
    camera.aspect = width / height;
    camera.updateProjectionMatrix();
  }

  /** Looks at the whole part, from above or at an angle. */
  function frame(top = false) {
    if (!model) return;
    // The distance at which the longest side just fills the view's height. Dividing by 360 gives
    // half the angle in radians: for a side of 100 it is 50 / tan 19°, about 145.
    const toSee = largest / (2 * Math.tan((FIELD_OF_VIEW * Math.PI) / 360));
    // On a place narrower than it is high the width is the tighter limit: at an aspect of 0.5 the
    // distance doubles, and with the margin of 1.35 the 145 become about 392.
    const away = toSee * Math.max(1, 1 / camera.aspect) * 1.35;
    // The tiny x keeps the line of sight off the camera's vertical up axis, so that this line
    // settles which way the view from above is turned.
    if (top) camera.position.set(0.001, away, 0);
    else camera.position.set(0.7 * away, 0.65 * away, 0.85 * away);
    controls.target.set(0, 0, 0);
    controls.update();
  }

  new ResizeObserver(resize).observe(place);
  return {
    show({ mesh, edgeMesh, size }: CadResult) {
      clear();
      model = new Mesh(
        new BufferGeometry()
          .setAttribute("position", new BufferAttribute(mesh.vertices, 3))
          .setAttribute("normal", new BufferAttribute(mesh.normals, 3))
          .setIndex(new BufferAttribute(mesh.triangles, 1)),
        surface,
      );
      const lines = new BufferGeometry().setAttribute("position", new BufferAttribute(edgeMesh.lines, 3));
      model.add(new LineSegments(lines, edge));
      scene.add(model);
      largest = Math.max(...size);
      // Must come before frame, which reads the camera's aspect.
      resize();
      frame();
    },
    clear,
    fit: frame,
    /** Nothing is drawn while nobody sees it. */
    setVisible(visible: boolean) {
      // Size changes are skipped while the place is hidden, so they are caught up on before
      // drawing starts.
      if (visible) resize();
      renderer.setAnimationLoop(
        visible
          ? () => {
              if (!model) return;
              // Damping lets a turn run on after the finger has left, and it only advances by an
              // update in each frame.
              controls.update();
              setSharpness(renderer, Math.min(2, devicePixelRatio || 1));
              renderer.render(scene, camera);
            }
          : null,
      );
    },
  };
}
