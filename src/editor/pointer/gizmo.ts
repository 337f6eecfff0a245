/*
 * Puts handles at the selected parts and turns a press on one of them into a gesture that moves,
 * turns or resizes those parts. sync places the handles from the selection, keepSize fits them to
 * the camera, and press finds the handle under the pointer and hands over to drag. During a drag
 * the parts are only displayed in their new place; the records change once, when the gesture ends
 * as finished. isHeld keeps sync from shifting the handles meanwhile. Mode, steps and axes come
 * from the gizmo's choices, while isOn lives here.
 */
import { type Camera, type Object3D, OrthographicCamera, Quaternion, type Ray, type Scene, Vector3 } from "three";
import type { Axis } from "../../core/model/axes.ts";
import type { Preferences } from "../../core/model/preferences.ts";
import type { Body, Vec3 } from "../../core/model/types.ts";
import { define, runCommand } from "../../core/platform/commands.ts";
import { byId } from "../../core/platform/elements.ts";
import type { EditorContext } from "../editor-context.ts";
import type { GizmoState, GizmoTool } from "../editor-interface.ts";
import type { BodyMesh, Placement } from "../scene/displayed-part.ts";
import { rayThrough } from "../scene/rays.ts";
import { type Transform, withTransforms } from "../state/transform-rules.ts";
import { createGizmoChoices } from "./gizmo-choices.ts";
import { amountText, axisParameter, continued, pulled, READOUTS, ringAngle, snapped } from "./gizmo-math.ts";
import { createGizmoShapes } from "./gizmo-shapes.ts";
import type { Gesture } from "./press-order.ts";

/** Millimetres: very close to a part, the handles grow with it. */
const SHORTEST = 6;

interface GizmoHost {
  readonly scene: Scene;
  readonly canvas: HTMLElement;
  /** Another tool has the model, and the handles would be in its way. */
  isBlocked(): boolean;
  /** What the hand makes of a part, before it lets go. */
  dragged(id: string, changes: Partial<Placement>): void;
  /** Ends what else uses the taps. */
  begins(): void;
}

/** Handles at the selected parts: arrows move them, rings turn them, grips resize one. */
interface Gizmo {
  readonly handles: Object3D;
  /** Claims a press on one of the handles. */
  press(event: PointerEvent): Gesture | undefined;
  /** Puts the handles where the selected parts are now, or away. */
  sync(): void;
  /** Keeps the handles at the same size on the screen. */
  keepSize(camera: Camera): void;
  /** Whether a press on a part itself may move it: the gizmo is on, and moves. */
  isMoving(): boolean;
  positionStep(): number;
  state(): GizmoState;
  applyPreferences(preferences: Preferences): void;
}

/** Where the handles stand: at the middle of the parts that they act on. */
interface Anchor {
  readonly bodies: readonly Body[];
  readonly centre: Vector3;
  /**
   * The identity for the world's axes, or the rotation of a single part for its own.
   */
  readonly turn: Quaternion;
}

export function setupGizmo(ctx: EditorContext, { scene, canvas, isBlocked, dragged, begins }: GizmoHost): Gizmo {
  const shapes = createGizmoShapes();
  const { group } = shapes;
  const hud = byId("gizmo-hud");
  const bar = byId("gizmo-bar");
  let isOn = true;
  let isHeld = false;
  group.visible = false;
  scene.add(group);
  // It uses choices, so it may run only after the assignment is done; the first shapes.show is
  // therefore a separate call at the end of setup.
  const choices = createGizmoChoices(ctx.toast, () => {
    shapes.show(choices.what());
    sync();
    ctx.tell();
  });

  function anchor(): Anchor | undefined {
    // Locked and hidden parts neither carry handles nor move along with the others.
    const bodies = ctx.store.selectedBodies().filter((body) => !body.locked && !body.hidden);
    const meshes = bodies.map((body) => ctx.meshOf(body.id)).filter((mesh): mesh is BodyMesh => !!mesh);
    if (!meshes.length) return undefined;
    const centre = new Vector3();
    // The mean of the positions: parts at x 0 and 40 put the handles at 20.
    for (const mesh of meshes) centre.addScaledVector(mesh.position, 1 / meshes.length);
    // A part grows along its own axes only.
    const isOwn = bodies.length === 1 && (choices.state().axes === "local" || choices.what() === "size");
    return { bodies, centre, turn: isOwn ? meshes[0]!.quaternion : new Quaternion() };
  }

  function sync(): void {
    // The drag itself places the handles until it ends.
    if (isHeld) return;
    const at = isOn && !isBlocked() ? anchor() : undefined;
    group.visible = !!at;
    bar.hidden = !at;
    ctx.redraw();
    if (!at) return;
    group.position.copy(at.centre);
    group.quaternion.copy(at.turn);
    // Needs the position and rotation set just above, for the distance to the camera and for
    // handles seen from their end.
    keepSize(ctx.camera());
  }

  function keepSize(camera: Camera): void {
    if (!group.visible) return;
    // A share of the view's height or of the distance. An orthographic view 200 high at zoom 2
    // gives 14; a perspective camera 400 away gives 66.
    const length =
      camera instanceof OrthographicCamera
        ? (0.14 * (camera.top - camera.bottom)) / Math.max(0.01, camera.zoom)
        : 0.165 * camera.position.distanceTo(group.position);
    group.scale.setScalar(Math.max(SHORTEST, length));
    // A press casts its ray against world matrices, which would otherwise wait for the next
    // rendering.
    group.updateMatrixWorld();
    // A held handle stays visible even when the view comes to look along it.
    if (isHeld) return;
    const view =
      camera instanceof OrthographicCamera
        ? camera.getWorldDirection(new Vector3())
        : group.position.clone().sub(camera.position).normalize();
    // The inverse rotation brings the view's direction from the world into the gizmo's frame.
    shapes.seenAlong(view.applyQuaternion(group.quaternion.clone().invert()));
  }

  function handleAt(event: PointerEvent): Axis | undefined {
    if (!group.visible || isBlocked()) return undefined;
    // The camera may have moved since the last call, and the ray must meet the handles at their
    // present size.
    keepSize(ctx.camera());
    return shapes.hit(rayThrough(canvas, event, ctx.camera()));
  }

  /** Why these parts cannot be resized by hand. */
  function refusal(bodies: readonly Body[]): string | undefined {
    // Moving and turning work for several parts at once and for each type.
    if (choices.what() !== "size") return undefined;
    if (bodies.length > 1) return "Změna rozměru po osách funguje pro 1 vybraný díl.";
    const isBuilt = bodies.some(({ type }) => type === "cad" || type === "preset");
    return isBuilt ? "Rozměr tohoto dílu změň v jeho parametrech." : undefined;
  }

  function press(event: PointerEvent): Gesture | undefined {
    if (event.pointerType === "mouse" && event.button !== 0) return undefined;
    const axis = handleAt(event);
    // Compared with undefined because axis 0 is a valid answer.
    const at = axis === undefined ? undefined : anchor();
    if (axis === undefined || !at) return undefined;
    const reason = refusal(at.bodies);
    if (reason) {
      ctx.toast(reason);
      // The press stays unclaimed after the message.
      return undefined;
    }
    return drag(event, choices.what(), axis, at);
  }

  function drag(event: PointerEvent, what: Transform, axis: Axis, { bodies, centre, turn }: Anchor): Gesture {
    // Direction and origin are fixed at the press, so a part that turns under the hand doesn't
    // carry its own axis of rotation along.
    const direction = new Vector3().setComponent(axis, 1).applyQuaternion(turn);
    const origin = centre.clone();
    const distanceOf = (ray: Ray) =>
      what === "rot" ? ringAngle(ray, origin, direction) : axisParameter(ray, origin, direction);
    // Changes are measured from here, so that the part doesn't jump to the pointer when the handle
    // is grabbed away from its middle.
    const start = distanceOf(rayThrough(canvas, event, ctx.camera()).ray) ?? 0;
    let last = start;
    // Stays empty until the first move.
    let next = new Map<string, Vec3>();

    function show(by: number): void {
      const pull = { what, axis, direction, by };
      // Reckoned from the bodies as they were at the press with the whole distance, not from the
      // step before, so that rounding doesn't add up.
      next = new Map(bodies.map((body) => [body.id, pulled(body, pull)]));
      for (const [id, vector] of next) dragged(id, { [what]: vector });
      // Only a move takes the handles along; turning and resizing leave the centre where it is.
      if (what === "pos") group.position.copy(origin).addScaledVector(direction, by);
      hud.textContent = READOUTS[what](axis, amountText(pull, next.get(bodies[0]?.id ?? "")?.[axis] ?? 0));
      ctx.redraw();
    }

    isHeld = true;
    shapes.hold(axis);
    hud.textContent = READOUTS[what](axis, "0");
    hud.hidden = false;
    ctx.redraw();

    return {
      move(pointer) {
        const distance = distanceOf(rayThrough(canvas, pointer, ctx.camera()).ray);
        // The ray misses the ring's plane, so the last result stands.
        if (distance === undefined) return;
        // A ring's angle leaps at half a turn: after 170, a raw -170 is taken as 190, and the part
        // goes on in the same direction.
        last = what === "rot" ? continued(distance, last) : distance;
        // Steps count from the press, not from zero: a hand that went from 10 to 45 degrees with
        // step 15 turns the part by 30.
        show(snapped(what, last - start, choices.state().snap));
      },
      end(finished) {
        // Must precede sync below, which returns at once while a handle is held.
        isHeld = false;
        shapes.hold(undefined);
        hud.hidden = true;
        // A gesture that was broken off leaves the records alone.
        if (finished) ctx.attempt(() => void ctx.edit((all) => withTransforms(all, what, next)));
        // Whatever came of it, the parts stand where their records say.
        for (const { id } of bodies) dragged(id, {});
        sync();
      },
    };
  }

  function turnOn(on: boolean): void {
    isOn = on;
    sync();
    ctx.tell();
  }
  // "select" is no mode of its own but the gizmo switched off. The mode is kept, so that the
  // "gizmo" command brings the same handles back.
  const tool = (): GizmoTool => (isOn ? choices.tool() : "select");
  define("gizmo", { isOn: () => isOn, run: () => turnOn(!isOn) });
  const choosing = (name: GizmoTool) => ({
    // No tool shows as chosen while the surface mode is active.
    isOn: () => tool() === name && !ctx.surfaceMode.active(),
    run() {
      begins();
      if (name !== "select") {
        // The handles stay away from edges that somebody picks.
        if (ctx.exact().mode() === "edge") runCommand("pickBody");
        // Chosen before turnOn, so that the handles that appear are already those of the new mode.
        choices.choose(name);
      }
      turnOn(name !== "select");
    },
  });
  define("select", choosing("select"));
  define("translate", choosing("translate"));
  define("rotate", choosing("rotate"));
  define("scale", choosing("scale"));
  // Hides the handles of the other two modes and makes these ones pickable; until then hit has
  // nothing to search.
  shapes.show(choices.what());

  return {
    handles: group,
    press,
    sync,
    keepSize,
    isMoving: () => isOn && choices.what() === "pos",
    positionStep: choices.positionStep,
    state: () => ({ ...choices.state(), tool: tool() }),
    applyPreferences(preferences) {
      // Set first, so that turnOn places the handles along the preferred axes.
      choices.setDefaults(preferences);
      turnOn(preferences.gizmo);
    },
  };
}
