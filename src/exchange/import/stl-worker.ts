import { parseSTL } from "./stl.ts";

self.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => {
  try {
    self.postMessage({ result: parseSTL(data) });
  } catch (error) {
    self.postMessage({ error: (error as Error).message || "STL se nepodařilo přečíst." });
  }
};
