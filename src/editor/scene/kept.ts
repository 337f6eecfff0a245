/**
 * A value that is made again only when one of its inputs is another one than last time. The previous value is released
 * after its successor is there.
 */
export type Kept<T> = (inputs: readonly unknown[], make: () => T) => T;

export function kept<T>(release: (value: T) => void = () => {}): Kept<T> & { release(): void } {
  let last: { inputs: readonly unknown[]; value: T } | undefined;
  const get: Kept<T> = (inputs, make) => {
    if (last?.inputs.length === inputs.length && inputs.every((input, i) => input === last?.inputs[i]))
      return last.value;
    const old = last;
    last = { inputs, value: make() };
    if (old) release(old.value);
    return last.value;
  };
  return Object.assign(get, {
    release() {
      if (last) release(last.value);
      last = undefined;
    },
  });
}
