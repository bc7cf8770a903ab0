/*
 * Pins down how stored dates are spelled out and which bracketed texts turn into links.
 */
import { expect, test } from 'vitest';
import { formatChangelogDate, linkifyChangelogText } from './changelogText';

// 11 takes "th" despite its last digit; a month 13 comes back as it was stored.
test.each([
  ['03/06/2026', '3rd June 2026'],
  ['11/11/2025', '11th November 2025'],
  ['22/12/2024', '22nd December 2024'],
  ['31/1/2026', '31st January 2026'],
  ['1/13/2026', '1/13/2026'],
  ['soon', 'soon'],
])('the date %s shows as %s', (stored, shown) => expect(formatChangelogDate(stored)).toBe(shown));

test('only web addresses become links', () => {
  expect(linkifyChangelogText('[a] by [Ann](https://a.test/x), [b](file:///b)')).toEqual([
    { text: '[a] by ' },
    { text: 'Ann', address: 'https://a.test/x' },
    { text: ', [b](file:///b)' },
  ]);
});
