import { expect, test, vi } from "vitest";
import { Refusal } from "../model/refusal.ts";
import { createWorkQueue } from "./work-queue.ts";

test("tasks run one after the other, whatever becomes of those before them", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const report = vi.fn();
  const { run, join } = createWorkQueue(report);
  const steps: string[] = [];
  const task = (name: string, failure?: Error) => async () => {
    steps.push(`${name} begins`);
    await null;
    steps.push(`${name} ends`);
    if (failure) throw failure;
    return name;
  };
  const answers = [
    run(task("a", new Refusal("Projekt už neexistuje."))),
    run(task("b", new Error("Failed to fetch"))),
    join(task("c", new Error("shown by its caller"))).catch(({ message }) => message),
    run(task("d")),
  ];
  expect(await Promise.all(answers)).toEqual([undefined, undefined, "shown by its caller", "d"]);
  expect(steps).toEqual([..."abcd"].flatMap((name) => [`${name} begins`, `${name} ends`]));
  expect(report.mock.calls).toEqual([["Projekt už neexistuje."], ["Operace se nezdařila."]]);
});
