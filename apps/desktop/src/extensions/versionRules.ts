/** Suffixes don't count: 1.2.0-beta.3 is 1.2.0, and so is 1.2. */
function compareVersions(one: string, other: string): number {
  const partsOf = (version: string) =>
    version
      .replace(/[-+].*/s, '')
      .trim()
      .split('.');
  const [left, right] = [partsOf(one), partsOf(other)];
  const numberOf = (part = '') => Number.parseInt(part, 10) || 0;
  // The first place that differs decides. For 1.10.0 against 1.9.5 the differences are 0, 1 and
  // -5, so the result is 1 and the first is greater.
  return [0, 1, 2].map((place) => numberOf(left[place]) - numberOf(right[place])).find(Boolean) ?? 0;
}

export const isVersionGreater = (one: string, other: string): boolean => compareVersions(one, other) > 0;

/** Only `>=`, `<=`, `>`, `<` and `=` require anything; published ranges with `^` or `~` admit every version. */
export function satisfiesVersionRange(version: string, range = ''): boolean {
  return range.split(/\s+/).every((token) => {
    const [, operator, wanted] = /^(>=|<=|>|<|=)([^=].*)$/.exec(token) ?? [];
    if (!operator || !wanted) return true;
    const difference = compareVersions(version, wanted);
    // The sign of the difference becomes a character that the operator must contain. For `>=1.2`,
    // version 1.2.0 gives `=` and passes, while 1.1.9 gives `<` and fails.
    return operator.includes(difference === 0 ? '=' : difference > 0 ? '>' : '<');
  });
}
