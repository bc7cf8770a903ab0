/**
 * Sorts a copy and takes the upper middle; empty gives NaN.
 */
export const median = (values: number[]): number =>
  values.toSorted((one, other) => one - other)[values.length >> 1] ?? Number.NaN;
