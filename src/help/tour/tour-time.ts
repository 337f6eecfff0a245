/** Seconds of a video as its player shows them: 90 reads "1:30". */
export function tourTime(seconds: number): string {
  if (!(seconds >= 0 && Number.isFinite(seconds))) return "0:00";
  return `${Math.floor(seconds / 60)}:${String(Math.floor(seconds % 60)).padStart(2, "0")}`;
}
