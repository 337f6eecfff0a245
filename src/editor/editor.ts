/**
 * The 3D editor: what it is made of, in which order it starts, and what follows an edit. Its folders answer one question
 * each, and import only from those further down the list:
 *
 *     services/  What does the rest of the app ask for?   panels/  What do I see around the model?
 *     pointer/   What happens when I touch the model?
 *     scene/     What is drawn?
 *     state/     What is true?
 *
 * Tools know `EditorContext` and never one another; what one needs of another is handed over here.
 */
import "./editor.css";
import "./panels/body-list.css";
import "./panels/properties.css";
import "./panels/shape-dialogs.css";
import "./panels/transform-tools.css";
import "./pointer/pointer.css";
import type { Axis } from "../core/model/axes.ts";
import type { Bodies, Body, Vec3 } from "../core/model/types.ts";
import { attemptNow } from "../core/platform/attempt.ts";
import { define, runCommand } from "../core/platform/commands.ts";
import { byId, dialog, onPress } from "../core/platform/elements.ts";
import { on, raise } from "../core/platform/page-events.ts";
import type { EditorContext } from "./editor-context.ts";
import type { Editor, EditorHost, FullEditor } from "./editor-interface.ts";
import { setupAddButtons } from "./panels/add-buttons.ts";
import { setupBodyCommands } from "./panels/body-commands.ts";
import { setupBodyList } from "./panels/body-list.ts";
import { setupHoleList } from "./panels/hole-list.ts";
import { setupMaterialCard } from "./panels/material-card.ts";
import { setupMirrorCommands } from "./panels/mirror-commands.ts";
import { setupModelDimensions } from "./panels/model-dimensions.ts";
import { setupModifiersCard } from "./panels/modifiers-card.ts";
import { createOverhangLegend } from "./panels/overhang-legend.ts";
import { setupPaintCard } from "./panels/paint-card.ts";
import { setupPartBasics } from "./panels/part-basics.ts";
import { setupPlanView } from "./panels/plan-view.ts";
import { setupSelectionChip } from "./panels/selection-chip.ts";
import { setupPalette } from "./panels/shape-dialog.ts";
import { setupTransformTools } from "./panels/transform-tools.ts";
import { setupTubeDialog } from "./panels/tube-dialog.ts";
import { defineUndo } from "./panels/undo-commands.ts";
import { setupVectorFields } from "./panels/vector-fields.ts";
import { setupViewCube } from "./panels/view-cube.ts";
import { setupViewMenu } from "./panels/view-menu.ts";
import { setupPointerTools } from "./pointer/pointer-tools.ts";
import { createBodyMeshes } from "./scene/body-meshes.ts";
import { around, boxWithImage, looseBox } from "./scene/bounds.ts";
import { createCameras } from "./scene/cameras.ts";
import { createEditPreview } from "./scene/edit-preview.ts";
import { createFrameLoop } from "./scene/frame-loop.ts";
import { keptOnBed } from "./scene/kept-on-bed.ts";
import { createModelReadings, outputMeshes } from "./scene/model-readings.ts";
import { createStage, type Stage, suggestsLowPower } from "./scene/stage.ts";
import { createUnderlayPlane } from "./scene/underlay-plane.ts";
import { knownBounds } from "./scene/world-bounds.ts";
import { createStateTeller } from "./services/editor-state.ts";
import { exactHost, historyHost, patternHost } from "./services/exact-tools.ts";
import { createInserts, createPoses } from "./services/insert-bodies.ts";
import { createModelExports } from "./services/model-exports.ts";
import { setupProjectThumbnails } from "./services/project-thumbnails.ts";
import { reducedEditor } from "./services/reduced-editor.ts";
import { sketchHost } from "./services/sketch-tools.ts";
import { meshEditHost, planeCutHost, sculptHost } from "./services/surface-tools.ts";
import { createBodyStore } from "./state/body-store.ts";
import { refuseBroken } from "./state/sound-parts.ts";
import { createSurfaceMode } from "./state/surface-mode.ts";
import { createViewSettings } from "./state/view-options.ts";

export function setupEditor(host: EditorHost): Editor {
  let stage: Stage;
  try {
    stage = createStage();
  } catch {
    return reducedEditor();
  }
  return fullEditor(stage, host);
}

function fullEditor(stage: Stage, host: EditorHost): FullEditor {
  const { toast, getSettings, onChange, tools } = host;
  const viewport = byId("viewport");
  viewport.prepend(stage.canvas);
  byId("loading").remove();

  // State and scene
  const store = createBodyStore();
  const view = createViewSettings(() => suggestsLowPower(stage.renderer));
  const frames = createFrameLoop(drawFrame);
  const rail = byId("workshop-left-tools");
  const cameras = createCameras(stage.canvas, frames.redraw, () => rail.offsetWidth);
  const bodyMeshes = createBodyMeshes({
    group: stage.parts,
    store,
    exact: () => exact,
    view: view.current,
    isOverhangView: () => view.overhang,
    viewDistance: cameras.distance,
  });
  const setUnderlay = createUnderlayPlane(stage.scene, frames.redraw);
  const preview = createEditPreview({
    scene: stage.scene,
    parts: stage.parts,
    cameras,
    current: store.current,
    meshOf: bodyMeshes.of,
    exact: () => exact,
    resize() {
      show3D();
      resize();
    },
    redraw: frames.redraw,
  });

  function boxOf(body: Body) {
    const mesh = bodyMeshes.of(body.id);
    return knownBounds(body, mesh?.userData.body === body ? mesh : undefined, exact.dataFor(body));
  }

  const ctx: EditorContext = {
    store,
    surfaceMode: createSurfaceMode(),
    exact: () => exact,
    meshes: bodyMeshes.all,
    meshOf: bodyMeshes.of,
    camera: cameras.active,
    settings: getSettings,
    edit(change, { select, frame, openPanel, invalid, asGiven, staysOnBed } = {}) {
      const before = store.bodies();
      const seen = seenOf(store.current());
      const checked = (bodies: Bodies) => {
        const changed = change(bodies);
        const next = staysOnBed && changed !== bodies ? keptOnBed(changed, bodies, boxOf) : changed;
        if (!asGiven) refuseBroken(next, bodies);
        return next;
      };
      if (!store.edit(checked, select, invalid)) return false;
      afterEdit();
      const now = store.current();
      const isMore = store.bodies().length > before.length;
      if (frame && (isMore || !seenOf(now) || seenOf(now) < seen)) frameModel(before.length > 0);
      if (openPanel) showPanel();
      return true;
    },
    choose(id, add = store.multiMode()) {
      if (exact.isBusy()) return;
      pointer.end();
      if (add) store.toggle(id);
      else store.select(id);
      exact.bodySelected();
      refresh();
      if (!add) showPanel();
    },
    attempt: (act) => attemptNow(act, toast),
    refresh,
    tell: () => state.changed(),
    redraw: frames.redraw,
    toast,
  };

  // Panels
  defineUndo(ctx, () => pointer.drop(), afterEdit);
  const bodyList = setupBodyList(ctx, () => viewMenu.announce());
  const selectionChip = setupSelectionChip(ctx);
  const vectorFields = setupVectorFields(ctx);
  const properties = [
    setupPartBasics(ctx),
    setupTransformTools(ctx),
    vectorFields,
    setupHoleList(ctx),
    setupPalette(ctx),
    setupModifiersCard(ctx, tools.buildShellMeshBody),
    setupMaterialCard(ctx),
    setupPaintCard(ctx, () => {
      pointer.leave();
      pointer.end();
    }),
  ];
  setupAddButtons(ctx);
  setupBodyCommands(ctx);
  setupMirrorCommands(ctx);
  setupTubeDialog(ctx, tools.buildTubeMeshBody);
  const dimensions = setupModelDimensions(ctx, editDimension, () => show3D());
  const viewCube = setupViewCube(lookFrom);
  const printed = () => outputMeshes(bodyMeshes.all());
  const showOverhangs = createOverhangLegend(async (signal) => {
    await exact.whenReady(signal);
    return signal.aborted ? undefined : host.needsSupports?.(signal);
  });
  const viewMenu = setupViewMenu(ctx, { view, cameras, stage, lookFrom, fit: fitView, resize });

  // Modelling tools of the other rooms
  const exact = tools.setupCADTools(exactHost(ctx, preview));
  const editHistory = tools.setupHistory(historyHost(ctx));
  const cutPart = tools.setupPlaneCut(planeCutHost(ctx));
  define("cut", { run: () => ctx.attempt(cutPart) });
  on("trelmo:cut-plane", () => ctx.attempt(cutPart));
  const patterns = tools.setupPatternTools(patternHost(ctx));
  tools.setupSketch(sketchHost(ctx, tools.cutMeshHole));
  const sculpting = tools.setupSculpt(sculptHost(ctx));
  onPress("shape-sculpt", () => {
    dialog("shape-dialog").close();
    sculpting.open(true);
  });
  define("sculpt", { run: () => sculpting.open(false, "raise") });
  const meshEditing = tools.setupMeshEdit(meshEditHost(ctx));
  define("editMesh", { run: () => meshEditing.open() });
  define("pickVertex", { run: () => meshEditing.open("vert") });
  on("trelmo:mesh-edit", (detail) => store.current() && meshEditing.open(detail?.mode, detail?.isAgreed));

  // Services
  const readings = createModelReadings({
    store,
    canvas: stage.canvas,
    size: cameras.size,
    meshes: bodyMeshes.all,
    camera: cameras.active,
    isBusy: () => exact.isBusy(),
    is3DShown: () => !viewport.hidden,
    isModelShown: () => !preview.isShown(),
  });
  const pointer = setupPointerTools(ctx, {
    scene: stage.scene,
    canvas: stage.canvas,
    cameras,
    toScreen: readings.toScreen,
    dimensions: { isShown: dimensions.isEnabled, edit: editDimension },
    isModelShown: () => !viewport.hidden && !preview.isShown(),
    showNumbers: vectorFields.show,
  });
  const views = setupPlanView({
    scene: stage.scene,
    only3D: [pointer.handles],
    meshes: bodyMeshes.all,
    bindPicking: pointer.bindPicking,
    invalidate: frames.redraw,
    switched() {
      pointer.refresh();
      ctx.tell();
    },
    toast,
  });
  on("trelmo:screenshot", (request) => {
    if (!request || viewport.hidden) return;
    ctx.attempt(() => {
      request.image = stage.photograph(cameras.active());
    });
  });

  const state = createStateTeller(ctx, pointer.gizmoState, viewMenu.state, () => !viewport.hidden);

  /** What every change of the model is followed by. */
  function afterEdit() {
    pointer.edited();
    // Who paints goes on with the next face.
    if (!ctx.surfaceMode.active()) exact.bodySelected();
    refresh();
    onChange(store.bodies());
    void exact.hydrate();
  }

  /** Brings everything that is shown in line with the state, in this order. */
  function refresh() {
    bodyMeshes.update();
    showOverhangs(bodyMeshes.overhangs(), printed());
    bodyList.render();
    selectionChip.refresh();
    for (const panel of properties) panel.refresh();
    editHistory.render();
    exact.refresh();
    pointer.refresh();
    state.changed();
    frames.redraw();
  }

  /** Returns whether a camera still glides. */
  function drawFrame(changed: boolean): boolean {
    const planMoves = views.redraw(changed);
    if (viewport.hidden) return planMoves;
    const moved = cameras.glide();
    if (changed || moved) {
      const camera = cameras.active();
      pointer.beforeFrame(camera);
      viewCube.sync(camera);
      stage.render(camera);
      pointer.afterFrame();
      dimensions.redraw(preview.isShown() || exact.isBusy() || pointer.isMeasuring());
    }
    return moved || planMoves;
  }

  function show3D() {
    if (viewport.hidden) views.show("3d");
  }
  function lookFrom(direction: Vec3) {
    show3D();
    cameras.lookFrom(direction);
  }
  /** Leads to where the selected part's size along an axis is changed. */
  function editDimension(axis: Axis) {
    if (exact.isBusy()) return;
    if (store.current()?.type === "preset") runCommand("editShape");
    else raise("trelmo:edit-dimension", axis);
  }

  const modelBox = () => around(bodyMeshes.all().map(boxWithImage));
  const seenOf = (body: Body | undefined) => {
    const mesh = body && bodyMeshes.of(body.id);
    return mesh ? cameras.seenOf(looseBox(mesh)) : 1;
  };
  function frameModel(keepDirection = false) {
    views.fit();
    cameras.frame(modelBox(), keepDirection);
  }
  function fitView() {
    if (preview.isShown()) preview.focus();
    else frameModel(true);
  }
  const showPanel = () => raise("trelmo:mobile-panel", { panel: "edit", open: true });

  function resize() {
    const { clientWidth: width, clientHeight: height } = viewport;
    if (width < 1 || height < 1) return;
    const isEmpty = stage.setSize(width, height);
    cameras.resize({ width, height }, frames.isVisible(), modelBox());
    // Waiting for the next frame would flicker.
    if (isEmpty && frames.isVisible()) stage.render(cameras.active());
  }

  function applySettings() {
    const { grid, symmetryAxis, ortho, shading, viewCube: showsCube } = getSettings();
    view.grid = grid;
    view.symmetry = symmetryAxis;
    view.surface = shading;
    cameras.setOrtho(ortho);
    viewCube.setVisible(showsCube);
    pointer.applyPreferences(getSettings());
    viewMenu.apply();
  }

  /** The camera has yet to turn to a model that was loaded while nobody looked. */
  let owesFrame = false;

  stage.setLowPower(view.lowPower);
  new ResizeObserver(resize).observe(viewport);
  on("zelvorn:sharpness", frames.redraw);
  // A phone takes the drawing context from an app that was in the background.
  stage.canvas.addEventListener("webglcontextrestored", viewMenu.apply);
  screen.orientation?.addEventListener("change", () =>
    requestAnimationFrame(() => {
      if (!frames.isVisible()) return;
      resize();
      fitView();
    }),
  );
  viewMenu.apply();

  return {
    available: true,
    ...readings,
    ...createInserts(ctx),
    ...createPoses(ctx),
    ...createModelExports(ctx, host.writers, stage.renderer),
    thumbnail: setupProjectThumbnails({
      renderer: stage.renderer,
      getExact: (body) => exact.dataFor(body),
      createCADClient: host.createCADClient,
    }),
    setUnderlay,
    state: state.current,
    follow: state.follow,
    isBusy: () => exact.isBusy(),
    whenReady: (signal) => exact.whenReady(signal),
    selectedId: () => store.current()?.id,
    bodiesSnapshot: store.bodies,
    shellSelected: (thickness) => exact.shellSelected(thickness),
    draftSelected: (angle) => exact.draftSelected(angle),
    cadFaceIndex: () => exact.faceIndex(),
    rebuilt: (body, root) => exact.rebuilt(body, root),
    putRebuilt: (parts) => exact.putRebuilt(parts),
    openSculpt: (tool) => sculpting.open(tool === "starter", tool),
    load(bodies: Bodies) {
      patterns.close();
      pointer.leave();
      pointer.end();
      dimensions.setEnabled(false);
      exact.reset();
      store.load(bodies);
      refresh();
      resize();
      owesFrame = !frames.isVisible();
      if (!owesFrame) frameModel();
      void exact.hydrate();
    },
    takeOver(bodies, renewed) {
      if (bodies === store.bodies()) return;
      store.takeOver(bodies, renewed);
      afterEdit();
    },
    setVisible(visible) {
      frames.setVisible(visible);
      if (!visible) {
        pointer.leave();
        return;
      }
      resize();
      if (owesFrame) frameModel();
      owesFrame = false;
      // Another printer may be the usual one by now.
      showOverhangs(bodyMeshes.overhangs(), printed());
      frames.redraw();
    },
    setSettings: applySettings,
  };
}
