/** One thing in the ancestor and on both sides; it may be "not there". */
export type Versions<Value> = readonly [base: Value, ours: Value, theirs: Value];

export const mapVersions = <From, To>(
  [base, ours, theirs]: Versions<From>,
  map: (version: From) => To,
): Versions<To> => [map(base), map(ours), map(theirs)];

/** The side that holds where both have changed one thing differently. */
export type Winner = 'ours' | 'theirs';

/** What one side has changed holds. */
export function mergeChange<Value>(
  [base, ours, theirs]: Versions<Value>,
  winner: Winner,
  isSame: (one: Value, other: Value) => boolean = Object.is,
): Value {
  if (isSame(ours, theirs) || isSame(base, theirs)) return ours;
  return isSame(base, ours) || winner === 'theirs' ? theirs : ours;
}
