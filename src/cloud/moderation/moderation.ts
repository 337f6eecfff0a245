/** The page of the person who runs the server. It knows no account, only the key from the server's settings. */
import "../../core/look/look.css";
import "../../core/platform/dialogs.css";
import "./moderation.css";
import { czechDate } from "../../core/model/phrases.ts";
import { byId, input, make, onSubmit, own } from "../../core/platform/elements.ts";
import { download, filename } from "../../core/platform/files.ts";
import { setupI18n } from "../../core/platform/i18n.ts";
import { run } from "../../core/platform/work-queue.ts";
import { type GalleryItem, pictureAddress, STATUS } from "../gallery/gallery-requests.ts";
import { ask, type ServerRequest } from "../server-request.ts";

interface ReportLine {
  id: number;
  received_at: string;
  /** How it begins. */
  text: string;
}

interface ProblemReport {
  text: string;
  /** The rest of the report as JSON. */
  details: string;
  image: string | null;
}

interface Usage {
  kind: "event" | "error";
  event: string;
  /** JSON; of an error its message and stack. */
  meta: string;
  times: number;
  devices: number;
}

interface Model extends GalleryItem {
  is_reported: boolean;
}

interface Overview {
  models: readonly Model[];
  reports: readonly ReportLine[];
  usage: readonly Usage[];
}

const request = (path: string, more: ServerRequest = {}) =>
  ask(path, { ...more, token: input("moderation-key").value }, (status) => `Server neodpovídá (HTTP ${status}).`);

async function show(): Promise<void> {
  const { models, reports, usage } = (await request(
    `/moderation?${new URLSearchParams({ q: input("moderation-query").value })}`,
  )) as unknown as Overview;
  byId("moderation-login").hidden = true;
  byId("moderation-content").hidden = false;
  fill("moderation-models", models.map(modelRow));
  fill("moderation-reports", reports.map(reportRow));
  fill("moderation-usage", usage.map(usageRow));
}

function fill(id: string, rows: readonly HTMLElement[]): void {
  byId(id).replaceChildren(...(rows.length ? rows : [make("li", "muted", "Nic tu není.")]));
}

function modelRow(model: Model): HTMLElement {
  const picture = Object.assign(make("img"), { src: pictureAddress(model), width: 120, height: 100, alt: "" });
  const isAccused = model.status === "public" && model.is_reported;
  const words = make("div");
  words.append(
    own(make("b", "", model.title)),
    own(make("p", "muted", [model.author, ...model.tags].join(" · "))),
    own(make("p", "", model.description)),
    make("p", "muted", isAccused ? "⚑ nahlášeno" : STATUS.get(model.status)),
  );
  const buttons = make("div", "button-row");
  if (model.status !== "public" || isAccused) buttons.append(action("Zveřejnit", () => decide(model, "public")));
  if (model.status !== "hidden") buttons.append(action("Skrýt", () => decide(model, "hidden")));
  buttons.append(
    action("Stáhnout projekt", async () => {
      const { project } = await request(`/gallery/${model.id}`);
      download(String(project), `${filename(model.title)}.zelvorn.json`, "application/json");
    }),
  );
  words.append(buttons);
  return row(picture, words);
}

async function decide({ id }: GalleryItem, status: "public" | "hidden"): Promise<void> {
  await request(`/moderation/${id}`, { method: "POST", json: { status } });
  await show();
}

/** A report is fetched when it is opened for the first time. */
function reportRow({ id, received_at, text }: ReportLine): HTMLElement {
  const fold = make("details");
  fold.append(own(make("summary", "", `${id} · ${czechDate(received_at)} · ${text}`)));
  fold.ontoggle = () => {
    void run(async () => {
      if (!fold.open || fold.childElementCount > 1) return;
      const report = (await request(`/moderation/${id}`)) as unknown as ProblemReport;
      const details = JSON.stringify(JSON.parse(report.details), null, 2);
      fold.append(own(make("p", "", report.text)), own(make("pre", "", details)));
      if (report.image) fold.append(Object.assign(make("img"), { src: report.image, alt: "" }));
    });
  };
  return row(fold);
}

function usageRow({ event, meta, times, devices }: Usage): HTMLElement {
  const line = make("tr");
  line.append(
    ...[event, meta].map((text) => own(make("td", "", text))),
    ...[times, devices].map((count) => make("td", "number", String(count))),
  );
  return line;
}

function row(...content: readonly HTMLElement[]): HTMLElement {
  const line = make("li");
  line.append(...content);
  return line;
}

function action(label: string, act: () => Promise<unknown>): HTMLButtonElement {
  const button = make("button", "", label);
  button.onclick = () => run(act);
  return button;
}

void setupI18n();
onSubmit("moderation-login", () => run(show));
input("moderation-query").onchange = () => run(show);
