import { makeValue } from './fillFakerReferences';

/** Every name that gives a value, with one of its values. */
export function listFakerNames(faker: object): { name: string; example: string }[] {
  const names = Object.entries(faker).flatMap(([group, generators]) =>
    Object.keys(generators ?? {}).map((name) => `${group}.${name}`),
  );
  return names.sort().flatMap((name) => {
    try {
      return { name, example: makeValue(faker, name) };
    } catch {
      return [];
    }
  });
}
