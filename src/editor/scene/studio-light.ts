import {
  BackSide,
  BoxGeometry,
  Color,
  DoubleSide,
  Mesh,
  MeshBasicMaterial,
  PlaneGeometry,
  PMREMGenerator,
  Scene,
  type Texture,
  type WebGLRenderer,
} from "three";

type Triple = readonly [number, number, number];
const PANELS: readonly { size: readonly [number, number]; at: Triple; color: string; light: number }[] = [
  { size: [5, 2], at: [0, 2.9, 0], color: "#ffffff", light: 3 },
  { size: [2.5, 3], at: [-4.9, 0.5, 1], color: "#fff1dd", light: 2.2 },
  { size: [2.5, 3], at: [4.9, 0.8, -1.5], color: "#dde8ff", light: 1.6 },
  // The strip draws the bright line along glossy edges.
  { size: [8, 0.6], at: [0, -1.5, -4.9], color: "#ffffff", light: 0.8 },
];

const environments = new WeakMap<WebGLRenderer, Texture>();

/** The reflections of a small photo studio, made once for a renderer. */
export function studioEnvironment(renderer: WebGLRenderer): Texture {
  let environment = environments.get(renderer);
  if (!environment) {
    const studio = buildStudio();
    const filter = new PMREMGenerator(renderer);
    environment = filter.fromScene(studio, 0.035).texture;
    environments.set(renderer, environment);
    filter.dispose();
    for (const { geometry, material } of studio.children as Mesh<PlaneGeometry, MeshBasicMaterial>[]) {
      geometry.dispose();
      material.dispose();
    }
  }
  return environment;
}

/** What was drawn into a texture is gone with the drawing context that the system took away. */
export const forgetStudio = (renderer: WebGLRenderer): void => void environments.delete(renderer);

function buildStudio(): Scene {
  const studio = new Scene();
  studio.add(new Mesh(new BoxGeometry(10, 6, 10), new MeshBasicMaterial({ color: "#30343c", side: BackSide })));
  for (const { size, at, color, light } of PANELS) {
    const glow = new Color(color).multiplyScalar(light);
    const panel = new Mesh(new PlaneGeometry(...size), new MeshBasicMaterial({ color: glow, side: DoubleSide }));
    panel.position.set(...at);
    panel.lookAt(0, 0, 0);
    studio.add(panel);
  }
  return studio;
}
