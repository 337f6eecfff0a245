import { type ConfiguratorHost, setupConfigurator } from "./configurator.ts";
import { type LocalShelfHost, setupLocalShelf } from "./local-shelf.ts";
import { type QrLabelHost, setupQrLabel } from "./qr/qr-label.ts";
import { setupToleranceTest, type ToleranceTestHost } from "./tolerance/tolerance-test.ts";

export type DesignerRoomHost = ConfiguratorHost & QrLabelHost & ToleranceTestHost & LocalShelfHost;

export function setupDesignerRoom(host: DesignerRoomHost) {
  setupConfigurator(host);
  setupQrLabel(host);
  setupLocalShelf(host);
  return { openClearanceTest: setupToleranceTest(host) };
}
