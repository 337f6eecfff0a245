/**
 * Writes other texts over those of the page, and can put the page's own back: its translation, and its wording for the
 * mouse. What the person has written stays untouched.
 */

const ATTRIBUTES = ["title", "placeholder", "aria-label", "label", "alt"];
const WITH_ATTRIBUTES = ATTRIBUTES.map((name) => `[${name}]`).join();
/** Texts of the user, and texts that nobody reads. */
const SKIPPED = '[translate="no"], script, style, [contenteditable]:not([contenteditable="false"])';

interface Written {
  own: string;
  shown: string;
}

interface TextLayer {
  /** Writes over every text and attribute of a part of the page that has another form. */
  apply(root: Node): void;
  restore(root: Node): void;
}

/** `rewrite` gives the other form of a text, if it has one; `place` is where it stands. */
export function createTextLayer(rewrite: (text: string, place: Element) => string | undefined): TextLayer {
  /** What was written over which text, by attribute name or "" for a text node. What the app has changed since is new. */
  const written = new WeakMap<Node, Map<string, Written>>();

  return {
    apply(root) {
      visit(root, (node, attribute, place) => {
        const own = read(node, attribute);
        const known = written.get(node);
        if (!own.trim() || known?.get(attribute)?.shown === own) return;
        const shown = rewrite(own, place);
        if (shown === undefined || shown === own || place.closest(SKIPPED)) return;
        if (known) known.set(attribute, { own, shown });
        else written.set(node, new Map([[attribute, { own, shown }]]));
        write(node, attribute, shown);
      });
    },
    restore(root) {
      visit(root, (node, attribute) => {
        const known = written.get(node)?.get(attribute);
        if (!known) return;
        written.get(node)?.delete(attribute);
        if (read(node, attribute) === known.shown) write(node, attribute, known.own);
      });
    },
  };
}

/** Calls `act` for every part of the page that the app adds or changes, once a frame. */
export function followPageTexts(act: (changed: Node) => void): void {
  const pending = new Set<Node>();
  const observer = new MutationObserver((changes) => {
    if (pending.size === 0) requestAnimationFrame(handlePending);
    for (const { type, target, addedNodes } of changes) {
      if (type === "childList") for (const node of addedNodes) pending.add(node);
      else pending.add(target);
    }
  });
  function handlePending(): void {
    const nodes = [...pending];
    pending.clear();
    for (const node of nodes) act(node);
  }
  observer.observe(document.body, {
    subtree: true,
    childList: true,
    characterData: true,
    attributes: true,
    attributeFilter: ATTRIBUTES,
  });
}

/** Calls `act` for every text and attribute, also for those of the user: asking for each of them would take longest. */
function visit(root: Node, act: (node: Node, attribute: string, place: Element) => void): void {
  const texts = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  for (let node: Node | null = root instanceof Text ? root : texts.nextNode(); node; node = texts.nextNode()) {
    const place = node.parentElement;
    if (place && !(place instanceof HTMLTextAreaElement)) act(node, "", place);
  }
  if (!(root instanceof Element)) return;
  for (const element of [root, ...root.querySelectorAll(WITH_ATTRIBUTES)]) {
    for (const name of ATTRIBUTES) if (element.hasAttribute(name)) act(element, name, element);
  }
}

function read(node: Node, attribute: string): string {
  return (node instanceof Element ? node.getAttribute(attribute) : node.nodeValue) ?? "";
}

function write(node: Node, attribute: string, value: string): void {
  if (node instanceof Element) node.setAttribute(attribute, value);
  else node.nodeValue = value;
}
