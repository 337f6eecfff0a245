/** From a drawing to a solid, a rounded edge, and a live mirror. */
import { chip, dragged, drawing, moving, type Point, pointerSvg, text, type WikiStage } from "./drawing.ts";
import { box, faces, path, project, type Size } from "./solids.ts";

const HEIGHT = 166;

/** A box that comes up out of its drawing, which hides what is still below the ground. */
function extrusion(pc: boolean): string {
  const at: Point = [190, 108];
  // The height of 38 is written again by hand in the measure (`v-38`) and in the pointer's way
  // (`translateY(-38px)`), so all three have to change together. The label of 24 mm is plain text
  // and follows from none of them.
  const size: Size = [76, 38, 76];
  const [x, z] = [size[0] / 2, size[2] / 2];
  const drawn = path([
    [-x, 0, -z],
    [x, 0, -z],
    [x, 0, z],
    [-x, 0, z],
  ]);
  const [left, near, right] = [project([-x, 0, z]), project([x, 0, z]), project([x, 0, -z])];
  // The clip runs along the two near edges of the base, from -65.8 0 over 0 38 to 65.8 0, and then
  // up to -120, above the highest corner of the box at -76. It sits on the group around the moving
  // one, so it stays on the ground while the box moves through it.
  return `<clipPath id="wk-ground"><path d="M${left.join(" ")}L${near.join(" ")}L${right.join(" ")}V-120H${left[0]}Z"/></clipPath>
<g transform="translate(${at.join(" ")})"><path d="${drawn}" class="wk-lit" stroke-width="1.5"/>
<g clip-path="url(#wk-ground)"><g ${moving("cad-rise", 4.2)}>${box([0, 0], size)}</g></g>
<g ${moving("after", 4.2)}><path d="M88 0v-38M83 0h10M83-38h10" class="wk-measure"/>${chip([130, -15], "24 mm")}</g>
<g transform="translate(4 4)"><g ${dragged(4.2, "translateY(-38px)", "translate(90px, 32px)")}>${pointerSvg(pc)}</g></g></g>
${text([20, 34], "Skica", "wk-title")}${text([20, 54], "→ Vytáhnout")}`;
}

function rounding(): string {
  const size: Size = [96, 52, 96];
  const { top, front, side } = faces(size);
  const [, near] = project([48, 0, 48]);
  // The nearest corner of the base lies at 48, so the top end of the upright edge is 48 - 52 = -4.
  const edge = near - size[1];
  // The curve leaves the sharp corner 17.3 to each side, where the top's edges are 10 higher, at
  // -14. No space stands before `edge - 10`, so it has to stay negative for its minus sign to part
  // the numbers. The other numbers are worked out by hand for this size. The walls end at 16, a
  // little under the bend, which is painted last and leaves no seam.
  const round = `<path class="wk-top" d="M0-100L83.1-52 17.3${edge - 10}Q0 ${edge} -17.3${edge - 10}L-83.1-52Z"/>
<path class="wk-front" d="M-83.1 0L-16 38.8V-13.2L-83.1-52Z"/><path class="wk-side" d="M83.1 0L16 38.8V-13.2L83.1-52Z"/>
<path fill="url(#wk-bend)" d="M-17.3 38Q0 48 17.3 38V-14Q0-4-17.3-14Z"/>`;
  // The sharp box is painted over the rounded one, with the chosen edge drawn from 48 up to -4.
  // Its own opacity is 0, so without an animation the rounded box is what remains.
  return `<linearGradient id="wk-bend"><stop stop-color="color-mix(in srgb, var(--part) 90%, var(--well))"/>
<stop offset="1" stop-color="color-mix(in srgb, var(--part) 72%, var(--well))"/></linearGradient>
<g transform="translate(190 108)">${round}
<g ${moving("before", 4.2)} opacity="0"><path class="wk-top" d="${top}"/><path class="wk-front" d="${front}"/><path class="wk-side" d="${side}"/>
<path d="M0 ${near}V${edge}" stroke="var(--sel)" stroke-width="4"/></g></g>
<g ${moving("after", 4.2)}>${chip([352, 70], "R 4 mm")}</g>`;
}

/** Half of a wing seen from the front, and the same half mirrored. */
function mirroring(): string {
  // The half is drawn from x = 12 to the right of a plane at 0, so flipping it about 0 leaves the
  // same gap on the other side.
  const half = `<path class="wk-front" d="M12 44H44L116 74V94L60 90 44 112H12Z"/><path class="wk-top" d="M12 44H44L116 74 60 62H12Z"/><circle cx="40" cy="86" r="8" class="wk-hole"/>`;
  // The flip has a group of its own inside the moving one. There it cannot be replaced by a CSS
  // transform, and -52px still means to the left on the screen, against 52px for the twin.
  return `<path d="M210 14V134" class="wk-plane"/>${text([210, 154], "osa X", "wk-mid wk-note")}
<g transform="translate(210 0)"><g class="wk-selected" ${dragged(3.8, "translateX(-52px)")}><g transform="scale(-1 1)">${half}</g></g>
<g class="wk-twin" ${dragged(3.8, "translateX(52px)")}>${half}</g></g>`;
}

export const modellingStage = (pc: boolean): WikiStage => ({
  demos: [
    {
      id: "extrude",
      label: "📐 Skica → 3D",
      caption: pc
        ? "Nakresli obdélník nebo kruh, klikni na tlačítko pro vytažení a z plochy je přesné těleso."
        : "Nakresli obdélník nebo kruh, klepni na tlačítko pro vytažení a z plochy je přesné těleso.",
      svg: drawing(HEIGHT, "Animace vytažení skici do výšky", extrusion(pc)),
    },
    {
      id: "fillet",
      label: "◢ Zaoblení hrany",
      caption: pc
        ? "Přepni výběr na hrany, klikni na hranu a zadej poloměr: zaoblení uvidíš hned v náhledu."
        : "Přepni výběr na hrany, klepni na hranu a zadej poloměr: zaoblení uvidíš hned v náhledu.",
      svg: drawing(HEIGHT, "Animace zaoblení hrany", rounding()),
    },
    {
      id: "mirror",
      label: "⇄ Živé zrcadlení X",
      caption: "Se zapnutým živým zrcadlením se každá změna vlevo hned ukáže i vpravo.",
      svg: drawing(HEIGHT, "Animace zrcadlení dílu podle osy X", mirroring()),
    },
  ],
});
