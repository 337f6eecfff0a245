/*
 * Shows the bodies of the store as rows and keeps those rows alive between renders. Data runs one
 * way: render reads the bodies, finds or creates a row for each id, and hands it the body together
 * with a mark for its selection. Presses run the other way, from a row through callbacks to the
 * context and the store, and do not touch the row itself, so a change becomes visible at the next
 * render. The three commands switch modes of the store and then ask for a refresh. Those that
 * touch solo mode also call soloChanged, after the store has its new state.
 */
import type { Body } from "../../core/model/types.ts";
import { define } from "../../core/platform/commands.ts";
import { byId, make, own } from "../../core/platform/elements.ts";
import type { EditorContext } from "../editor-context.ts";
import { changed, withBody } from "../state/body-edits.ts";

/** The list "TĚLESA" with its tools: several at once, one alone, all again. Others show whether one stands alone, too. */
export function setupBodyList(ctx: EditorContext, soloChanged: () => void): { render(): void } {
  const { store } = ctx;
  const list = byId("objects");
  // Rows by body id, so that a body keeps its element and its last shown state when it moves in
  // the list or is replaced by an edited copy.
  const rows = new Map<string, Row>();

  function toggle(id: string, flag: "hidden" | "locked") {
    const body = store.find(id);
    if (!body) return;
    // A missing flag counts as false, so the first press turns undefined into true. The body is
    // replaced by a copy, which is also what makes its row notice the change.
    ctx.edit((bodies) => withBody(bodies, { ...body, [flag]: !body[flag] }));
    // Here body is still the one from before the edit, so a body that was locked is reported as
    // unlocked, and the other way round.
    if (flag === "locked") ctx.toast(body.locked ? `${body.name} odemčen` : `${body.name} zamčen`);
  }
  function rowOf(id: string): Row {
    const row =
      rows.get(id) ??
      createRow({
        // Passes true or undefined but not false, so without Shift the choice is left to the
        // default of choose.
        press: (shift) => ctx.choose(id, shift || undefined),
        toggle: (flag) => ctx.attempt(() => toggle(id, flag)),
      });
    rows.set(id, row);
    return row;
  }

  const areSomeHidden = () => store.bodies().some((body) => body.hidden);
  // Solo mode is left first, as it can hide parts that carry no hidden flag. If no flag is set
  // either, there is nothing to edit and a plain refresh brings the view up to date.
  function showAll(): void {
    store.setSoloMode(false);
    if (areSomeHidden()) {
      ctx.edit((bodies) => bodies.map((body) => (body.hidden ? changed(body, { hidden: undefined }) : body)));
    } else ctx.refresh();
    soloChanged();
    ctx.toast("Všechny díly zobrazeny");
  }
  define("tickSeveral", {
    isOn: store.multiMode,
    run() {
      store.setMultiMode(!store.multiMode());
      ctx.refresh();
    },
  });
  define("solo", {
    isPossible: () => Boolean(store.current()),
    isOn: store.soloMode,
    run() {
      store.setSoloMode(!store.soloMode());
      ctx.refresh();
      soloChanged();
      ctx.toast(store.soloMode() ? "Režim Solo: zobrazen jen vybraný díl" : "Zobrazena celá scéna");
    },
  });
  define("showAll", {
    isPossible: () => store.soloMode() || areSomeHidden(),
    run: () => ctx.attempt(showAll),
  });

  return {
    render() {
      const bodies = store.bodies();
      const { length: selectedCount } = store.selectedBodies();
      const shown = bodies.map((body) => {
        const row = rowOf(body.id);
        const isSelected = store.isSelected(body.id);
        // With several at once the mark is a text, which makes the row draw a tick box; otherwise
        // it is a plain boolean and the box stays empty.
        row.show(body, store.multiMode() ? (isSelected ? "ticked" : "unticked") : isSelected);
        return row.element;
      });
      // Elements are put in again only if their number or order differs, since taking a row out of
      // the page would cost it the keyboard focus. An edit of one body leaves the children as they
      // are.
      if (shown.length !== list.children.length || shown.some((row, i) => row !== list.children[i])) {
        list.replaceChildren(...shown);
        const there = new Set(bodies.map((body) => body.id));
        // Rows of removed bodies are dropped here. A removal shortens the list and so always leads
        // into this branch, and a Map may lose entries while its keys are walked.
        for (const id of rows.keys()) if (!there.has(id)) rows.delete(id);
      }
      byId("count").textContent = String(bodies.length);
      byId("model-empty").hidden = byId("viewport-empty").hidden = bodies.length > 0;
      // The bar for several parts needs at least two: with 1 selected it stays hidden, with 2 it
      // appears.
      byId("multi-actions-bar").hidden = selectedCount < 2;
      byId("multi-count").textContent = `Vybráno: ${selectedCount}`;
    },
  };
}

/**
 * A boolean says selected or not while one part is chosen at a time; the two texts say the same
 * while several can be ticked.
 */
type Mark = boolean | "ticked" | "unticked";

interface Row {
  readonly element: HTMLElement;
  show(body: Body, mark: Mark): void;
}

/**
 * Builds the elements once and wires them to the callbacks; afterwards show only rewrites texts,
 * classes and titles. The row knows no id, as the callbacks already carry it.
 */
function createRow(does: { press(shift: boolean): void; toggle(flag: "hidden" | "locked"): void }): Row {
  const element = make("div", "object-row");
  const main = make("button", "object");
  const tick = make("span", "tick");
  const dot = make("span", "dot");
  const name = own(make("span", "name"));
  const mirrored = make("span");
  const locked = make("span", "lock-mark");
  const state = make("span");
  const label = make("small");
  label.append(mirrored, " ", locked, " ", state);
  main.append(tick, dot, name, label);
  const eye = make("button", "obj-icon-btn");
  const lock = make("button", "obj-icon-btn");
  element.append(main, eye, lock);
  main.onclick = ({ shiftKey }) => does.press(shiftKey);
  eye.onclick = () => does.toggle("hidden");
  lock.onclick = () => does.toggle("locked");

  let shown: Body | undefined;
  let mark: Mark | undefined;
  return {
    element,
    show(body, nextMark) {
      // Compares the body by identity, so a row is redrawn only for a new object. A body changed
      // in place would keep its old look here; edits have to replace it.
      if (body === shown && nextMark === mark) return;
      [shown, mark] = [body, nextMark];
      const selected = mark === true || mark === "ticked";
      element.classList.toggle("is-hidden", !!body.hidden);
      main.classList.toggle("active", selected);
      main.ariaPressed = String(selected);
      tick.textContent = typeof mark === "boolean" ? "" : selected ? "☑" : "☐";
      dot.style.backgroundColor = body.color;
      name.textContent = main.title = body.name;
      mirrored.textContent = body.mirrorX ? "⇄" : "";
      locked.textContent = body.locked ? "🔒" : "";
      // A reference part says so even when it is selected, and then has neither of the two classes
      // below. The active class on the button still shows the selection.
      state.textContent = body.reference ? "Podklad" : selected ? "Vybráno" : "Vybrat";
      state.className = body.reference ? "" : selected ? "chosen" : "hint";
      showSwitch(eye, !!body.hidden, body.hidden ? ["🙈", "Zobrazit díl"] : ["👁", "Skrýt díl"]);
      showSwitch(lock, !!body.locked, body.locked ? ["🔒", "Odemknout díl"] : ["🔓", "Zamknout díl"]);
    },
  };
}

/**
 * The title doubles as the accessible name, because the symbol alone tells a screen reader little.
 * It names what the next press does, not the present state.
 */
function showSwitch(control: HTMLButtonElement, set: boolean, [symbol, title]: [string, string]) {
  control.classList.toggle("set", set);
  control.textContent = symbol;
  control.title = control.ariaLabel = title;
}
