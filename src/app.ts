/** The composition root: the start-up of the whole app as one readable list. It imports everything and is imported by nothing. */
import "./core/platform/old-browser.ts";
import "./core/look/look.css";
import "./core/screens/frame.css";
import "./core/screens/cards.css";
import "./core/screens/screens.css";
import { loadedOnce } from "./core/platform/loaded-once.ts";
import "./core/platform/dialogs.css";
import "./core/platform/file-drop.css";
import "./core/platform/updater.css";
import "./core/session/session.css";
import { setupAssembly } from "./cad/assembly/assembly.ts";
import { createCADClient, importStep } from "./cad/cad-client.ts";
import { setupHistory } from "./cad/history/history.ts";
import { historySteps } from "./cad/history/history-steps.ts";
import { startMeshCsgWorker } from "./cad/mesh-csg-client.ts";
import { setupCADTools } from "./cad/panel/cad-tools.ts";
import { setParams } from "./cad/parameters/expressions.ts";
import { followParameters, rememberedParameters } from "./cad/parameters/parameter-undo.ts";
import { setupParams } from "./cad/parameters/parameters.ts";
import { createPartClient } from "./cad/part-client.ts";
import { setupPatternTools } from "./cad/patterns/patterns.ts";
import { setupSketch } from "./cad/quick-sketch/sketch.ts";
import { setupShapeTools } from "./cad/shape-tools/shape-tools.ts";
import { setupPolySketch } from "./cad/sketcher/polysketch.ts";
import { isLoggedIn, syncUser } from "./cloud/account/account-store.ts";
import { lastOwner, recoverOwner } from "./cloud/account/device-owner.ts";
import { setupLoginGate } from "./cloud/account/login-gate.ts";
import { setupFeedback } from "./cloud/feedback/feedback.ts";
import { trackEvent } from "./cloud/feedback/telemetry.ts";
import { setupTelemetry } from "./cloud/feedback/telemetry-consent.ts";
import { setupGallery } from "./cloud/gallery/gallery.ts";
import { mountDevicesPanel } from "./cloud/pairing/devices.ts";
import { setupShare } from "./cloud/sharing/share.ts";
import { joinBackup } from "./cloud/sync/join-backup.ts";
import { type Sync, setupSync } from "./cloud/sync/sync.ts";
import { PROFILE, QUOTE_DESIGN } from "./core/model/record-joins.ts";
import { Refusal, sentenceOf } from "./core/model/refusal.ts";
import type { BackedUp } from "./core/model/shared-records.ts";
import type { ModelComment, ProjectParameter } from "./core/model/types.ts";
import { followCommandButtons } from "./core/platform/commands.ts";
import { followDialogPresses } from "./core/platform/dialog-presses.ts";
import { followCloseButtons } from "./core/platform/dialogs.ts";
import { button, byId } from "./core/platform/elements.ts";
import { setupFileDrop } from "./core/platform/file-drop.ts";
import { offerAllFiles } from "./core/platform/files.ts";
import { setupI18n } from "./core/platform/i18n.ts";
import { keepStorage } from "./core/platform/keep-storage.ts";
import { MAY_NOT_STORE, mayStore, readSetting } from "./core/platform/key-value.ts";
import { dropUnnamedKeys, followMenuPresses } from "./core/platform/keys.ts";
import { canEndQuietly } from "./core/platform/load-anew.ts";
import { followNativeTransfers } from "./core/platform/native-files.ts";
import { isPcCompanion } from "./core/platform/native-host.ts";
import { setupNumberFields } from "./core/platform/number-field.ts";
import { on, raise } from "./core/platform/page-events.ts";
import { followPcLayout } from "./core/platform/pc-layout.ts";
import { rememberCameraField, restoreCameraPhoto } from "./core/platform/recovered-photo.ts";
import { followSharpness } from "./core/platform/sharpness.ts";
import { setupSliderScrolling } from "./core/platform/slider-scrolling.ts";
import { followTabKeys } from "./core/platform/tabs.ts";
import { followTrackpadPinch } from "./core/platform/trackpad-pinch.ts";
import { setupUpdater } from "./core/platform/updater.ts";
import { setupCardMenus } from "./core/screens/card-menu.ts";
import { createCardPictures } from "./core/screens/card-pictures.ts";
import { setupLibraryScreen } from "./core/screens/library-screen.ts";
import { setupMergeNotes } from "./core/screens/merge-notes.ts";
import { setupNameDialog } from "./core/screens/name-dialog.ts";
import { openSection, setupNavigation } from "./core/screens/navigation.ts";
import { setupProjectsScreen } from "./core/screens/projects-screen.ts";
import { setupSettingsScreen } from "./core/screens/settings-screen.ts";
import { createHandOffs } from "./core/session/hand-offs.ts";
import { guardLeaving } from "./core/session/leaving.ts";
import { otherWindows } from "./core/session/other-windows.ts";
import { setupSavingButtons } from "./core/session/saving-buttons.ts";
import { createSession } from "./core/session/session.ts";
import { syncHooks } from "./core/session/sync-hooks.ts";
import { backupSender, createPcBackup } from "./core/store/pc-backup.ts";
import { listAll, openQuietStore, openRepository } from "./core/store/projects.ts";
import { recoverSettings } from "./core/store/settings-copy.ts";
import { noticeWrites } from "./core/store/write-notice.ts";
import { setupDesigners } from "./designers/designers.ts";
import { setupFasteners } from "./designers/fasteners.ts";
import { setupSamples } from "./designers/samples.ts";
import { setupEditor } from "./editor/editor.ts";
import { setupComments } from "./editor/panels/comments.ts";
import { thumbnailVersion } from "./editor/services/project-thumbnails.ts";
import { export3MF } from "./exchange/color-3mf-client.ts";
import { setupDrawing } from "./exchange/drawing/drawing-dialog.ts";
import { exportMeshesToGLB } from "./exchange/glb.ts";
import { setupSTLImport } from "./exchange/import/import-dialog.ts";
import { readOutline } from "./exchange/outline/sketch-outline.ts";
import { createPhotoScreen } from "./exchange/photo/part/photo-screen.ts";
import { setupProjectFiles } from "./exchange/project-files.ts";
import { setupUnderlay } from "./exchange/underlay/underlay.ts";
import { setupLessons } from "./help/lessons/lessons.ts";
import { setupQuickTour } from "./help/tour/quick-tour.ts";
import type { OpenSection } from "./help/wiki/article-card.ts";
import { setupWiki } from "./help/wiki/wiki.ts";
import { buildTubeMeshBody } from "./mesh/build/tube-body.ts";
import { setupPlaneCut } from "./mesh/cut/plane-cut.ts";
import { cutMeshHole } from "./mesh/hole/mesh-hole-client.ts";
import { createMeshTools } from "./mesh/mesh-tools.ts";
import { estimateInWorker } from "./printing/estimate/estimate-client.ts";
import { profileForPrinter } from "./printing/estimate/profile.ts";
import { slicedPrint } from "./printing/made-gcode.ts";
import { needsSupports } from "./printing/mid-air/support-checks.ts";
import { setupPrint } from "./printing/print.ts";
import { sliceInWorker } from "./printing/slicer/slicer-client.ts";
import { readSlicerFile } from "./printing/slicer/slicer-file.ts";
import { cleanQuoteDesign, loadQuoteDesign } from "./quotes/documents/quote-design.ts";
import { setupQuotes } from "./quotes/quotes.ts";
import { setupDesktopShell } from "./shells/desktop-shell.ts";
import { setupEditorKeys } from "./shells/editor-keys.ts";
import { setupMobileEditor } from "./shells/mobile-editor.ts";
import { setupInbox } from "./workshop/inbox/inbox.ts";
import { DEFAULT_PROFILE } from "./workshop/profile.ts";
import { setupStock } from "./workshop/stock.ts";

canEndQuietly();
followPcLayout();
followSharpness();
followCommandButtons();
// Ahead of whoever follows the mouse.
followMenuPresses();
// Ahead of whoever follows the keys.
dropUnnamedKeys();
// Ahead of whoever runs a command by a key.
followDialogPresses();
setupNumberFields();
setupSliderScrolling();
followTrackpadPinch();
rememberCameraField();
followNativeTransfers();
offerAllFiles();
start().catch(showFailure);

async function start() {
  if (!mayStore()) throw new Refusal(MAY_NOT_STORE);
  void keepStorage();
  const store = openRepository();
  // Elsewhere nobody can log in.
  if (isSecureContext) await recoverOwner();
  await Promise.all([store.migrate(readSetting("nubrix-v1")), recoverSettings()]);
  let sync: Sync | undefined;
  const meetDevices = async () => sync?.meet();
  const pcBackup = isPcCompanion() ? createPcBackup(backupSender()) : undefined;
  /** Something was written that other devices and the backup should learn of. */
  function written() {
    sync?.schedule();
    pcBackup?.schedule();
  }
  const windows = otherWindows();
  const repository = noticeWrites(store, (key) => {
    written();
    windows.tell([key]);
  });
  on("trelmo-local-change", (change) => {
    written();
    if (change?.keys.length) windows.tell(change.keys);
  });
  // Who begins to work at once must not put this one off.
  if (pcBackup) setTimeout(pcBackup.schedule, 30_000, 0);
  const session = createSession({
    repository,
    preferences: await repository.settings(),
    isLoggedIn,
    // Every tool that works on the open document takes it here.
    showDocument(document) {
      setParams(document?.parameters);
      editor.load(document?.bodies ?? []);
      editor.setUnderlay(document?.underlay);
      raise("zelvorn:document-came");
      return photo.load(document?.photoDraft);
    },
    followDocument(document, before) {
      setParams(document.parameters);
      editor.takeOver(document.bodies, followParameters(before.parameters, document.parameters));
      editor.setUnderlay(document.underlay);
      raise("zelvorn:document-came");
      return document.photoDraft === before.photoDraft ? undefined : photo.load(document.photoDraft);
    },
    switched(screen, projectOpen) {
      byId("editor-content").hidden = !projectOpen;
      byId("editor-no-project").hidden = projectOpen;
      editor.setVisible(screen === "editor" && projectOpen);
      photo.setEnabled(projectOpen);
      photo.setVisible(screen === "photo");
    },
  });
  const { getSettings, toast } = session;
  const untouched = new Map<string, unknown>([
    [PROFILE, DEFAULT_PROFILE],
    [QUOTE_DESIGN, cleanQuoteDesign({})],
  ]);
  const hooks = { ...syncHooks(session, windows.tell), untouched };
  const restoreRecords = (records: BackedUp) => joinBackup(records, hooks);
  const inProject = { projectId: () => session.getProject()?.id ?? "", saved: session.flush };
  const editor = setupEditor({
    getSettings,
    toast,
    onChange(bodies) {
      const parameters = rememberedParameters(bodies);
      if (parameters) setParams(parameters);
      session.edit({ bodies, ...(parameters && { parameters }) });
    },
    tools: {
      setupCADTools,
      setupHistory,
      setupPatternTools,
      setupSketch,
      cutMeshHole,
      ...createMeshTools({ ...session, ...inProject }),
      setupPlaneCut,
      buildTubeMeshBody,
    },
    createCADClient,
    writers: { export3MF, exportMeshesToGLB, slice: sliceInWorker },
    needsSupports: async (signal) => (editor.available ? needsSupports(editor, signal) : undefined),
  });
  editor.setSettings();
  setupMobileEditor(editor);
  if (editor.available) setupDesktopShell(editor);
  setupFileDrop({
    toast,
    isLoggedIn,
    isEditing: () => session.screen() === "editor" && Boolean(session.getProject()),
    isSorting: () => session.screen() === "inbox",
  });
  const { startInsert, insert, onCreate } = createHandOffs(session, editor);
  if (editor.available) {
    setupPolySketch({ ...inProject, toast, getSnap: () => getSettings().snap, startInsert, readOutline });
    setupFasteners({ insert: editor.insertParts, toast });
    setupShapeTools({ toast, editor, startInsert });
    const saveParams = (parameters: readonly ProjectParameter[]) => session.edit({ parameters });
    setupParams({ ...session, editor, saveParams });
    setupDrawing({ ...session, editor });
  }
  setupLessons({ editor, toast, historySteps });
  const saveComments = (comments: readonly ModelComment[]) => session.edit({ comments });
  const getAccount = () => lastOwner()?.account ?? "";
  setupComments({ editor, getProject: session.getProject, saveComments, getUser: syncUser, getAccount, toast });
  if (editor.available) setupAssembly({ editor, toast });
  const printing = editor.available
    ? setupPrint({ ...session, editor, onQuote: (print) => priceOf(print), meetDevices })
    : undefined;
  setupUnderlay({
    getProject: session.getProject,
    onChange(underlay) {
      session.edit({ underlay });
      editor.setUnderlay(underlay);
    },
  });
  const photo = createPhotoScreen(session, {
    getSettings,
    toast,
    getProjectId: () => session.getProject()?.id,
    getExistingBody: (id) => session.getProject()?.document.bodies.find((body) => body.id === id),
    onChange: (photoDraft) => session.edit({ photoDraft }),
    onCreate,
    createCADClient: createPartClient,
  });

  setupSettingsScreen({ session, applySettings: editor.setSettings });
  setupSamples({ ...session, createCADClient: createPartClient, openDesign: session.openNew });
  const listProjects = () => listAll(repository);
  const stock = setupStock(session, {
    loadPrinterModels: () => import("./printing/printer-catalog.ts"),
    listProjects,
    readSlicerFile,
    restoreRecords,
  });
  const modelPictures = editor.available ? { version: thumbnailVersion, render: editor.thumbnail } : undefined;
  const { priceOf } = setupQuotes({
    session,
    stock,
    editor,
    pictures: modelPictures,
    writers: { createCADClient, export3MF },
    getProject: repository.get,
    estimateInWorker,
    profileForPrinter,
    checkSupports: printing?.checkSupports,
    readSlicerFile,
    slicedPrint,
    trackEvent,
    meetDevices,
  });
  setupInbox({ session, stock, readSlicerFile, restoreRecords, priceOf });
  setupDesigners(session, {
    ...session,
    startMeshCsgWorker,
    createCADClient,
    export3MF,
    onQuote: priceOf,
    trackEvent,
    savedIban: () => loadQuoteDesign().iban,
    loadLettering: loadedOnce(() => import("./cad/text-outline.ts")),
  });
  setupUpdater({ toast });
  setupFeedback();
  void setupI18n();
  setupTelemetry(session);

  windows.follow(session);
  // Until somebody has logged in, nothing is read of what the last person has here: it may belong to somebody else than the next.
  const isLeft = !isLoggedIn() && lastOwner() !== undefined;
  if (!isLeft) setupMergeNotes(session);
  sync = setupSync(hooks, () => void openSection(session, "settings", "sync"));
  setupLoginGate(sync);
  const devicesPanel = mountDevicesPanel();
  on("zelvorn:account", ({ linked }) => {
    void session.run(() => session.show(linked ? "projects" : "login"));
    devicesPanel.refresh();
  });

  const names = setupNameDialog(session, repository);
  const quietStore = openQuietStore();
  const pictures = createCardPictures(quietStore, modelPictures);
  setupProjectsScreen({ session, repository, quietStore, pictures, names });
  setupLibraryScreen({ session, repository, pictures, editor: editor.available ? editor : undefined });
  setupCardMenus();
  const openScreen: OpenSection = (screen, tab) => void openSection(session, screen, tab);
  setupWiki(session, openScreen);
  const offerTour = setupQuickTour(openScreen);

  if (!isLeft) await session.reopenProject();
  setupNavigation(session, names);
  setupSavingButtons(session);
  setupProjectFiles({ ...session, editor, ...printing, listProjects, meetDevices });
  setupGallery({ ...session, thumbnail: editor.thumbnail });
  setupSTLImport({ ...session, insert, importStep });
  setupEditorKeys();
  followCloseButtons();
  followTabKeys();
  // Before the first screen writes its name into the address, where a link may stand.
  setupShare(session);
  // Already now: the address may change while the first screen opens.
  guardLeaving(session);
  byId("boot").hidden = true;
  byId("app").hidden = false;
  // The head of the queue: what is clicked meanwhile comes after the first screen.
  const wanted = location.hash.slice(1);
  await session.join(() =>
    session.show(wanted).catch(() => {
      // It may only be late.
      void session.visit(wanted);
      return session.show("projects");
    }),
  );
  // Another device may have changed what is opened a moment ago. The start has a sync of its own.
  session.onShow("editor", () => void meetDevices());
  requestAnimationFrame(session.rememberProject);
  offerTour();
  void restoreCameraPhoto(photo.open, session.visit);
  // What doesn't come now is asked for again with its screen.
  if (!isLeft) whenIdle(() => void session.loadAll().catch(() => {}));
}

/** Not every browser tells when it is idle. */
const whenIdle = (act: () => void) =>
  "requestIdleCallback" in globalThis ? requestIdleCallback(act) : setTimeout(act, 1000);

function showFailure(error: unknown) {
  byId("app").hidden = true;
  byId("boot").hidden = false;
  byId("boot-message").textContent = sentenceOf(error);
  button("boot-retry").hidden = false;
  // It may have failed before the page was translated.
  void setupI18n();
}
