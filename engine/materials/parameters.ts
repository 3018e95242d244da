/**
 * Gives a class an accessor for each entry of a table of defaults. An object holds its values in a list, in the order of
 * the table, and announces those that really change.
 */
export function defineParameters<Owner extends object>(
  prototype: Owner,
  defaults: Partial<Owner>,
  getValues: (owner: Owner) => unknown[],
  announce: (owner: Owner, name: string) => void,
): void {
  for (const [index, name] of Object.keys(defaults).entries()) {
    Object.defineProperty(prototype, name, {
      get(this: Owner) {
        return getValues(this)[index];
      },
      set(this: Owner, value: unknown) {
        const values = getValues(this);
        if (value === values[index]) return;
        values[index] = value;
        announce(this, name);
      },
    });
  }
}
