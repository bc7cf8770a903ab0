/** Cut off at its end, a commit's hash would read the same as its parent's. */
export const shortRef = (ref: string): string => ref.replace(/^([0-9a-f]{7})[0-9a-f]{33,}/, '$1');
