/*
 * Runs sections with an MCP block through the runner plugin, and checks the request that it
 * builds, the sections that it refuses, and the failure that it reports for a tool error. `mcp`
 * makes the block and `answer` the response to it.
 */
import { expect, test } from 'vitest';
import { pelm, runSection } from '../../../testing/runSection';
import createPlugin from './index';

const mcp = (attrs: object) =>
  JSON.stringify({
    type: 'mcp-request',
    content: [
      { type: 'mcpurl', content: 'http://host/mcp' },
      { type: 'mcp-operation', attrs },
    ],
  });
/**
 * `promptName` belongs to another operation, so it must not reach the request.
 */
const call = { operation: 'call_tool', toolName: 'add', promptName: 'unused' };
const answer = (body: object, status = 200) =>
  ({ status, protocol: 'mcp', body: Buffer.from(JSON.stringify(body)) }) as const;

// A listing ignores even a broken body. Arguments that parse become `toolArgs`, without their
// comments; with a bare `{{a}}` or a 16-digit number they stay text in `body`.
test.each([
  [{ body: '{broken' }, { mcp: { operation: 'list_tools' } }],
  [
    { ...call, body: '{"a": "{{a}}"} // note' },
    { mcp: { operation: 'call_tool', toolName: 'add', toolArgs: { a: '{{a}}' } } },
  ],
  [
    { ...call, body: '{"a": {{a}}}' },
    { mcp: { operation: 'call_tool', toolName: 'add' }, body: '{"a": {{a}}}' },
  ],
  [
    { ...call, body: '{"a": 9007199254740993}' },
    { mcp: { operation: 'call_tool', toolName: 'add' }, body: '{"a": 9007199254740993}' },
  ],
])("only the operation's own fields are sent: %j", async (attrs, expected) => {
  const [sent] = (await runSection([createPlugin], pelm(mcp(attrs)))).sent;
  expect({ mcp: sent?.mcp, body: sent?.body }).toEqual(expected);
});

test.each([
  [{ ...call, body: '{broken' }, 'not valid JSON'],
  [{ operation: 'read_resource' }, 'names no resource'],
])('%j is refused', (attrs, reason) =>
  expect(runSection([createPlugin], pelm(mcp(attrs)))).rejects.toThrow(reason),
);

test("a tool's error fails the request", async () => {
  const { response } = await runSection(
    [createPlugin],
    pelm(mcp(call)),
    {},
    answer({ result: { isError: true } }),
  );
  // The answer has the status 200, so the failed entry can only come from `isError`.
  expect(response.metadata?.reportEntries).toMatchObject([{ passed: false }]);
});
