import "./view-cube.css";
import type { Camera } from "three";
import type { Vec3 } from "../../core/model/types.ts";
import { byId } from "../../core/platform/elements.ts";

interface ViewCube {
  /** Turns the cube as the camera sees the model. */
  sync(camera: Camera): void;
  setVisible(visible: boolean): void;
}

/** From which side each face looks at the model. Straight from above or below, the camera would not know where up is. */
const SIDES: readonly (readonly [face: string, from: Vec3])[] = [
  ["front", [0, 0, 1]],
  ["back", [0, 0, -1]],
  ["right", [1, 0, 0]],
  ["left", [-1, 0, 0]],
  ["top", [0, 1, 0.001]],
  ["bottom", [0, -1, 0.001]],
];

/** The cube in the corner of the 3D view: it shows which side is in view, and its faces turn the camera. */
export function setupViewCube(onSelectView: (from: Vec3) => void): ViewCube {
  const element = byId("view-cube-wrap");
  const cube = element.querySelector<HTMLElement>(".view-cube");
  for (const [face, from] of SIDES) {
    element.querySelector(`.vc-${face}`)?.addEventListener("click", (event) => {
      event.stopPropagation();
      onSelectView(from);
    });
  }
  return {
    sync({ matrixWorldInverse }) {
      if (cube && !element.hidden)
        cube.style.transform = `translateZ(-27px) ${pageRotation(matrixWorldInverse.elements)}`;
    },
    setVisible(visible) {
      element.hidden = !visible;
    },
  };
}

/** The rotation of a view matrix as the page writes it, whose Y axis points down. */
function pageRotation(view: readonly number[]): string {
  const turned = view.map((value, i) => ((i % 4 === 1) === (i >= 4 && i < 8) ? value : -value));
  const columns = [0, 4, 8].flatMap((first) => [...turned.slice(first, first + 3), 0]);
  const entries = [...columns, 0, 0, 0, 1].map((value) => (Math.abs(value) < 0.000001 ? 0 : value));
  return `matrix3d(${entries.join()})`;
}
