import { sentError } from "../model/refusal.ts";

/** The worker's side of `createWorkerClient`: requests are answered one after the other, in the order they came. */
export function answerRequests<Request, Answer>(
  act: (request: Request, progress: (value: unknown) => void) => Answer | Promise<Answer>,
  transferOf: (answer: Answer) => Transferable[] = () => [],
): void {
  // Whoever started this worker knows now that its files have come.
  self.postMessage({ isReady: true });
  let queue: Promise<void> = Promise.resolve();
  self.onmessage = ({ data }: MessageEvent<{ id: number; request: Request }>) => {
    queue = queue.then(async () => {
      const { id, request } = data;
      try {
        const answer = await act(request, (progress) => self.postMessage({ id, progress }));
        self.postMessage({ id, answer }, { transfer: transferOf(answer) });
      } catch (error) {
        self.postMessage({ id, error: sentError(error) });
      }
    });
  };
}
