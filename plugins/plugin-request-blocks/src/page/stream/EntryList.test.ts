import { expect, test } from 'vitest';
import { EntryList } from './EntryList';

test.each([
  ['entries', ['a', 'b', 'c', 'd', 'e'], ['c', 'd', 'e']],
  ['bytes', ['ééé', 'abcd', 'e'], ['abcd', 'e']],
  ['bytes, but never the newest', ['a', 'more than ten bytes'], ['more than ten bytes']],
])('the oldest are dropped beyond the limit of %s', (_, added, kept) => {
  const list = new EntryList(3, 10);
  for (const data of added) list.add('received', data);
  expect(added.flatMap((_data, number) => list.at(number)?.data ?? [])).toEqual(kept);
  expect([list.dropped, list.messageCount]).toEqual([added.length - kept.length, added.length]);
});
