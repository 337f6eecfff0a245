/** The workshop is loaded with the first screen that shows a part of it, or with the first room that asks for its records. */
import type { Session } from "../core/session/session.ts";
import type { PrinterModels, PrintStock, PrintStockHost } from "./workshop-screen.ts";

interface StockHost extends Omit<PrintStockHost, keyof PrinterModels> {
  loadPrinterModels(): Promise<PrinterModels>;
}

const SCREENS = ["stock", "inbox", "settings"] as const;

export function setupStock(
  session: Pick<Session, "loadWith" | "onShow">,
  { loadPrinterModels, ...host }: StockHost,
): () => Promise<PrintStock> {
  const stock = session.loadWith(SCREENS, async () => {
    const [{ setupPrintStock }, models] = await Promise.all([import("./workshop-screen.ts"), loadPrinterModels()]);
    return setupPrintStock({ ...host, ...models });
  });
  for (const screen of SCREENS) session.onShow(screen, async () => (await stock()).open());
  return stock;
}
