/**
 * Lines that follow one another, in any order and direction, as lists of points. Each chain begins with the first line
 * that is left and goes on from its end, with the first line in the list that meets it there.
 */
export function* chains<Point>(
  lines: readonly (readonly [Point, Point])[],
  keyOf: (point: Point) => string | number,
): Generator<Point[]> {
  type Line = (typeof lines)[number];
  const meetingAt = new Map<string | number, Line[]>();
  // Backwards, so that the first line stands last in its lists and is taken first.
  for (const line of [...lines].reverse()) {
    for (const end of new Set(line.map(keyOf))) {
      const met = meetingAt.get(end);
      if (met) met.push(line);
      else meetingAt.set(end, [line]);
    }
  }
  const left = new Set(lines);
  for (const first of lines) {
    if (!left.delete(first)) continue;
    const points = [...first];
    for (let end = keyOf(first[1]), met = meetingAt.get(end); met?.length; met = meetingAt.get(end)) {
      const line = met.pop() as Line;
      if (!left.delete(line)) continue;
      const next = keyOf(line[0]) === end ? line[1] : line[0];
      points.push(next);
      end = keyOf(next);
    }
    yield points;
  }
}
