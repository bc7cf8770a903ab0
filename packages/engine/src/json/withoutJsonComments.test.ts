import { expect, test } from 'vitest';
import { withoutJsonComments } from './withoutJsonComments';

test.each([
  ['{"a": 1, // one\r\n"b": 2}', '{"a": 1, \r\n"b": 2}'],
  ['{"a": 1,\n// "b": 2\n}', '{"a": 1\n\n}'],
  ['[/* 1 */, 2, /* 3 */, 4]', '[ 2,  4]'],
  ['{"url": "http://a/*b*/", "q\\"//": {{a//b}}}', null],
  ['/* the mistakes stay */[1,] [,2]', '[1,] [,2]'],
])('%j is sent without its comments', (typed, sent) => {
  expect(withoutJsonComments(typed)).toBe(sent ?? typed);
});
