import {
  BufferGeometry,
  Color,
  DirectionalLight,
  DoubleSide,
  Float32BufferAttribute,
  Group,
  HemisphereLight,
  Line,
  LineBasicMaterial,
  LineSegments,
  Mesh,
  MeshBasicMaterial,
  PlaneGeometry,
  type Scene,
  ShadowMaterial,
  Vector3,
} from "three";

/** What always surrounds the parts: light, the floor that catches their shadows, and the guides. */
export interface Bed {
  readonly sun: DirectionalLight;
  readonly floor: Mesh;
  readonly grid: LineSegments;
  /** Marks the plane X = 0. */
  readonly symmetryGuide: Group;
}

export function furnish(scene: Scene): Bed {
  scene.background = new Color("#0e141e");
  const sun = sunLight();
  const floor = shadowFloor();
  const grid = centimetreGrid();
  const symmetryGuide = guideOfSymmetry();
  scene.add(new HemisphereLight("#ffffff", "#899b82", 2.7), sun, floor, grid, symmetryGuide);
  return { sun, floor, grid, symmetryGuide };
}

function sunLight(): DirectionalLight {
  const sun = new DirectionalLight("#fff6dc", 3.2);
  sun.position.set(70, 150, 70);
  sun.castShadow = true;
  sun.shadow.mapSize.set(1024, 1024);
  sun.shadow.bias = -0.001;
  const box = sun.shadow.camera;
  [box.left, box.right, box.top, box.bottom] = [-200, 200, 200, -200];
  return sun;
}

function shadowFloor(): Mesh {
  const floor = new Mesh(new PlaneGeometry(2000, 2000), new ShadowMaterial({ opacity: 0.13 }));
  floor.rotation.x = -Math.PI / 2;
  floor.position.y = -0.1;
  floor.receiveShadow = true;
  return floor;
}

const HALF_GRID = 500;
const CELL = 10;
const PIECE = 100;

/**
 * Every line is made of pieces: of a long one that ends behind the camera, some renderers draw nothing, and the bed would
 * be empty just where somebody looks at it closely.
 */
function centimetreGrid(): LineSegments {
  const points: number[] = [];
  const colors: number[] = [];
  const [axis, line] = [new Color("#2c435c"), new Color("#192638")];
  for (let at = -HALF_GRID; at <= HALF_GRID; at += CELL) {
    for (let from = -HALF_GRID; from < HALF_GRID; from += PIECE) {
      const to = from + PIECE;
      points.push(at, 0, from, at, 0, to, from, 0, at, to, 0, at);
      for (let end = 0; end < 4; end++) colors.push(...(at ? line : axis));
    }
  }
  const geometry = new BufferGeometry()
    .setAttribute("position", new Float32BufferAttribute(points, 3))
    .setAttribute("color", new Float32BufferAttribute(colors, 3));
  return new LineSegments(geometry, new LineBasicMaterial({ vertexColors: true, transparent: true, opacity: 0.48 }));
}

function guideOfSymmetry(): Group {
  const guide = new Group();
  const wall = new Mesh(
    new PlaneGeometry(280, 140),
    new MeshBasicMaterial({ color: "#38bdf8", transparent: true, opacity: 0.08, side: DoubleSide, depthWrite: false }),
  );
  wall.rotation.y = Math.PI / 2;
  wall.position.y = 70;
  guide.add(guideLine([0, 0.12, -280], [0, 0.12, 280], "#38bdf8", 0.95));
  guide.add(guideLine([-18, 0.12, 0], [18, 0.12, 0], "#ff9f1a", 0.85), wall);
  guide.visible = false;
  return guide;
}

type Point = [number, number, number];
function guideLine(from: Point, to: Point, color: string, opacity: number): Line {
  const ends = new BufferGeometry().setFromPoints([new Vector3(...from), new Vector3(...to)]);
  return new Line(ends, new LineBasicMaterial({ color, transparent: true, opacity }));
}
