/** The login screen, the only one that is shown until an account is linked to this device. */
import "./account.css";
import { sentenceOf } from "../../core/model/refusal.ts";
import { button, byId, input, onSubmit } from "../../core/platform/elements.ts";
import { appHost } from "../../core/platform/native-host.ts";
import { on } from "../../core/platform/page-events.ts";
import { markTabs } from "../../core/platform/tabs.ts";
import { mountPairLogin } from "../pairing/pair-login.ts";
import type { PairAccount } from "../pairing/pairing.ts";
import type { Sync } from "../sync/sync.ts";
import { KEY_FORM, normalizeKey } from "./account-key.ts";

type Mode = "login" | "register";

const TEXTS = {
  login: {
    title: "Přihlášení",
    subtitle: "Přihlas se ke svému účtu Zelvorn. Projekty a nastavení pak máš na všech svých zařízeních.",
    submit: "Přihlásit se",
    pending: "Přihlašuji…",
    other: "Nemáš účet? Vytvoř si ho",
    status: "",
    password: "current-password",
  },
  register: {
    title: "Vytvořit účet",
    subtitle: "Vyber si jméno a heslo. Stejným jménem a heslem se pak přihlásíš na telefonu, PC i v prohlížeči.",
    submit: "Vytvořit účet",
    pending: "Zakládám účet…",
    other: "Už mám účet – přihlásit se",
    status: "Heslo aspoň 8 znaků, ideálně tři slova. Kvůli šifrování ho nejde obnovit, tak si ho zapamatuj.",
    password: "new-password",
  },
} as const;

/** Browsers encrypt only for pages that came over an encrypted connection, or from the same machine. */
const INSECURE =
  "Tahle adresa není zabezpečená, a prohlížeč na ní proto neumí šifrovat. Otevři Zelvorn přes adresu, která začíná https.";

/** Only where the app's files lie on the device can it be opened without a connection. */
const OFFLINE = {
  installed: "Po přihlášení funguje aplikace i bez internetu.",
  browser: "Otevřená aplikace funguje i bez připojení, všechno se sesynchronizuje později.",
};

/** Says on the login screen what waits behind it, until somebody has logged in. */
export function showLoginNotice(text: string): void {
  const notice = byId("login-notice");
  notice.hidden = !text;
  notice.textContent = text;
}

export function setupLoginGate(sync: Pick<Sync, "loginAccount" | "loginWithKey">) {
  let mode: Mode = "login";
  let pending = false;
  let pairing: { stop(): void } | undefined;

  function render(message?: string) {
    const texts = TEXTS[mode];
    const isNew = mode === "register";
    byId("login-title").textContent = texts.title;
    byId("login-subtitle").textContent = texts.subtitle;
    byId("login-password2-wrap").hidden = !isNew;
    input("login-password2").required = isNew;
    input("login-password").autocomplete = texts.password;
    button("login-submit").textContent = pending ? texts.pending : texts.submit;
    button("login-mode").textContent = texts.other;
    button("login-mode").disabled = pending;
    const status = byId("login-status");
    status.textContent = message ?? texts.status;
    status.classList.toggle("is-error", message !== undefined && !pending);
  }

  function setTab(chosen: "password" | "qr") {
    markTabs(document.querySelectorAll<HTMLElement>("[data-login-tab]"), ({ dataset }) => dataset.loginTab === chosen);
    byId("login-form").hidden = chosen !== "password";
    byId("login-qr").hidden = chosen !== "qr";
    stop();
    if (chosen === "qr") pairing = mountPairLogin(byId("login-qr"), { onAccount: enter });
  }

  function stop() {
    pairing?.stop();
    pairing = undefined;
  }

  async function enter({ k, u }: PairAccount) {
    await sync.loginWithKey(k, u ? `Přihlášen jako ${u}.` : "Přihlášeno.", u);
  }

  async function submit() {
    const name = input("login-username").value.trim();
    const password = input("login-password").value;
    if (mode === "register" && password !== input("login-password2").value) return render("Hesla se neshodují.");
    pending = true;
    render();
    let failure: string | undefined;
    try {
      const textOf = (isFresh: boolean) => (isFresh ? `Účet „${name}“ je založený.` : "Přihlášeno.");
      await sync.loginAccount(name, password, textOf, { create: mode === "register" });
      byId("login-form", HTMLFormElement).reset();
      mode = "login";
    } catch (error) {
      failure = sentenceOf(error, "Přihlášení se nepodařilo.");
    }
    pending = false;
    render(failure);
  }

  function switchMode() {
    mode = mode === "login" ? "register" : "login";
    input("login-password").value = "";
    input("login-password2").value = "";
    render();
    input("login-username").focus();
  }

  async function submitKey() {
    const field = input("login-key");
    const status = byId("login-key-status");
    const key = normalizeKey(field.value);
    status.textContent = key ? "" : KEY_FORM;
    if (!key) return;
    try {
      await sync.loginWithKey(key, "Přihlášeno záchranným klíčem.");
      field.value = "";
    } catch (error) {
      status.textContent = sentenceOf(error);
    }
  }

  /** No way in works without encryption, not even the one with a key. */
  function refuseAll() {
    render(INSECURE);
    const controls = byId("login-screen").querySelectorAll<HTMLInputElement | HTMLButtonElement>("input, button");
    for (const control of controls) control.disabled = true;
  }

  for (const tab of document.querySelectorAll<HTMLElement>("[data-login-tab]")) {
    tab.onclick = () => setTab(tab.dataset.loginTab === "qr" ? "qr" : "password");
  }
  onSubmit("login-form", submit);
  onSubmit("login-key-form", submitKey);
  button("login-mode").onclick = switchMode;
  on("zelvorn:account", ({ linked }) => {
    if (!linked) return;
    setTab("password");
    showLoginNotice("");
  });
  setTab("password");
  byId("login-offline").textContent = appHost() === "browser" ? OFFLINE.browser : OFFLINE.installed;
  if (isSecureContext) render();
  else refuseAll();
  return { render, stop };
}
