import { expect, test } from 'vitest';
import { findJsonProblems } from './findJsonProblems';

test.each([
  ['', undefined],
  ['{"a": {{n}}, {{key}}: -{{n}}.5, // "b": 2\n}', undefined],
  ['/* one\ntwo */ {"a": {{name}} "b": 2}', { line: 2, column: 23, message: 'Comma expected' }],
  ['[1,]', { line: 1, column: 4, message: 'Value expected' }],
])('the mistake in %j', (text, problem) => {
  expect(findJsonProblems(text)[0]).toEqual(problem);
});
