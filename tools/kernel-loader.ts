// The CAD kernel's loader compiles texts into functions, which the app's Content-Security-Policy forbids.
import { join } from "node:path";
import type { Plugin } from "vite";

const CALLS = join(import.meta.dirname, "../src/cad/kernel/loader-calls.ts");

/** Names as the loader's minified text has them: a new version of the package needs a new look here. */
const REPLACED = {
  '(new Function(q,n+"}\\n"))(...d)': "kernelCall(q,d,{isMethod:k,returns:c,count:e,cleansUp:m})",
  "(new Function(Object.keys(h),k))(...Object.values(h))": "pageCall(c,f,h)",
};

export function kernelLoader(): Plugin {
  return {
    name: "kernel-loader",
    apply: "build",
    transform: {
      filter: { id: /replicad_single\.js$/ },
      handler(code) {
        let changed = code;
        for (const [compiled, closure] of Object.entries(REPLACED)) {
          if (!changed.includes(compiled)) this.error(`The kernel's loader has no "${compiled}" any more.`);
          changed = changed.replace(compiled, () => closure);
        }
        return { code: `import { kernelCall, pageCall } from ${JSON.stringify(CALLS)};\n${changed}`, map: null };
      },
    },
  };
}
