/**
 * The workshop's logo. It is shown in every `[data-logo]` picture of the page and changed by the buttons
 * `[data-logo-pick]` and `[data-logo-clear]`, whose value names the place that is told how it went.
 */
import { sentenceOf } from "../core/model/refusal.ts";
import { fileChoice } from "../core/platform/controls.ts";
import { onPressAll } from "../core/platform/elements.ts";
import { needTruePixels } from "../core/platform/true-pixels.ts";
import { type NoticeScope, setNotice } from "./notices.ts";
import type { Workshop } from "./workshop.ts";

const WIDEST = 240;
const HIGHEST = 120;

/** Returns the function that asks for a picture. */
export function setupLogo(workshop: Workshop): (scope: NoticeScope) => void {
  let scope: NoticeScope = "profile";

  onPressAll("[data-logo-pick]", ({ dataset }) => pickLogo(dataset.logoPick as NoticeScope));
  onPressAll("[data-logo-clear]", ({ dataset }) => store("", "Logo odebráno.", dataset.logoClear as NoticeScope));
  const choose = fileChoice("profile-logo-input", async (file) => {
    const logo = await smallPicture(file).catch((error) =>
      setNotice(sentenceOf(error, "Obrázek loga se nepodařilo načíst."), scope),
    );
    if (logo) store(logo, "✓ Logo dílny uloženo pro PDF a HTML nabídky.", scope);
  });
  workshop.onRender(show, "settings-screen");
  show();

  function pickLogo(from: NoticeScope) {
    scope = from;
    choose();
  }

  function store(logo: string, done: string, from: NoticeScope) {
    const isKept = workshop.saveProfile({ logo });
    show();
    setNotice(isKept ? done : "Zařízení odmítlo kartu uložit, platí jen do zavření aplikace.", from);
  }

  function show() {
    const { logo } = workshop.profile;
    // A restored profile may name any address: nothing is fetched for it.
    const isPicture = /^data:image\//.test(logo);
    for (const picture of document.querySelectorAll<HTMLImageElement>("[data-logo]")) {
      picture.hidden = !isPicture;
      if (isPicture) picture.src = logo;
    }
    for (const clear of document.querySelectorAll<HTMLElement>("[data-logo-clear]")) clear.hidden = !isPicture;
  }

  return pickLogo;
}

/** Fits the picture into the head of a quote, as a data address. Transparency stays. */
async function smallPicture(file: File): Promise<string> {
  const image = new Image();
  image.src = URL.createObjectURL(file);
  try {
    await image.decode();
    needTruePixels();
    const scale = Math.min(1, WIDEST / image.naturalWidth, HIGHEST / image.naturalHeight);
    const surface = document.createElement("canvas");
    surface.width = Math.max(1, Math.round(image.naturalWidth * scale));
    surface.height = Math.max(1, Math.round(image.naturalHeight * scale));
    const painter = surface.getContext("2d") as CanvasRenderingContext2D;
    painter.imageSmoothingQuality = "high";
    painter.drawImage(image, 0, 0, surface.width, surface.height);
    return surface.toDataURL("image/png");
  } finally {
    URL.revokeObjectURL(image.src);
  }
}
