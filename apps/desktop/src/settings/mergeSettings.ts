import { isRecord } from '@pelmor/contract';

/** Lays a patch over a base, key by key. Lists are replaced whole, and a key without a value is removed. */
export function mergeSettings<Base extends object>(base: Base, patch: object): Base {
  const merged = { ...base } as Record<string, unknown>;
  for (const [key, value] of Object.entries(patch)) {
    // `__proto__` from a file would change the object itself, not add a key.
    if (key === '__proto__') continue;
    const before = merged[key];
    if (value === undefined) delete merged[key];
    else merged[key] = isRecord(value) && isRecord(before) ? mergeSettings(before, value) : value;
  }
  return merged as Base;
}

/** Leaves out values of another kind where the defaults have a section or a list: people edit these files, too. */
export function withoutMisfits<Stored extends object>(stored: Stored, defaults: object): Stored {
  const fitting = Object.entries(stored).flatMap(([key, value]) => {
    const standard = (defaults as Record<string, unknown>)[key];
    if (Array.isArray(standard)) return Array.isArray(value) ? [[key, value]] : [];
    if (!isRecord(standard)) return [[key, value]];
    return isRecord(value) ? [[key, withoutMisfits(value, standard)]] : [];
  });
  return Object.fromEntries(fitting) as Stored;
}
