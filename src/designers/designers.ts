/** The configurators, the QR studio and the clearance test: loaded with their screen, or with the first one that is asked for. */
import { attempt } from "../core/platform/attempt.ts";
import { define } from "../core/platform/commands.ts";
import type { Session } from "../core/session/session.ts";
import type { DesignerRoomHost } from "./designer-room.ts";

export function setupDesigners(session: Session, host: DesignerRoomHost): void {
  const room = session.loadWith(["designer"], async () => {
    const { setupDesignerRoom } = await import("./designer-room.ts");
    return setupDesignerRoom(host);
  });
  define("clearanceTest", { run: () => attempt(async () => (await room()).openClearanceTest()) });
}
