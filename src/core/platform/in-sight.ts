/** What the person has before them beside the screen itself. Style sheets know it by a class of the page, scripts ask here. */
import { commandsChanged } from "./commands.ts";

const CLASSES = {
  /** An open project in the editor. */
  design: "workspace-editor",
  /** The dialog that rounds or bevels edges, which stands beside the model. */
  edgeTask: "edge-task-open",
  /** A lesson that says what to do next. */
  lesson: "lesson-running",
};
type Place = keyof typeof CLASSES;

const shown = new Set<Place>();
const followers: (() => void)[] = [];

export const isInSight = (place: Place): boolean => shown.has(place);

export function setInSight(place: Place, isThere: boolean): void {
  if (shown.has(place) === isThere) return;
  if (isThere) shown.add(place);
  else shown.delete(place);
  document.body.classList.toggle(CLASSES[place], isThere);
  for (const act of followers) act();
  commandsChanged();
}

export function followSight(act: () => void): void {
  followers.push(act);
}
