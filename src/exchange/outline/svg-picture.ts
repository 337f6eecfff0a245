/**
 * The shapes of an SVG file where the browser itself puts them: a copy with nothing but their geometry and paint is laid
 * out out of sight, so that nested pictures, reused shapes, transformations, percentages and inherited colours are read
 * by the browser's own rules.
 */
import { Refusal } from "../../core/model/refusal.ts";

const SVG = "http://www.w3.org/2000/svg";
const SHAPES = new Set(["path", "polygon", "polyline", "line", "rect", "circle", "ellipse", "image"]);
/** What only others refer to, such as a clip path, is never seen itself. */
const GROUPS = new Set(["svg", "g", "a", "switch"]);

const GEOMETRY = [
  ...["transform", "viewBox", "preserveAspectRatio", "x", "y", "width", "height", "d", "points"],
  ...["x1", "y1", "x2", "y2", "cx", "cy", "r", "rx", "ry"],
];
const PAINT = ["fill", "stroke", "fill-opacity", "stroke-opacity", "visibility", "font-size", "stroke-width"];
const PLACEMENT = ["transform", "transform-origin", "transform-box"];

/** The class of a box that stands for a text. */
export const LETTERS = "letters";

/** The class of a group with something that is seen only through a window, and of the window, its first child. */
export const [FRAMED, WINDOW] = ["framed", "window"];

/** Of all shapes together, also those that are reused again and again. */
const MOST_SHAPES = 50_000;

/** Gives the copy of the file to `read` while it is laid out. */
export function withPicture<Result>(file: Element, read: (picture: SVGSVGElement) => Result): Result {
  const host = document.createElement("div");
  host.style.cssText = "position: fixed; visibility: hidden; width: 0; height: 0; overflow: hidden";
  const picture = copyOf(file);
  // Behind a shadow root the page's own styles don't reach it.
  host.attachShadow({ mode: "open" }).append(picture);
  document.body.append(host);
  try {
    return read(picture);
  } finally {
    host.remove();
  }
}

function copyOf(file: Element): SVGSVGElement {
  const styleOf = stylesIn(file);
  const around = new Set<Element>();
  let count = 0;

  function copied(source: Element, name = source.localName, children: Iterable<Element> = source.children) {
    const styles = styleOf(source);
    if (propertyOf(source, styles, "display") === "none") return undefined;
    if (Number.parseFloat(propertyOf(source, styles, "opacity")) === 0) return undefined;
    if (++count > MOST_SHAPES) throw new Refusal("Obrázek je příliš složitý. Ulož do SVG jen obrys dílu.");
    const copy = document.createElementNS(SVG, name) as SVGElement;
    for (const attribute of GEOMETRY) {
      const value = source.getAttribute(attribute);
      if (value !== null) copy.setAttribute(attribute, value);
    }
    for (const property of PAINT) copy.style.setProperty(property, harmless(propertyOf(source, styles, property)));
    for (const property of PLACEMENT) copy.style.setProperty(property, lastOf(styles, property));
    for (const child of GROUPS.has(name) ? children : []) {
      const part = seen(child);
      if (part) copy.append(part);
    }
    return copy;
  }

  function seen(source: Element): SVGElement | undefined {
    const copy = drawn(source);
    const opening = copy && openingOf(source);
    if (!opening) return copy;
    around.add(opening);
    const [framed, place, edge] = [document.createElementNS(SVG, "g"), copied(source, "g", []), copied(opening, "g")];
    around.delete(opening);
    framed.classList.add(FRAMED);
    if (place && edge) {
      place.classList.add(WINDOW);
      place.append(edge);
      framed.append(place);
    }
    framed.append(copy);
    return framed;
  }

  function drawn(source: Element): SVGElement | undefined {
    if (source.localName === "use") return reused(source);
    if (source.localName === "text") return letters(source);
    return GROUPS.has(source.localName) || SHAPES.has(source.localName) ? copied(source) : undefined;
  }

  /** The clip path or mask through which an element is seen, unless it is measured by the element itself. */
  function openingOf(source: Element): Element | undefined {
    const styles = styleOf(source);
    const paint = `${propertyOf(source, styles, "clip-path")} ${propertyOf(source, styles, "mask")}`;
    const name = paint.match(/url\(\s*["']?#([^"')]+)/)?.[1];
    const opening = name && file.querySelector(`#${CSS.escape(name)}`);
    if (!opening || around.has(opening)) return undefined;
    const units = [opening.getAttribute("clipPathUnits"), opening.getAttribute("maskContentUnits")];
    return units.includes("objectBoundingBox") ? undefined : opening;
  }

  /** Letters have no outline here, but their place shows how much is missing without them. */
  function letters(text: Element): SVGElement | undefined {
    const box = copied(text, "rect");
    box?.setAttribute("width", `${0.5 * (text.textContent ?? "").trim().length}em`);
    box?.setAttribute("height", "1em");
    box?.classList.add(LETTERS);
    return box;
  }

  /** A group that is moved to the place of use, and in it what is used. */
  function reused(use: Element): SVGElement | undefined {
    const name = (use.getAttribute("href") ?? use.getAttributeNS("http://www.w3.org/1999/xlink", "href"))?.trim();
    const target = name?.startsWith("#") ? file.querySelector(`#${CSS.escape(name.slice(1))}`) : undefined;
    const group = copied(use, "g");
    if (!group || !target || around.has(target)) return undefined;
    around.add(target);
    const isPicture = target.localName === "symbol" || target.localName === "svg";
    const content = isPicture ? copied(target, "svg") : seen(target);
    around.delete(target);
    if (!content) return undefined;
    const [x, y] = ["x", "y"].map((side) => Number.parseFloat(use.getAttribute(side) ?? "") || 0);
    const place = document.createElementNS(SVG, "g");
    place.setAttribute("transform", `translate(${x} ${y})`);
    for (const side of isPicture ? ["width", "height"] : []) {
      const value = use.getAttribute(side);
      if (value !== null) content.setAttribute(side, value);
    }
    place.append(content);
    group.append(place);
    return group;
  }

  const picture = copied(file) ?? document.createElementNS(SVG, "svg");
  picture.style.visibility ||= "visible";
  return picture as SVGSVGElement;
}

type Styles = readonly CSSStyleDeclaration[];

/** What the file's own style sheets and style attributes say about an element, the decisive last. */
function stylesIn(file: Element): (element: Element) => Styles {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(Array.from(file.querySelectorAll("style"), ({ textContent }) => textContent).join("\n"));
  const found = new Map<Element, CSSStyleDeclaration[]>();
  for (const rule of sheet.cssRules) {
    if (!(rule instanceof CSSStyleRule)) continue;
    for (const element of file.querySelectorAll(rule.selectorText)) {
      const styles = found.get(element);
      if (styles) styles.push(rule.style);
      else found.set(element, [rule.style]);
    }
  }
  return (element) => {
    const own = document.createElement("i").style;
    own.cssText = element.getAttribute("style") ?? "";
    return [...(found.get(element) ?? []), own];
  };
}

const lastOf = (styles: Styles, property: string): string =>
  styles.findLast((style) => style.getPropertyValue(property))?.getPropertyValue(property) ?? "";

const propertyOf = (element: Element, styles: Styles, property: string): string =>
  lastOf(styles, property) || (element.getAttribute(property) ?? "");

/** A colour that is fetched from elsewhere is some colour; nothing is fetched. */
const harmless = (paint: string): string => (/url\(/i.test(paint) ? "gray" : paint);
