/** What the studio's documents add to the paper of all documents. */
import type { QuoteTemplate } from "../../documents/quote-design.ts";

export const PAGE_STYLE = `
@page { margin: 14mm }
:root { --width: 48rem }
body { font-size: 14px }
h1 { margin: 0; color: var(--accent); font-size: 1.35rem; text-wrap: balance }
h3 { margin: 0 0 6px; color: var(--accent); font-size: .85em; font-weight: 700 }
ul, dl, dd { margin: 0; padding: 0; list-style: none }
.letterhead, .party, h2, h3 { white-space: pre-line }
.letterhead { justify-content: space-between }
.brand { display: flex; align-items: center; gap: 14px }
.brand b { font-size: 1.15em }
.title { flex: none; max-width: 50% }
.align-left .title { text-align: right }
.align-center .title { max-width: none }
.align-center .brand { flex-direction: column; gap: 8px }
.align-right .brand { flex-direction: row-reverse }
.align-right .title { text-align: left }
.pair { display: grid; grid-template-columns: 1fr 1fr; gap: 16px }
section.pair { margin-top: 18px; break-inside: avoid }
.party { padding: 12px 14px; border: 1px solid #e2e8f0; border-radius: 8px }
.facts { display: flex; flex-wrap: wrap; gap: 10px 28px; margin-top: 16px; break-inside: avoid }
dt { color: #475569 }
.facts dt { font-size: .85em }
.facts dd { font-weight: 600 }
.items th { border-bottom: 2px solid var(--accent); color: #475569; font-size: .85em; white-space: nowrap }
.items :is(th, td):first-child { width: 2em; color: #475569; white-space: nowrap }
.items td:nth-child(2) { white-space: pre-line }
.sums { display: grid; grid-template-columns: minmax(0, 1fr) minmax(0, var(--totals, 19rem)); align-items: start; gap: 24px; break-inside: avoid }
.payment { margin: 0; gap: 14px }
.payment code { font-size: .9em }
.totals > div { display: flex; justify-content: space-between; gap: 16px; padding: 4px 0 }
.totals dd { white-space: nowrap; font-variant-numeric: tabular-nums }
.totals > :last-child { margin-top: 4px; padding-top: 10px; border-top: 2px solid var(--accent); font-size: 1.2em; font-weight: 700 }
.totals > :last-child dt { color: inherit }
.totals > :last-child dd { color: var(--accent) }
.checklist { margin-top: 20px; break-inside: avoid }
.checklist ul { gap: 8px 24px }
.checklist li { display: flex; align-items: start; gap: 8px }
.checklist i { flex: none; margin-top: .15em; width: 1.2em; height: 1.2em; border: 1.5px solid var(--accent); border-radius: 3px; color: var(--accent); font: 700 .95em/1.1 system-ui, sans-serif; text-align: center }
section.signatures { gap: 48px; margin-top: 72px }
.signatures > div { padding-top: 6px; border-top: 1px solid #0f172a; color: #475569; text-align: center }
@media screen and (max-width: 600px) {
  .pair, .sums { grid-template-columns: minmax(0, 1fr) }
  .priced thead { display: none }
  .priced tr { display: grid; grid-template-columns: 2em 1fr auto 1fr; gap: 4px 12px; padding: 10px 0; border-bottom: 1px solid #e2e8f0 }
  .priced td { padding: 0; border: 0 }
  .priced td:nth-child(2) { grid-column: 2 / -1 }
  .priced td:nth-child(3) { grid-column: 2; text-align: left }
  .letterhead:not(.align-center) { flex-direction: column; align-items: start; text-align: left }
  .letterhead:not(.align-center) .title { text-align: left }
  section.signatures { gap: 56px }
}
`;

export const PAGE_LOOKS: Readonly<Record<QuoteTemplate, string>> = {
  modern: "",
  minimal: "",
  craft: `
.letterhead h1 { color: #fff }
`,
  compact: `
:root { --width: 34rem; --totals: 18rem }
.logo { max-width: 110px }
.title { max-width: 42% }
.payment { flex-direction: column; align-items: start; gap: 8px }
`,
};
