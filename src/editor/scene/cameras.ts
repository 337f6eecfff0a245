import { type Box3, Frustum, MathUtils, OrthographicCamera, PerspectiveCamera, Vector3 } from "three";
import { OrbitControls } from "three/addons/controls/OrbitControls.js";
import type { Vec3 } from "../../core/model/types.ts";

const FIELD_OF_VIEW = 38;
const HALF_VIEW = Math.tan(MathUtils.degToRad(FIELD_OF_VIEW / 2));
const USUAL_TARGET: Vec3 = [0, 15, 0];
const USUAL_PLACE: Vec3 = [130, 115, 155];
const USUAL_DIRECTION: Vec3 = [1, 0.8, 1];
/** Distance when the camera stands on its target and so has none. */
const USUAL_DISTANCE = 180;

/** The controls work the camera's place out anew in every frame, which never gives quite the same one. */
const STILL = 1e-6;
/** Air around a model that just fits. */
const MARGIN = 1.08;

/** The last seconds of a glide move the picture by less than this from one frame to the next. */
const VISIBLE_PIXELS = 0.1;

export interface Size {
  readonly width: number;
  readonly height: number;
}

/** Where the camera stood, so that a passing view can give it back. */
export interface SavedView {
  readonly position: Vector3;
  readonly target: Vector3;
  readonly size: Size;
}

/** A perspective and an orthographic camera that look at the same target and take turns. */
export interface Cameras {
  readonly controls: OrbitControls;
  active(): PerspectiveCamera | OrthographicCamera;
  isOrtho(): boolean;
  setOrtho(ortho: boolean): void;
  /** Distance to the target. */
  distance(): number;
  /** Lets the camera glide on after the hand has let go; returns whether anybody could see the difference. */
  glide(): boolean;
  /** Looks at the target from this side. */
  lookFrom(direction: Vec3): void;
  /** Shows the whole box, from the usual side or from where the camera is now. Without a box the empty bed. */
  frame(box: Box3 | undefined, keepDirection?: boolean): void;
  /** How much of a box is in the picture: 1 when all of it is, 0 when nothing. */
  seenOf(box: Box3): 0 | 0.5 | 1;
  /** Shows one part from where the camera is now. */
  focus(box: Box3): void;
  /** Looks at a sphere from a side, as closely as it fits but at least from this distance. */
  closeUp(centre: Vector3, radius: number, direction: Vector3, atLeast: number): void;
  /**
   * The canvas has another size. With `keepScale` the picture keeps its scale when the height alone has changed, but the
   * camera steps back for a `model` that was in view as a whole and would be cut.
   */
  resize(size: Size, keepScale: boolean, model?: Box3): void;
  /** Of the canvas. */
  size(): Size;
  save(): SavedView;
  restore(view: SavedView): void;
}

/**
 * `moved` is called after every change of what the camera sees. Without a canvas nobody but the app moves it. `covered`
 * gives the pixels at a side of the view that lie under tools.
 */
export function createCameras(canvas: HTMLElement | null, moved: () => void, covered = () => 0): Cameras {
  const perspective = new PerspectiveCamera(FIELD_OF_VIEW, 1, 0.1, 30_000);
  const orthographic = new OrthographicCamera(-1, 1, 1, -1, -15_000, 30_000);
  perspective.position.set(...USUAL_PLACE);
  const controls = new OrbitControls<PerspectiveCamera | OrthographicCamera>(perspective, canvas);
  controls.target.set(...USUAL_TARGET);
  controls.enableDamping = true;
  controls.maxPolarAngle = 0.995 * Math.PI;
  controls.minDistance = 5;
  controls.maxDistance = 18_000;
  controls.update();
  controls.addEventListener("change", moved);

  let size: Size = { width: 390, height: 500 };
  let measured = false;
  /** What was seen before the window began to grow or shrink, and where the camera was put for that. */
  let chosen: { view: SavedView; from: Vector3 } | undefined;
  const active = () => controls.object;
  const isOrtho = () => active() === orthographic;
  const distance = () => active().position.distanceTo(controls.target);
  const aspect = () => size.width / Math.max(1, size.height);
  const direction = () => active().position.clone().sub(controls.target).normalize();
  /** Half of the narrower of the two angles of view. */
  const halfAngle = () => Math.min(MathUtils.degToRad(FIELD_OF_VIEW) / 2, Math.atan(HALF_VIEW * perspective.aspect));

  const save = (): SavedView => ({ position: active().position.clone(), target: controls.target.clone(), size });

  /** The orthographic view shows in the plane of the target what the perspective one shows there. */
  function syncOrthoFrustum(): void {
    const halfHeight = Math.max(20, distance() || USUAL_DISTANCE) * HALF_VIEW;
    orthographic.top = halfHeight;
    orthographic.bottom = -halfHeight;
    orthographic.right = halfHeight * aspect();
    orthographic.left = -orthographic.right;
    orthographic.updateProjectionMatrix();
  }
  /** How far away the camera has to be for the whole box. */
  function distanceToSee({ min, max }: Box3, { width, height }: Size): number {
    const turn = active().quaternion.clone().invert();
    const needed = [min.x, max.x].flatMap((x) =>
      [min.y, max.y].flatMap((y) =>
        [min.z, max.z].map((z) => {
          const corner = new Vector3(x, y, z).sub(controls.target).applyQuaternion(turn);
          const aside = Math.max(Math.abs(corner.y), (Math.abs(corner.x) * height) / width) / HALF_VIEW;
          return isOrtho() ? aside * orthographic.zoom : aside + corner.z;
        }),
      ),
    );
    return Math.max(...needed);
  }
  /** Where a view of another height keeps its scale, unless a model that was whole would be cut. */
  function placeFor(next: Size, { position, target, size: before }: SavedView, model?: Box3): Vector3 {
    const side = position.clone().sub(target);
    const away = side.length();
    const wasWhole = model && !model.isEmpty() && distanceToSee(model, before) <= away;
    const least = wasWhole ? distanceToSee(model, next) * MARGIN : 0;
    return target.clone().addScaledVector(side, Math.max(next.height / before.height, least / away));
  }
  function settle(): void {
    if (isOrtho()) syncOrthoFrustum();
    controls.update();
    // Points are projected before the next frame, too.
    active().updateMatrixWorld();
    moved();
  }
  function stand(target: Vector3, from: Vector3, away: number): void {
    endGlide(controls);
    controls.target.copy(target);
    active().position.copy(target).addScaledVector(from, away);
    orthographic.zoom = 1;
    settle();
  }
  function showBox(box: Box3, from: Vector3, atLeast: number, margin: number): void {
    const diagonal = box.getSize(new Vector3()).length();
    const away = Math.max(atLeast, (diagonal / (2 * Math.sin(halfAngle()))) * margin);
    const centre = box.getCenter(new Vector3());
    stand(centre, from, away);
    // A wide model would reach under the tools.
    const beside = distanceToSee(box, { ...size, width: size.width - 2 * covered() });
    if (covered() && beside > away) stand(centre, from, beside);
  }

  return {
    controls,
    active,
    isOrtho,
    distance,
    glide() {
      const before = active().position.clone();
      if (!controls.update()) return false;
      const shift = active().position.distanceTo(before) / distance();
      return (shift * size.height) / (2 * HALF_VIEW) > VISIBLE_PIXELS;
    },
    setOrtho(ortho) {
      if (ortho === isOrtho()) return;
      const old = active();
      const next = ortho ? orthographic : perspective;
      next.position.copy(old.position);
      next.quaternion.copy(old.quaternion);
      if (ortho) orthographic.zoom = 1;
      else {
        const away = Math.max(20, distance()) / Math.max(0.05, orthographic.zoom || 1);
        next.position.copy(controls.target).addScaledVector(direction(), away);
        perspective.aspect = aspect();
        perspective.updateProjectionMatrix();
      }
      controls.object = next;
      settle();
    },
    lookFrom(from) {
      endGlide(controls);
      const away = Math.max(40, distance() || USUAL_DISTANCE);
      active()
        .position.copy(controls.target)
        .addScaledVector(new Vector3(...from).normalize(), away);
      settle();
    },
    frame(box, keepDirection = false) {
      if (box && !box.isEmpty()) {
        showBox(box, keepDirection ? direction() : new Vector3(...USUAL_DIRECTION).normalize(), 70, 1.2);
        return;
      }
      const target = new Vector3(...USUAL_TARGET);
      const from = new Vector3(...USUAL_PLACE).sub(target);
      stand(target, from, 1);
    },
    seenOf(box) {
      const camera = active();
      const { projectionMatrix, matrixWorldInverse } = camera;
      const picture = new Frustum().setFromProjectionMatrix(projectionMatrix.clone().multiply(matrixWorldInverse));
      if (picture.planes.every((plane) => plane.distanceToPoint(nearest(box, plane.normal)) >= 0)) return 1;
      return picture.intersectsBox(box) ? 0.5 : 0;
    },
    focus: (box) => showBox(box, direction(), 50, 1.35),
    closeUp(centre, radius, from, atLeast) {
      const side = from.lengthSq() < 1e-8 ? direction() : from.clone().normalize();
      stand(centre, side, Math.max(atLeast, (radius / Math.sin(halfAngle())) * 1.35));
    },
    resize(next, keepScale, model) {
      const isAsWide = Math.abs(next.width - size.width) < 1;
      const place = active().position;
      if (chosen && chosen.from.distanceTo(place) > STILL * distance()) chosen = undefined;
      // A lower view that gets its height back together with another width shows the model as before, too.
      if (measured && keepScale && next.height !== size.height && (isAsWide || chosen)) {
        chosen ??= { view: save(), from: place.clone() };
        place.copy(placeFor(next, chosen.view, model));
      }
      if (!isAsWide) chosen = undefined;
      measured = true;
      size = next;
      perspective.aspect = next.width / next.height;
      perspective.updateProjectionMatrix();
      settle();
      chosen?.from.copy(active().position);
    },
    size: () => size,
    save,
    restore(view) {
      endGlide(controls);
      controls.target.copy(view.target);
      const away = view.position.clone().sub(view.target);
      if (view.size.height > 0 && view.size.width === size.width) away.multiplyScalar(size.height / view.size.height);
      active().position.copy(view.target).add(away);
      settle();
    },
  };
}

/** The corner of a box that lies least far in a direction. */
const nearest = ({ min, max }: Box3, { x, y, z }: Vector3): Vector3 =>
  new Vector3(x > 0 ? min.x : max.x, y > 0 ? min.y : max.y, z > 0 ? min.z : max.z);

/** Before a camera is put somewhere: what is left of a glide would take it away from there. */
export function endGlide(controls: OrbitControls<PerspectiveCamera | OrthographicCamera>): void {
  controls.enableDamping = false;
  controls.update();
  controls.enableDamping = true;
}
