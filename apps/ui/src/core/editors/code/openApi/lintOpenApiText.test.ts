/*
 * Runs the real rules over small texts and compares the problems that come back. One valid
 * description serves most tests: each puts in its own reference or breaks one line, so that a
 * problem can be traced to that change.
 */
import { expect, test } from 'vitest';
import { lintOpenApiText } from './lintOpenApiText';

const description = (schema: string) => `openapi: 3.0.0
info:
  title: Orders
  version: '1'
servers:
  - url: https://api.example.com
paths:
  /orders:
    get:
      responses:
        '200':
          description: The orders
          content:
            application/json:
              schema:
                $ref: '${schema}'
components:
  schemas:
    Order:
      type: object
`;
const messages = async (text: string, known?: string[]) =>
  (await lintOpenApiText(text, known)).map(({ message }) => message);

test('a sound description has no problems, and what it may leave out is none', async () => {
  expect(await messages(description('#/components/schemas/Order'))).toEqual([]);
});

test('a reference to another file is reported where it stands, and never read', async () => {
  const problems = await lintOpenApiText(description('other.yaml#/Order'));
  expect(problems).toContainEqual({
    message: expect.stringContaining('Unresolved reference: other.yaml'),
    start: { line: 15, character: 22 },
    end: { line: 15, character: 41 },
  });
});

// Tabs in JSON are no problem, a duplicate key is told although the text is no API description,
// and a syntax error hides what the rules say.
test.each([
  ['{"name": "x", "version": 1}', []],
  ['{\n\t"values": [\n\t\t{\n\t\t\t"a": 1\n\t\t}\n\t]\n}', []],
  ['', []],
  ['a: 1\na: 2\n', [expect.stringMatching(/duplicate/i)]],
  ['openapi: 3.0.0\ninfo: [', [expect.stringContaining('Unexpected end')]],
])('%j has the problems %j', async (text, problems) => {
  expect(await messages(text)).toEqual(problems);
});

test('a rule that is broken is told', async () => {
  const broken = description('#/components/schemas/Order').replace('description: The orders', 'summary: x');
  expect((await messages(broken)).join()).toContain('description');
});
