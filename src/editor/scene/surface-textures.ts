import { CanvasTexture, type Material, RepeatWrapping, SRGBColorSpace, type Texture } from "three";

const SIZE = 256;

/** Millimetres that one repeat of the picture covers. */
const REPEAT = new Map([
  ["carbon", 12],
  ["wood", 60],
]);
const DEFAULT_REPEAT = 40;

/**
 * Covers a material with a pattern that is projected from three sides of the world, so that any surface can wear it,
 * with texture coordinates or without.
 */
export function addTexture(material: Material, kind: string, layer: number): void {
  if (!kind || kind === "none") return;
  const uniforms = {
    patternMap: { value: kind === "layers" ? null : canvasTexture(kind) },
    patternScale: { value: 1 / (REPEAT.get(kind) ?? DEFAULT_REPEAT) },
    layerHeight: { value: Math.max(0.05, layer || 0.2) },
  };
  material.onBeforeCompile = (shader) => {
    Object.assign(shader.uniforms, uniforms);
    shader.vertexShader = shader.vertexShader
      .replace("#include <common>", `#include <common>\n${VARYINGS}`)
      .replace("#include <project_vertex>", `#include <project_vertex>\n${WORLD_PLACE}`);
    shader.fragmentShader = shader.fragmentShader
      .replace("#include <common>", `#include <common>\n${VARYINGS}\n${UNIFORMS}`)
      .replace("#include <map_fragment>", `#include <map_fragment>\n${kind === "layers" ? LAYERS : THREE_SIDES}`);
  };
  material.customProgramCacheKey = () => `kx-tex-${kind}`;
}

const VARYINGS = "varying vec3 patternPoint;\nvarying vec3 patternNormal;";
const UNIFORMS = "uniform sampler2D patternMap;\nuniform float patternScale;\nuniform float layerHeight;";
const WORLD_PLACE = `
  patternPoint = (modelMatrix * vec4(transformed, 1.0)).xyz;
  patternNormal = normalize(mat3(modelMatrix) * objectNormal);`;
/** A soft groove at every layer boundary. */
const LAYERS = `
  float inLayer = fract(patternPoint.y / layerHeight);
  float ridge = smoothstep(0.0, 0.35, inLayer) * (1.0 - smoothstep(0.65, 1.0, inLayer));
  diffuseColor.rgb *= 0.82 + 0.18 * ridge;`;
const THREE_SIDES = `
  vec3 side = pow(abs(normalize(patternNormal)), vec3(4.0));
  side /= side.x + side.y + side.z;
  vec3 pattern = texture2D(patternMap, patternPoint.zy * patternScale).rgb * side.x
    + texture2D(patternMap, patternPoint.xz * patternScale).rgb * side.y
    + texture2D(patternMap, patternPoint.xy * patternScale).rgb * side.z;
  diffuseColor.rgb *= pattern * 1.15;`;

type Pen = CanvasRenderingContext2D;
const PAINTERS = new Map<string, (pen: Pen, random: () => number) => void>([
  ["carbon", paintCarbon],
  ["wood", paintWood],
  ["brushed", paintBrushed],
]);
const textures = new Map<string, Texture>();

function canvasTexture(kind: string): Texture {
  const known = PAINTERS.has(kind) ? kind : "checker";
  let texture = textures.get(known);
  if (!texture) {
    const canvas = document.createElement("canvas");
    canvas.width = canvas.height = SIZE;
    const pen = canvas.getContext("2d");
    if (pen) (PAINTERS.get(known) ?? paintChecker)(pen, seededRandom());
    texture = new CanvasTexture(canvas);
    texture.wrapS = texture.wrapT = RepeatWrapping;
    texture.colorSpace = SRGBColorSpace;
    textures.set(known, texture);
  }
  return texture;
}

/** The same numbers on every run, so that a part keeps its grain. */
function seededRandom(): () => number {
  let state = 7;
  return () => {
    state = (state * 16807) % 2147483647;
    return state / 2147483647;
  };
}

function paintCarbon(pen: Pen): void {
  const cell = 32;
  for (let x = 0; x < SIZE; x += cell) {
    for (let y = 0; y < SIZE; y += cell) {
      const lying = ((x + y) / cell) % 2 === 0;
      const thread = pen.createLinearGradient(x, y, lying ? x + cell : x, lying ? y : y + cell);
      thread.addColorStop(0, "#5a5a5a");
      thread.addColorStop(0.5, "#d8d8d8");
      thread.addColorStop(1, "#5a5a5a");
      pen.fillStyle = thread;
      pen.fillRect(x, y, cell, cell);
      pen.strokeStyle = "#202020";
      pen.lineWidth = 2;
      pen.strokeRect(x + 1, y + 1, cell - 2, cell - 2);
    }
  }
}

function paintWood(pen: Pen, random: () => number): void {
  pen.fillStyle = "#d8d8d8";
  pen.fillRect(0, 0, SIZE, SIZE);
  for (let y = 0; y < SIZE; y++) {
    const ring = 0.5 + 0.5 * Math.sin(0.18 * y + 4 * Math.sin(0.031 * y));
    pen.fillStyle = `rgba(80, 50, 20, ${0.08 + 0.22 * ring})`;
    pen.fillRect(0, y, SIZE, 1);
  }
  for (let i = 0; i < 260; i++) {
    pen.fillStyle = `rgba(60, 35, 10, ${random() * 0.12})`;
    pen.fillRect(random() * SIZE, random() * SIZE, 18 + random() * 50, 1);
  }
}

function paintBrushed(pen: Pen, random: () => number): void {
  pen.fillStyle = "#c8c8c8";
  pen.fillRect(0, 0, SIZE, SIZE);
  for (let i = 0; i < 1400; i++) {
    const level = Math.floor(150 + random() * 105);
    pen.fillStyle = `rgba(${level}, ${level}, ${level}, 0.35)`;
    pen.fillRect(random() * SIZE, random() * SIZE, 30 + random() * 120, 1);
  }
}

function paintChecker(pen: Pen): void {
  for (let column = 0; column < 4; column++) {
    for (let row = 0; row < 4; row++) {
      pen.fillStyle = (column + row) % 2 ? "#e8e8e8" : "#8a8a8a";
      pen.fillRect(column * 64, row * 64, 64, 64);
    }
  }
}
