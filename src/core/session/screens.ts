/** One page, ten screens, one of them shown. Its name stands in the address, without an entry in the browser's history. */

export type ScreenName =
  "projects" | "editor" | "photo" | "designer" | "library" | "stock" | "inbox" | "settings" | "wiki" | "login";

export interface ScreensOptions {
  /** Saves the open project. While that fails, no screen changes. */
  flush(): Promise<void>;
  /** Without an account only the login screen is shown. */
  isLoggedIn(): boolean;
  /** The shown screen has just changed; its data are read after this. */
  switched(screen: ScreenName): void;
}

export type Screens = ReturnType<typeof createScreens>;

export function createScreens({ flush, isLoggedIn, switched }: ScreensOptions) {
  const refreshers = new Map<ScreenName, (() => unknown)[]>();
  let current: ScreenName = "projects";

  async function show(wanted: string): Promise<void> {
    try {
      await flush();
    } catch (error) {
      writeFragment(current);
      throw error;
    }
    current = permitted(wanted, isLoggedIn());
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

  /** Reads the screen's data again, whether it is shown or not. */
  async function refresh(screen: ScreenName): Promise<void> {
    for (const act of refreshers.get(screen) ?? []) await act();
  }

  return {
    get current() {
      return current;
    },
    show,
    refresh,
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
