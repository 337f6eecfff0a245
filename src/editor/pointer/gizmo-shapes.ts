import {
  BoxGeometry,
  type BufferGeometry,
  ConeGeometry,
  CylinderGeometry,
  DoubleSide,
  Group,
  Mesh,
  MeshBasicMaterial,
  type Raycaster,
  SphereGeometry,
  TorusGeometry,
  type Vector3,
} from "three";
import { AXES, type Axis } from "../../core/model/axes.ts";
import type { Transform } from "../state/transform-rules.ts";

const COLORS = ["#ef4444", "#22c55e", "#3b82f6"] as const;
const HELD = "#fbbf24";
const CENTRE = "#f8fafc";
const OPACITY = 0.95;
const FADED = 0.35;
/** Ten degrees: closer to the view's own direction, a pixel of the hand would be many millimetres of the part. */
const FROM_END = 0.985;

/** One handle: what is seen, and the much thicker shape that a finger finds. */
interface Handle {
  readonly axis: Axis;
  readonly isStraight: boolean;
  readonly group: Group;
  readonly material: MeshBasicMaterial;
  readonly target: Mesh;
}

interface GizmoShapes {
  /** Everything that is drawn, one unit long. */
  readonly group: Group;
  show(what: Transform): void;
  /** Puts away what can't be dragged from here: a handle seen from its end. The view's direction is in the gizmo's frame. */
  seenAlong(direction: Vector3): void;
  /** The axis whose handle the ray meets first. */
  hit(ray: Raycaster): Axis | undefined;
  /** Marks the handle that is held, or none. */
  hold(axis: Axis | undefined): void;
}

export function createGizmoShapes(): GizmoShapes {
  const group = new Group();
  group.renderOrder = 20;
  const handles: Record<Transform, Handle[]> = {
    pos: AXES.map((axis) => arrow(axis)),
    rot: AXES.map((axis) => ring(axis)),
    size: AXES.map((axis) => grip(axis)),
  };
  group.add(...Object.values(handles).flatMap((all) => all.map((handle) => handle.group)));
  group.add(drawn(new SphereGeometry(0.08, 12, 10), overlay(CENTRE), 23));

  let shown: readonly Handle[] = [];
  return {
    group,
    show(what) {
      shown = handles[what];
      for (const handle of Object.values(handles).flat()) handle.group.visible = shown.includes(handle);
    },
    seenAlong(direction) {
      const isFromEnd = (axis: Axis) => Math.abs(direction.getComponent(axis)) > FROM_END;
      for (const { axis, group, isStraight } of shown) group.visible = !(isStraight && isFromEnd(axis));
    },
    hit(ray) {
      const [nearest] = ray.intersectObjects(shown.filter(({ group }) => group.visible).map(({ target }) => target));
      return shown.find(({ target }) => target === nearest?.object)?.axis;
    },
    hold(held) {
      for (const { axis, material } of shown) {
        material.color.set(axis === held ? HELD : COLORS[axis]);
        material.opacity = held === undefined ? OPACITY : axis === held ? 1 : FADED;
      }
    },
  };
}

const overlay = (color: string) =>
  new MeshBasicMaterial({ color, opacity: OPACITY, transparent: true, depthTest: false, depthWrite: false });

/** Drawn over the model: a handle inside a part could not be taken otherwise. */
function drawn(geometry: BufferGeometry, material: MeshBasicMaterial, order: number, height = 0): Mesh {
  const mesh = new Mesh(geometry, material);
  mesh.position.y = height;
  mesh.renderOrder = order;
  return mesh;
}

function handle(axis: Axis, material: MeshBasicMaterial, seen: Mesh[], target: BufferGeometry, height = 0): Handle {
  const group = new Group();
  const touched = new Mesh(target, new MeshBasicMaterial({ side: DoubleSide }));
  touched.position.y = height;
  touched.visible = false;
  group.add(...seen, touched);
  return { axis, isStraight: height > 0, group, material, target: touched };
}

/** Arrows and grips are built upright. */
function alongAxis(made: Handle): Handle {
  if (made.axis === 0) made.group.rotation.z = -Math.PI / 2;
  if (made.axis === 2) made.group.rotation.x = Math.PI / 2;
  return made;
}

function arrow(axis: Axis): Handle {
  const material = overlay(COLORS[axis]);
  const shaft = drawn(new CylinderGeometry(0.032, 0.032, 0.78, 12), material, 21, 0.39);
  const tip = drawn(new ConeGeometry(0.115, 0.28, 16), material, 22, 0.88);
  return alongAxis(handle(axis, material, [shaft, tip], new CylinderGeometry(0.19, 0.19, 1.08, 10), 0.56));
}

function grip(axis: Axis): Handle {
  const material = overlay(COLORS[axis]);
  const shaft = drawn(new CylinderGeometry(0.03, 0.03, 0.76, 10), material, 21, 0.38);
  const tip = drawn(new BoxGeometry(0.17, 0.17, 0.17), material, 22, 0.82);
  return alongAxis(handle(axis, material, [shaft, tip], new CylinderGeometry(0.19, 0.19, 1, 10), 0.52));
}

/** Rings are built around Z. */
function ring(axis: Axis): Handle {
  const material = overlay(COLORS[axis]);
  const seen = drawn(new TorusGeometry(0.86, 0.03, 10, 48), material, 21);
  const made = handle(axis, material, [seen], new TorusGeometry(0.86, 0.14, 8, 32));
  if (axis === 0) made.group.rotation.y = Math.PI / 2;
  if (axis === 1) made.group.rotation.x = Math.PI / 2;
  return made;
}
