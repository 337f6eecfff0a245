/**
 * What the demonstrations are made of: small drawings, 420 units wide, whose parts move through the keyframes of a style
 * sheet. Their texts and markup are constants of this app.
 */

export interface WikiDemo {
  readonly id: string;
  /** The text of its tab. */
  readonly label: string;
  readonly caption: string;
  readonly svg: string;
}

export interface WikiStage {
  readonly demos: readonly [WikiDemo, ...WikiDemo[]];
}

export type Point = readonly [x: number, y: number];

const WIDTH = 420;

/** Every drawing has its own copy; they are alike, so it doesn't matter which one the page finds. */
const SVG_DEFS = `<defs>
<filter id="wk-shadow" x="-30%" y="-30%" width="180%" height="180%">
<feDropShadow dx="0" dy="2" stdDeviation="2" flood-color="black" flood-opacity="0.55"/>
</filter>
<pattern id="wk-grid" width="24" height="24" patternUnits="userSpaceOnUse"><path d="M24 0H0V24" stroke="var(--line)"/></pattern>
</defs>`;

/** `name` says what the animation shows, for those who don't see it. */
export const drawing = (height: number, name: string, content: string): string =>
  frame(height, name, `${SVG_DEFS}${background(height)}${grid(height)}${content}`);

/** Without the grid behind it. */
export const plainDrawing = (height: number, name: string, content: string): string =>
  frame(height, name, `${SVG_DEFS}${background(height)}${content}`);

/** Nothing in it moves, floats or lies on a grid. */
export const stillDrawing = (height: number, name: string, content: string): string =>
  frame(height, name, background(height) + content);

const frame = (height: number, name: string, content: string) =>
  `<svg viewBox="0 0 ${WIDTH} ${height}" role="img" aria-label="${name}">${content}</svg>`;
const background = (height: number) => `<rect width="${WIDTH}" height="${height}" fill="var(--bg)"/>`;
const grid = (height: number) => `<rect width="${WIDTH}" height="${height}" fill="url(#wk-grid)" opacity="0.55"/>`;

/** A mouse arrow or a touching finger; what it points at lies at the origin. */
export const pointerSvg = (pc: boolean): string =>
  pc
    ? '<path d="M0 0V17L4.4 13.2 7.4 20 10.4 18.7 7.5 12.1 13.2 11.8Z" class="wk-arrow" filter="url(#wk-shadow)"/>'
    : '<circle r="10" class="wk-finger"/><circle r="4" class="wk-finger-dot"/>';

/**
 * The attribute that lets an element run through a set of keyframes for ever. Whatever comes later in the round has begun
 * in the one before, so that it doesn't stand there in the meantime as it is drawn.
 */
export const moving = (keyframes: string, seconds: number, start = 0, easing = "ease-in-out"): string =>
  `style="${motion(keyframes, seconds, start, easing)}"`;
const motion = (keyframes: string, seconds: number, start = 0, easing = "ease-in-out") =>
  `animation: wk-${keyframes} ${seconds}s ${easing} ${start - seconds}s infinite`;

/** For what goes `to` another place or size and back, and for the hand that comes `from` elsewhere to drag it there. */
export const dragged = (seconds: number, to: string, from = "none"): string =>
  `style="--from: ${from}; --to: ${to}; ${motion("drag", seconds)}"`;

export const flying = (seconds: number, to: string, start = 0): string =>
  `style="--to: ${to}; ${motion("fly", seconds, start)}"`;

export const text = ([x, y]: Point, content: string, kind = ""): string =>
  `<text x="${x}" y="${y}" class="${kind}">${content}</text>`;

/** A dashed arrow along which something flows. */
export const flow = ([x, y]: Point, length: number, seconds: number): string =>
  `<path d="M${x} ${y}h${length}" class="wk-flow" ${moving("flow", seconds, 0, "linear")}/>
<path d="M${x + length - 1} ${y - 4}l6 4-6 4" class="wk-flow-end"/>`;

/** A key of the keyboard, which may be `pressed` by an animation. */
export function key([x, y]: Point, name: string, pressed = ""): string {
  const width = Math.max(32, 14 + 8.5 * name.length);
  return `<g ${pressed}><rect x="${x}" y="${y}" width="${width}" height="30" rx="7" class="wk-raised"/>
${text([x + width / 2, y + 20], name, "wk-mid wk-strong")}</g>`;
}

/** A small label that lies beside what it measures. */
export function chip([x, y]: Point, content: string): string {
  const width = 18 + 7.4 * content.length;
  return `<rect x="${x - width / 2}" y="${y - 14}" width="${width}" height="26" rx="7" fill="var(--panel)" stroke="var(--line)"/>
${text([x, y + 3.5], content, "wk-mid wk-strong")}`;
}

/** A sheet that stands for a file, which may fly away. */
export const fileCard = ([x, y]: Point, name: string, flight = ""): string =>
  `<g ${flight}><path d="M${x + 6} ${y}h32l14 14v40a6 6 0 0 1-6 6h-40a6 6 0 0 1-6-6v-48a6 6 0 0 1 6-6Z" class="wk-raised"/>
<path d="M${x + 38} ${y}v8a6 6 0 0 0 6 6h8" class="wk-raised"/>${text([x + 26, y + 41], name, "wk-mid wk-strong")}</g>`;
