import { type ConfiguratorOptions, setupBoxTemplate } from "./box-template.ts";
import { type LocalShelfHost, setupLocalShelf } from "./local-shelf.ts";
import { type QrLabelHost, setupQrLabel } from "./qr/qr-label.ts";
import { setupToleranceTest, type ToleranceTestHost } from "./tolerance/tolerance-test.ts";

export type DesignerRoomOptions = ConfiguratorOptions & QrLabelHost & ToleranceTestHost & LocalShelfHost;

export function setupDesignerRoom(options: DesignerRoomOptions) {
  setupBoxTemplate(options);
  setupQrLabel(options);
  void setupLocalShelf(options);
  return { openClearanceTest: setupToleranceTest(options) };
}
