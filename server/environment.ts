export type Environment = Readonly<Record<string, string | undefined>>;

/** Reads settings from the environment; a wrong one is refused with a sentence that names it. */
export function settingsOf(env: Environment) {
  const text = (name: string, standard: string) => env[name]?.trim() || standard;
  return {
    text,
    whole(name: string, standard: number, least: number, most: number): number {
      const value = text(name, String(standard));
      if (!/^\d+$/.test(value) || Number(value) < least || Number(value) > most)
        throw new Error(`${name} must be a whole number from ${least} to ${most}, not "${value}".`);
      return Number(value);
    },
  };
}
