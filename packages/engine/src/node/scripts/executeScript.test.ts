import { expect, test } from 'vitest';
import { executeScript } from './executeScript';

const run = (wrapper: string, timeoutMs?: number) =>
  executeScript({ language: 'javascript', wrapper, payload: { variables: { long: 2n ** 64n } }, timeoutMs });

test.each([
  [
    'console.log("noise"); console.log(JSON.stringify({ success: true, logs: [] }), "\\n\\n{}\\nnoise")',
    { success: true, exitCode: 0 },
  ],
  ['console.log(JSON.stringify({ success: false, logs: [] }))', { success: false, exitCode: 1 }],
  [
    'process.stdin.on("data", (sent) => console.log(JSON.stringify({ success: true, sent: String(sent) })))',
    { sent: '{"variables":{"long":"18446744073709551616"}}' },
  ],
  [
    'console.log("x".repeat(600))',
    { error: `Failed to parse Node.js output: ${'x'.repeat(500)}`, exitCode: 0 },
  ],
  ['process.exit(2)', { error: 'Node.js exited with code 2', exitCode: 2 }],
  ['', { error: 'Node host wrapper source missing from renderer payload.', exitCode: -1 }],
])('%s', async (wrapper, expected) => {
  expect(await run(wrapper)).toMatchObject(expected);
});

test('a script that takes too long is ended', async () => {
  const wrapper = 'process.on("SIGTERM", () => {}); setInterval(() => {}, 1000)';
  expect(await run(wrapper, 500)).toMatchObject({ error: 'Node.js exited with code null', exitCode: -1 });
});

test("the time that an interpreter needs to start is not the script's", async () => {
  const script = `require('node:fs').writeSync(3, ' '); setTimeout(console.log, 2000, '{"success":true}')`;
  expect(await run(`setTimeout(() => { ${script} }, 1500)`, 3000)).toMatchObject({ success: true });
});

test('a script that prints without pause is ended', async () => {
  const wrapper = 'const line = "x".repeat(99_999) + "\\n"; for (;;) require("node:fs").writeSync(1, line)';
  expect(await run(wrapper)).toMatchObject({
    success: false,
    error: expect.stringContaining('more than 50 MB'),
  });
});

test('what a script leaves running holds nothing up', async () => {
  const wrapper = `const options = { stdio: ['ignore', 'inherit', 'ignore'], detached: true };
    require('node:child_process').spawn(process.execPath, ['-e', 'setTimeout(() => {}, 30_000)'], options).unref();
    console.log('{"success":true}')`;
  expect(await run(wrapper)).toMatchObject({ success: true });
});
