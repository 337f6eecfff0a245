/** Remembers the values used last, within a number of entries and a total size. The newest stays whatever its size. */
export class RecentCache<Key, Value> {
  readonly #entries = new Map<Key, Value>();
  readonly #limits: { readonly entries: number; readonly size: number };
  readonly #sizeOf: (value: Value) => number;
  #size = 0;

  constructor(limits: { entries: number; size: number }, sizeOf: (value: Value) => number) {
    this.#limits = limits;
    this.#sizeOf = sizeOf;
  }

  get(key: Key): Value | undefined {
    const value = this.#entries.get(key);
    if (value !== undefined) {
      // A Map keeps the order of insertion, so that the one unused for longest is always the first.
      this.#entries.delete(key);
      this.#entries.set(key, value);
    }
    return value;
  }

  /** The value without counting as a use of it. */
  peek(key: Key): Value | undefined {
    return this.#entries.get(key);
  }

  set(key: Key, value: Value): void {
    this.#delete(key);
    this.#entries.set(key, value);
    this.#size += this.#sizeOf(value);
    for (const oldest of this.#entries.keys()) {
      const fits = this.#entries.size <= this.#limits.entries && this.#size <= this.#limits.size;
      if (fits || this.#entries.size === 1) break;
      this.#delete(oldest);
    }
  }

  #delete(key: Key): void {
    const value = this.#entries.get(key);
    if (value === undefined) return;
    this.#entries.delete(key);
    this.#size -= this.#sizeOf(value);
  }
}
