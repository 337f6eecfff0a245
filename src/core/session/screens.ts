/** One page, ten screens, one of them shown. Its name stands in the address, without an entry in the browser's history. */
import { attempt } from "../platform/attempt.ts";
import { loadedOnce } from "../platform/loaded-once.ts";
import { timeLimit, unlessAborted } from "../platform/waiting.ts";
import { join } from "../platform/work-queue.ts";

export type ScreenName =
  "projects" | "editor" | "photo" | "designer" | "library" | "stock" | "inbox" | "settings" | "wiki" | "login";

interface ScreensHost {
  /** Saves the open project. While that fails, no screen changes. */
  flush(): Promise<void>;
  /** Without an account only the login screen is shown. */
  isLoggedIn(): boolean;
  /** The shown screen has just changed; its data are read after this. */
  switched(screen: ScreenName): void;
}

const LOADING = "Načítám…";

/** Nobody looks at an empty page for longer. */
const PATIENCE_MS = 15_000;

export function createScreens({ flush, isLoggedIn, switched }: ScreensHost) {
  const refreshers = new Map<ScreenName, (() => unknown)[]>();
  const parts: { readonly screens: readonly ScreenName[]; load(): Promise<unknown> }[] = [];
  let current: ScreenName = "projects";
  /** Counts where the person wanted to go: only the newest wish holds. */
  let wishes = 0;

  /** Where the person wants to go; what that screen needs may be long on its way, and they can go elsewhere meanwhile. */
  async function visit(wanted: string): Promise<void> {
    const own = ++wishes;
    await attempt(async (signal) => {
      try {
        await unlessAborted(loadParts(permitted(wanted, isLoggedIn())), signal);
      } catch (error) {
        writeFragment(current);
        throw error;
      }
      if (own === wishes) await join(() => show(wanted));
    }, LOADING);
  }

  async function show(wanted: string): Promise<void> {
    let next: ScreenName;
    try {
      await flush();
      next = permitted(wanted, isLoggedIn());
      await unlessAborted(loadParts(next), timeLimit(PATIENCE_MS));
    } catch (error) {
      writeFragment(current);
      throw error;
    }
    current = next;
    const section = reveal(current);
    section?.setAttribute("aria-busy", "true");
    try {
      switched(current);
      await refresh(current);
    } finally {
      writeFragment(current);
      window.scrollTo(0, 0);
      section?.removeAttribute("aria-busy");
    }
  }

  async function loadParts(screen: ScreenName): Promise<void> {
    await Promise.all(parts.filter(({ screens }) => screens.includes(screen)).map(({ load }) => load()));
  }

  /** Reads the screen's data again, whether it is shown or not. */
  async function refresh(screen: ScreenName): Promise<void> {
    for (const act of refreshers.get(screen) ?? []) await act();
  }

  return {
    get current() {
      return current;
    },
    show,
    visit,
    refresh,
    /**
     * `load` brings what these screens need, once; they are shown when it is there. What no screen needs at once comes when
     * the app rests; the returned function asks for it before that.
     */
    loadWith<Part>(screens: readonly ScreenName[], load: () => Promise<Part>): () => Promise<Part> {
      let begun: Promise<Part> | undefined;
      /** What is late still comes. Begun again meanwhile, it would be set up twice. */
      const go = () => {
        begun ??= load().catch((error) => {
          begun = undefined;
          throw error;
        });
        return begun;
      };
      const part = { screens, load: loadedOnce(go) };
      parts.push(part);
      return part.load;
    },
    /** Brings everything, so that nothing is waited for later, and nothing is missing without a connection. */
    async loadAll(): Promise<void> {
      for (const { load } of parts) await load();
    },
    /** `act` reads and shows the screen's data, each time when it is opened. */
    onShow(screen: ScreenName, act: () => unknown) {
      refreshers.set(screen, [...(refreshers.get(screen) ?? []), act]);
    },
  };
}

const sections = () => [...document.querySelectorAll<HTMLElement>("[data-screen]")];

function permitted(wanted: string, loggedIn: boolean): ScreenName {
  if (!loggedIn) return "login";
  const known = wanted !== "login" && sections().some(({ dataset }) => dataset.screen === wanted);
  return known ? (wanted as ScreenName) : "projects";
}

function reveal(screen: ScreenName): HTMLElement | undefined {
  document.body.dataset.activeScreen = screen;
  for (const section of sections()) section.hidden = section.dataset.screen !== screen;
  for (const control of document.querySelectorAll<HTMLElement>("[data-nav]")) {
    const isHere = control.dataset.nav === screen;
    control.classList.toggle("active", isHere);
    if (isHere) control.setAttribute("aria-current", "page");
    else control.removeAttribute("aria-current");
  }
  return sections().find(({ hidden }) => !hidden);
}

const writeFragment = (screen: ScreenName) => history.replaceState(history.state, "", `#${screen}`);
