/** What floats over the sculpture: the circle of the brush and the line of a cut. */
import type { Vec2 } from "../../core/model/types.ts";
import { byId } from "../../core/platform/elements.ts";

interface StrokeMarks {
  /** `diameter` in pixels; without one the brush is on no surface. */
  showCursor(at?: Vec2, diameter?: number): void;
  showCut(from: Vec2, to: Vec2): void;
  hideCut(): void;
}

export function createStrokeMarks(canvas: HTMLCanvasElement): StrokeMarks {
  const cursor = byId("sculpt-cursor");
  const cut = document.querySelector<SVGElement>("#sculpt-trim")!;
  const line = cut.querySelector("line")!;
  function inView([x, y]: Vec2): Vec2 {
    const { left, top } = canvas.getBoundingClientRect();
    return [x - left, y - top];
  }
  return {
    showCursor(at, diameter) {
      cursor.hidden = !at || !diameter;
      if (!at || !diameter) return;
      const [x, y] = inView(at);
      cursor.style.width = cursor.style.height = `${diameter}px`;
      cursor.style.translate = `${x - diameter / 2}px ${y - diameter / 2}px`;
    },
    showCut(from, to) {
      const [x1, y1] = inView(from);
      const [x2, y2] = inView(to);
      for (const [name, value] of Object.entries({ x1, y1, x2, y2 })) line.setAttribute(name, String(value));
      cut.removeAttribute("hidden");
    },
    hideCut: () => cut.setAttribute("hidden", ""),
  };
}
