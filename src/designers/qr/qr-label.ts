/** The QR studio: what somebody types becomes a code at once, and the code a picture, a tag or a stand for the desk. */
import "./qr-label.css";
import { WRONG_ACCOUNT } from "../../core/model/czech-account.ts";
import { sentenceOf } from "../../core/model/refusal.ts";
import { attemptNow } from "../../core/platform/attempt.ts";
import { choice } from "../../core/platform/controls.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, input, onPress, showFields } from "../../core/platform/elements.ts";
import { download, filename } from "../../core/platform/files.ts";
import { raise } from "../../core/platform/page-events.ts";
import { needTruePixels } from "../../core/platform/true-pixels.ts";
import { beginWork, typingIsDone } from "../../core/session/typed-work.ts";
import { createModelPanel, type ModelPanelHost, type StudioState } from "./model-panel.ts";
import { drawQrToCanvas } from "./qr-canvas.ts";
import { qrMatrix } from "./qr-matrix.ts";
import type { QrStyle } from "./qr-model.ts";
import { buildQrPayload } from "./qr-payload.ts";
import { buildQrSvgString, isReadable } from "./qr-svg.ts";
import { exportBaseName, type StudioValues } from "./studio-values.ts";

const KINDS = ["text", "wifi", "payment", "vcard", "phone", "email"];
const PREVIEW_PX = 320;
const FILE_PX = 1024;
/** Typing builds one model, at its end. */
const TYPING_PAUSE = 220;

export interface QrLabelHost extends Pick<ModelPanelHost, "export3MF" | "trackEvent"> {
  /** The account that the workshop puts on its quotes; empty without one. */
  savedIban(): string;
}

export function setupQrLabel(host: QrLabelHost): void {
  const studio = dialog("designer-qr-dialog");
  const form = byId("qr-form", HTMLFormElement);
  const preview = byId("qr-picture", HTMLCanvasElement);
  const kind = choice("qr-kind", chooseKind);
  const style = choice("qr-style", () => {
    if (code) view.value = "3d";
    refresh(0);
  });
  const view = choice("qr-view", () => refresh(0));
  let code: StudioState["code"];

  const say = (text: string) => {
    byId("qr-status").textContent = text;
  };
  const valuesNow = () => Object.fromEntries(new FormData(form)) as StudioValues;
  const state = (): StudioState => {
    const values = valuesNow();
    return {
      code,
      values,
      style: style.value as QrStyle,
      is3D: view.value === "3d",
      baseName: filename(exportBaseName(style.value as QrStyle, kind.value, values.caption)),
    };
  };
  const model = createModelPanel({ ...host, state, say });

  function chooseKind() {
    for (const name of KINDS) showFields(`qr-${name}`, name === kind.value);
    const iban = input("qr-iban");
    if (kind.value === "payment" && !iban.value) iban.value = host.savedIban();
    refresh();
  }

  /** Shows what the fields say now; a 3D model that has to be built follows after the pause. */
  function refresh(pause = TYPING_PAUSE) {
    const isStanding = style.value !== "tag";
    byId("qr-angle").hidden = !isStanding;
    byId("qr-hole").hidden = isStanding;
    const is3D = view.value === "3d";
    button("qr-png").classList.toggle("primary", !is3D);
    button("qr-3mf").classList.toggle("primary", is3D);
    const { currency = "CZK" } = valuesNow();
    input("qr-amount").placeholder = `250 ${currency}`;
    input("qr-amount").dataset.unit = currency === "EUR" ? "€" : "Kč";
    say(showCode());
    preview.hidden = !code || is3D;
    byId("qr-model").hidden = !code || !is3D;
    model.update(pause);
  }

  /** Draws the code of the fields, and returns what there is to say of it. */
  function showCode(): string {
    const values = valuesNow();
    const payload = buildQrPayload(kind.value, values);
    code = undefined;
    const isAccountWrong = !payload && kind.value === "payment" && values.iban;
    let message = isAccountWrong ? WRONG_ACCOUNT : "";
    try {
      if (payload) {
        const matrix = qrMatrix(payload, values.ecc);
        drawQrToCanvas(preview, matrix, { ...values, targetSize: PREVIEW_PX });
        code = { payload, matrix };
        const side = matrix.length;
        if (isReadable(values)) message = `QR připraven (${side}×${side} modulů, oprava chyb ${values.ecc}).`;
      }
    } catch (error) {
      message = sentenceOf(error);
    }
    byId("qr-empty").hidden = Boolean(code);
    const badge = byId("qr-payload");
    badge.hidden = !code;
    badge.textContent = payload;
    for (const id of ["qr-png", "qr-svg", "qr-copy"]) button(id).disabled = !code;
    return message;
  }

  /** The code in the size of a file. */
  function drawn(): HTMLCanvasElement {
    const canvas = document.createElement("canvas");
    if (code) drawQrToCanvas(canvas, code.matrix, { ...valuesNow(), targetSize: FILE_PX });
    return canvas;
  }

  onPress("qr-png", async () => {
    if (!attemptNow(needTruePixels, say)) return;
    const finish = beginWork(studio);
    const canvas = drawn();
    const file = await pngOf(canvas);
    if (!file) return;
    const isSaved = download(file, `${state().baseName}.png`, "image/png");
    finish();
    say(isSaved ? `✓ Stažen ostrý PNG obrázek (${canvas.width}×${canvas.height} px).` : "");
  });
  button("qr-svg").onclick = () => {
    if (!code) return;
    const name = `${state().baseName}.svg`;
    const isSaved = download(buildQrSvgString(code.matrix, valuesNow()), name, "image/svg+xml");
    typingIsDone(studio);
    say(isSaved ? `✓ Stažen vektorový SVG (${name}).` : "");
  };
  onPress("qr-copy", async () => {
    if (!code) return;
    const { payload } = code;
    const finish = beginWork(studio);
    try {
      if ("ClipboardItem" in window) {
        needTruePixels();
        // The picture is promised, as some browsers let nobody write who has waited since the click.
        const picture = pngOf(drawn()).then((file) => file ?? Promise.reject(new Error("The code has no picture.")));
        await navigator.clipboard.write([new ClipboardItem({ "image/png": picture })]);
        say("✓ QR obrázek zkopírován do schránky (můžeš vložit Ctrl+V).");
      } else {
        await navigator.clipboard.writeText(payload);
        say("✓ Obsah QR kódu zkopírován do schránky.");
      }
      raise("zelvorn:work-done");
      finish();
    } catch (error) {
      say(sentenceOf(error, "Kopírování do schránky není povoleno — použij stažení PNG nebo SVG."));
    }
  });

  form.oninput = () => refresh();
  form.onsubmit = (event) => event.preventDefault();
  button("designer-qr-open").onclick = () => {
    // The last customer's; what isn't finished comes back.
    for (const name of ["amount", "vs", "message"]) (form.elements.namedItem(name) as HTMLInputElement).value = "";
    openDialog(studio);
    refresh(0);
  };
  studio.onclose = () => {
    // The event comes a moment after the closing.
    if (!studio.open) model.stop();
  };
}

const pngOf = (canvas: HTMLCanvasElement) => new Promise<Blob | null>((done) => canvas.toBlob(done, "image/png"));
