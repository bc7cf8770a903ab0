import filenamify from 'filenamify/browser';

const LONGEST = 60;

/** The name itself, or the first with a number that isn't taken. */
export function freeName(name: string, separator: string, isTaken: (name: string) => boolean): string {
  let free = name;
  for (let number = 2; isTaken(free); number += 1) free = name + separator + number;
  return free;
}

/** One line. Requests are often named by their address, whose query and login may be secret. */
export const titleOf = (name: string): string =>
  name
    .slice(0, 500)
    .replace(/\?\S*=.*|(?<=:\/\/)[^/\s]*@/g, '')
    .replace(/\s+/g, ' ')
    .trim() || 'Untitled';

/** Valid on every system, and not hidden. */
export function plainName(name: string): string {
  const words = titleOf(name)
    .replace(/[<>:"/\\|?*\s]+/g, ' ')
    .replace(/^[. ]+/, '');
  const letters = [...words];
  // Names of one collection often begin alike, and what tells them apart stands at their end.
  const short =
    letters.length > LONGEST
      ? [...letters.slice(0, LONGEST / 2), '…', ...letters.slice(1 - LONGEST / 2)].join('')
      : words;
  return filenamify(short || 'Untitled', { replacement: '_', maxLength: 2 * LONGEST });
}

/** Hands out the names of one folder's entries, distinct in any letter case. */
export function createNamer(existing: readonly string[]): (name: string, ending?: string) => string {
  const taken = new Set(existing.map((name) => name.toLowerCase()));
  return (name, ending = '') => {
    const free = freeName(name, ' ', (stem) => taken.has((stem + ending).toLowerCase())) + ending;
    taken.add(free.toLowerCase());
    return free;
  };
}

export const environmentName = (name: string): string =>
  titleOf(name)
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, '-')
    .slice(0, LONGEST)
    .replace(/^-|-$/g, '') || 'imported';
