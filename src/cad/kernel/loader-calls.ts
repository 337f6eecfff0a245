/**
 * How the page calls into the kernel. The kernel's loader writes each of its functions as text and has the browser
 * compile it, which the app's security policy forbids; the build puts these closures in their place.
 */
type Call = (...args: unknown[]) => unknown;

interface CallShape {
  readonly isMethod: boolean;
  readonly returns: boolean;
  /** Arguments besides `this`. */
  readonly count: number;
  /** Some arguments leave more behind than one release each. */
  readonly cleansUp: boolean;
}

/** A function or method of the kernel: its arguments are turned into the kernel's own values and released afterwards. */
export function kernelCall(names: readonly string[], values: readonly Call[], shape: CallShape): Call {
  const { isMethod, returns, count, cleansUp } = shape;
  const { invoker, fn, runDestructors, fromRetWire, toClassParamWire, ...others } = Object.fromEntries(
    names.map((name, index) => [name, values[index]]),
  ) as Record<string, Call>;
  const converters = Array.from({ length: count }, (_, index) => others[`toArg${index}Wire`]!);
  const wires = [...(isMethod ? ["thisWired"] : []), ...converters.map((_, index) => `arg${index}Wired`)];
  const releases = wires.flatMap((wire, index) => {
    const release = others[`${wire}_dtor`];
    return release ? [{ release, index }] : [];
  });
  return function (this: unknown, ...args) {
    const destructors: unknown[] | null = cleansUp ? [] : null;
    const wired: unknown[] = isMethod ? [fn, toClassParamWire!(destructors, this)] : [fn];
    for (let index = 0; index < count; index++) wired.push(converters[index]!(destructors, args[index]));
    const result = invoker!(...wired);
    if (cleansUp) runDestructors!(destructors);
    for (const { release, index } of releases) release(wired[index + 1]);
    return returns ? fromRetWire!(result) : undefined;
  };
}

interface PageCall {
  toValue(handle: unknown): Call & (new (...args: unknown[]) => unknown) & Record<PropertyKey, Call>;
  getStringOrSymbol?(name: unknown): PropertyKey;
  toReturnWire?: unknown;
  emval_returnValue?(toWire: unknown, destructors: unknown, result: unknown): unknown;
}

/** The other direction: the kernel calls a function, a method or a constructor of the page, or converts a value. */
export function pageCall(kind: 0 | 1 | 2 | 3, readers: readonly ((at: number) => unknown)[], page: PageCall): Call {
  const call = (handle: unknown, name: unknown, args: unknown[]) => {
    if (kind === 3) return args.at(-1);
    const target = page.toValue(handle);
    if (kind === 2) return new target(...args);
    return kind === 1 ? target[page.getStringOrSymbol!(name)]!(...args) : target(...args);
  };
  return (handle, name, destructors, at) => {
    const args = readers.map((read, index) => read((at as number) + 8 * index));
    const result = call(handle, name, args);
    return page.emval_returnValue?.(page.toReturnWire, destructors, result);
  };
}
