// Loaders of WebAssembly libraries compile texts into functions, which the app's Content-Security-Policy forbids.
import { statSync } from "node:fs";
import { createRequire } from "node:module";
import { join } from "node:path";
import type { Plugin } from "vite";

const CALLS = join(import.meta.dirname, "../src/cad/kernel/loader-calls.ts");

/** Names as each loader's text has them: a new version of a package needs a new look here. */
const REPLACED = {
  "replicad_single.js": {
    '(new Function(q,n+"}\\n"))(...d)': "kernelCall(q,d,{isMethod:k,returns:c,count:e,cleansUp:m})",
    "(new Function(Object.keys(h),k))(...Object.values(h))": "pageCall(c,f,h)",
  },
  "opencv_js.js": {
    "return new Function(args1,invokerFnBody)":
      "return (...values)=>kernelCall(args1,values,{isMethod:isClassMethodFunc,returns,count:argCount,cleansUp:needsDestructorStack})",
    "new Function(Object.keys(captures),functionBody)(...Object.values(captures))":
      "pageCall(kind,argFromPtr,captures)",
  },
};

/** How much has to come before the first exact solid. */
export const kernelBytes = (): number =>
  statSync(createRequire(import.meta.url).resolve("replicad-opencascadejs/wasm")).size;

export function kernelLoader(): Plugin {
  return {
    name: "kernel-loader",
    apply: "build",
    enforce: "pre",
    // Asked for in Node only.
    resolveId: { filter: { id: /^node:module$/ }, handler: (id) => ({ id, external: true }) },
    transform: {
      filter: { id: /(replicad_single|opencv_js)\.js$/ },
      handler(code, id) {
        const [, replaced] = Object.entries(REPLACED).find(([file]) => id.endsWith(file))!;
        let changed = code;
        for (const [compiled, closure] of Object.entries(replaced)) {
          if (!changed.includes(compiled)) this.error(`The loader ${id} has no "${compiled}" any more.`);
          changed = changed.replace(compiled, () => closure);
        }
        return { code: `import { kernelCall, pageCall } from ${JSON.stringify(CALLS)};\n${changed}`, map: null };
      },
    },
  };
}
