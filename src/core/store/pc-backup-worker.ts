import { answerRequests } from "../platform/worker-answers.ts";
import { fullBackup } from "./full-backup-file.ts";
import type { SettingTexts } from "./shared-settings.ts";

const TIMEOUT_MS = 180_000;

answerRequests(async (settings: SettingTexts) => {
  const answer = await fetch("/__quomar/backup", {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: await fullBackup(settings),
    signal: AbortSignal.timeout(TIMEOUT_MS),
  });
  return answer.ok;
});
