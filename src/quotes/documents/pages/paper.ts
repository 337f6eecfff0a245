/**
 * The paper of every business document: a page that stands alone, on a desk, in a mail and on A4. It loads nothing, and
 * whatever comes from outside has to go through `escapeXml` on its way into it.
 */
import { escapeXml } from "../../../core/model/escape-xml.ts";
import type { QuoteDesign } from "../quote-design.ts";

interface Paper {
  readonly title: string;
  readonly design: QuoteDesign;
  /** What the document adds to the common style. */
  readonly style: string;
  /** The document's elements. */
  readonly content: string;
}

const GRAPHITE = "#111827";

/** The look for black ink prints in graphite, whatever colour is chosen. */
export const accentOf = ({ template, accent }: QuoteDesign): string => (template === "minimal" ? GRAPHITE : accent);

/** The only script that may run: the button at the end of the page. Whoever changes it has to renew its hash. */
export const PRINT_SCRIPT = `document.querySelector(".print-bar button").onclick = () => print();`;
export const PRINT_SCRIPT_HASH = "sha256-xb/Jnd9/VeVP/cw6elqxOH0Uz0lBTLRWnt8ZO4YR/hE=";

const POLICY = `default-src 'none'; img-src data:; style-src 'unsafe-inline'; script-src '${PRINT_SCRIPT_HASH}'; base-uri 'none'; form-action 'none'`;

export function paperPage({ title, design, style, content }: Paper): string {
  return `<!doctype html>
<html lang="cs">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${POLICY}">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeXml(title)}</title>
<style>:root { --accent: ${accentOf(design)} }${PAPER_STYLE}${LOOKS[design.template]}${style}${PRINT_STYLE}</style>
</head>
<body>
<main>
${content}
<div class="print-bar"><button type="button">🖨️ Tisk / Uložit jako PDF</button></div>
</main>
<script>${PRINT_SCRIPT}</script>
</body>
</html>
`;
}

/** Nothing but a picture that lies in the text itself: a document must not ask a server for one. */
export const logoPicture = (logo: unknown): string =>
  typeof logo === "string" && logo.startsWith("data:image/")
    ? `<img class="logo" src="${escapeXml(logo)}" alt="Logo dílny">`
    : "";

/** The head of the document. Its parts change sides with the logo. */
export const letterhead = ({ logoAlign }: QuoteDesign, ...parts: readonly string[]): string =>
  `<header class="letterhead align-${logoAlign}">${parts.join("")}</header>`;

/** How to reach somebody. A telephone number that breaks into two lines is hard to dial. */
export const contactLine = (contact: string, className = "muted"): string =>
  contact && `<div class="${className}">${escapeXml(contact.replace(/(\d) (?=\d)/g, "$1\u00a0"))}</div>`;

/** The QR code with what it says, for those who type the payment in. */
export const paymentBlock = (code: string, ...lines: readonly string[]): string =>
  code &&
  `<section class="payment">${code}<div><b>QR Platba</b>${lines.map((line) => `<div>${line}</div>`).join("")}</div></section>`;

/** Line breaks stay as they were typed. */
export const noteBox = (text: string): string => text && `<p class="note">${escapeXml(text)}</p>`;

/** On a screen the sheet lies on the dark desk. */
const PAPER_STYLE = `
@page { size: A4; margin: 15mm }
* { box-sizing: border-box }
html { background: #0e141e }
body { margin: 0; padding: 24px 16px; color: #0f172a; font: 15px/1.45 "Segoe UI", Roboto, "Noto Sans", system-ui, sans-serif; -webkit-print-color-adjust: exact; print-color-adjust: exact }
main { box-sizing: content-box; max-width: var(--width, 44rem); margin: 0 auto; padding: 40px; border-radius: 4px; background: #fff; overflow-wrap: anywhere }
h1 { margin: 24px 0 4px; font-size: 1.6rem; line-height: 1.2 }
main > h1:first-child { margin-top: 0 }
h2 { margin: 20px 0 6px; font-size: 1.2rem; line-height: 1.3; break-after: avoid }
p { margin: 6px 0 }
table { width: 100%; margin: 18px 0; border-collapse: collapse }
th, td { padding: 8px 0 8px 12px; border-bottom: 1px solid #e2e8f0; text-align: left; vertical-align: top }
:is(th, td):first-child { padding-left: 0 }
tr, .payment { break-inside: avoid }
.money { text-align: right; white-space: nowrap; font-variant-numeric: tabular-nums }
.muted { color: #475569 }
.letterhead { display: flex; align-items: center; gap: 16px; padding-bottom: 14px; overflow-wrap: break-word; break-inside: avoid }
.letterhead.align-center { flex-direction: column; gap: 8px; text-align: center }
.letterhead.align-right { flex-direction: row-reverse; justify-content: space-between; text-align: right }
.letterhead .muted { font-size: .9em }
.logo { max-width: 150px; max-height: 58px; object-fit: contain }
.payment { display: flex; align-items: center; gap: 16px; margin: 18px 0 }
.payment svg { flex: none }
.payment code { font-family: Consolas, "Liberation Mono", monospace }
.note { margin: 18px 0 0; padding: 10px 14px; border-left: 4px solid var(--accent); background: #f1f5f9; white-space: pre-wrap; orphans: 3; widows: 3; -webkit-box-decoration-break: clone; box-decoration-break: clone }
.print-bar { margin-top: 28px; text-align: center }
.print-bar button { min-height: 44px; padding: 0 20px; border: 0; border-radius: 8px; background: var(--accent); color: #fff; font: inherit; font-weight: 600; cursor: pointer }
@media (max-width: 600px) { body { padding: 0 } main { padding: 20px 16px; border-radius: 0 } }
`;

const PRINT_STYLE = `
@media print { html { background: none } body { padding: 0 } main { padding: 0 3px } .print-bar { display: none } }
`;

const LOOKS = {
  modern: `
.letterhead { border-bottom: 3px solid var(--accent) }
`,
  minimal: `
.letterhead { border-bottom: 1.5px solid ${GRAPHITE} }
.note { border: 1px solid #d1d5db; border-left: 4px solid ${GRAPHITE}; background: #fff }
`,
  craft: `
.letterhead { padding: 18px 20px; border-bottom: 4px solid var(--accent); border-radius: 8px; background: #0f172a; color: #fff }
.letterhead .muted { color: #cbd5e1 }
`,
  compact: `
.letterhead { border-bottom: 2px solid var(--accent) }
`,
};
