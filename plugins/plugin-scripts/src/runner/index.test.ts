import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test, vi } from 'vitest';
import restApi from '../../../plugin-rest-api/src/runner';
import { pelm, runSection } from '../../../testing/runSection';
import { timeLimit } from '../shared/runScripts';
import scripts from '.';

// The first Python of a run may start slowly.
vi.setConfig({ testTimeout: 60_000 });

const request = 'type: request\ncontent: [{type: url, content: "http://a.test/{{process.signature}}"}]';
const script = (type: string, body: string, language = 'javascript') =>
  `type: ${type}\nattrs: {language: ${language}, body: ${JSON.stringify(body)}}`;
const reply = { body: new TextEncoder().encode('{"id": 7}') };

test.each([
  [
    'javascript',
    `const { createHash } = require('node:crypto');
     console.log('signing', pelmor.request.url);
     pelmor.env.set('signature', createHash('md5').update(pelmor.env.get('KEY') + pelmor.env.get('old')).digest('hex'));`,
    `pelmor.test('id', () => pelmor.response.json().id === 7);
     pelmor.test('type', async () => { if (pelmor.response.header('Content-Type') !== 'x') throw new Error('no x'); });`,
  ],
  [
    'python',
    `import hashlib
print("signing", pelmor.request["url"])
pelmor.env.set("signature", hashlib.md5((pelmor.env.get("KEY") + pelmor.env.get("old")).encode()).hexdigest())`,
    `def check():
  if pelmor.response.header("Content-Type") != "x":
    raise ValueError("no x")
pelmor.test("id", pelmor.response.json()["id"] == 7)
pelmor.test("type", check)`,
  ],
])('%s scripts set variables, log and test', async (language, before, after) => {
  const variables = {
    __cliEnv: { KEY: '{{LETTER}}', LETTER: 'k' },
    __cliVars: { old: 'v' } as Record<string, unknown>,
  };
  const { sent, response } = await runSection(
    [restApi, scripts],
    pelm(
      request,
      script('pre_request_block', before, language),
      script('post_request_block', after, language),
    ),
    variables,
    reply,
  );
  expect(sent).toHaveLength(1);
  // The MD5 of "kv".
  expect(variables.__cliVars).toEqual({ old: 'v', signature: '82d09147453d572bc287f74aad062cfa' });
  expect(response.error).toBeUndefined();
  expect(response.metadata?.reportEntries).toMatchObject([
    { type: 'log', message: 'signing http://a.test/{{process.signature}}' },
    { type: 'assertion', passed: true, message: 'id' },
    { type: 'assertion', passed: false, message: 'type: no x' },
  ]);
});

test.each([
  ['javascript', 'pelmor.cancel("closed today")', 'Request cancelled by pre-request script: closed today'],
  ['python', 'pelmor.cancel()', 'Request cancelled by pre-request script'],
  ['javascript', 'try { pelmor.cancel("caught") } catch {}', 'cancelled by pre-request script: caught'],
  ['python', 'try: pelmor.cancel("caught")\nexcept Exception: pass', 'pre-request script: caught'],
  ['python', 'import threading\nthreading.Timer(0.05, pelmor.cancel, ["late"]).start()', 'script: late'],
  ['python', 'import threading\nthreading.Timer(0.05, lambda: nothing()).start()', 'NameError'],
  ['javascript', '\nnothing()', 'Pre-request script error: nothing is not defined (line 2)'],
  ['javascript', '\nconst = 1', "Pre-request script error: Unexpected token '=' (line 2)"],
  ['javascript', 'if (1) {\n  a();', 'Pre-request script error: Unexpected end of input (line 2)'],
  ['javascript', 'setTimeout(() => late()); await new Promise(() => {})', 'late is not defined (line 1)'],
  ['javascript', 'await new Promise(() => {})', 'The script waits for something that never comes.'],
  ['javascript', 'console.error("no token"); process.exitCode = 1', 'ended with exit code 1.\nno token'],
  ['javascript', 'process.on("exit", () => nothing())', 'ended with exit code 1.'],
  ['javascript', 'await fetch("http://localhost:1")', /fetch failed: .+ \(line 1\)/],
  [
    'javascript',
    'pelmor.env.set("a", globalThis)',
    'A variable can only hold what JSON can: Converting circular',
  ],
  ['javascript', 'for (;;) console.log("a")', 'The script prints more than anybody can read. (line 1)'],
  ['javascript', 'for (;;) process.stdout.write("a".repeat(99_999))', 'The script prints more'],
  ['python', 'while True: print("a")', 'The script prints more than anybody can read. (line 1)'],
  ['python', '\nnothing()', "NameError: name 'nothing' is not defined (line 2)"],
  [
    'python',
    'import threading\nthreading.Timer(30, print).start()\nnothing()\npelmor.test("a", 1)',
    'NameError',
  ],
  ['python', 'def', 'Pre-request script error: SyntaxError'],
  ['python', 'exit("no token")', 'The script ended with exit code 1.\nno token'],
  ['python', 'import sys\nprint("no token", file=sys.stderr)\nexit(1)', 'ended with exit code 1.\nno token'],
  ['python', 'pelmor.env.set("a", float("nan"))', 'A variable can only hold what JSON can'],
  ['javascript', 'pelmor.env.resolve(1)', 'Expected value to be a string (line 1)'],
  ['python', 'pelmor.env.resolve(1)', 'TypeError: Expected value to be a string (line 1)'],
])('a %s script that says %s keeps the request back', async (language, body, error) => {
  const { sent, response } = await runSection(
    [restApi, scripts],
    pelm(request, script('pre_request_block', body, language)),
  );
  expect(sent).toEqual([]);
  expect(response.error).toMatch(error);
});

test.each([
  [
    'javascript',
    'setTimeout(() => pelmor.env.set("id", 7), 50)',
    'setTimeout(() => pelmor.test("late", () => false), 2500)',
  ],
  [
    'python',
    'import threading\nthreading.Timer(0.05, lambda: pelmor.env.set("id", 7)).start()\nexit(0)',
    'import threading\nthreading.Timer(2.5, lambda: pelmor.test("late", False)).start()',
  ],
])('what a %s script does not await still counts', async (language, set, check) => {
  const { sent, response } = await runSection(
    [restApi, scripts],
    pelm(request, script('pre_request_block', set, language), script('post_request_block', check, language)),
  );
  expect(sent[0]?.metadata?.scriptVariables).toEqual({ id: 7 });
  expect(response.error).toBeUndefined();
  expect(response.metadata?.reportEntries).toMatchObject([{ message: 'late', passed: false }]);
});

test('an answer that nobody reads does not keep a script running', async () => {
  const { ms } = timeLimit;
  timeLimit.ms = 5000;
  onTestFinished(() => void Object.assign(timeLimit, { ms }));
  const server = createServer((_, answer) => answer.end('a'.repeat(50_000)));
  server.keepAliveTimeout = 60_000;
  await once(server.listen(0), 'listening');
  onTestFinished(() => server.closeAllConnections());
  const { port } = server.address() as AddressInfo;
  const check = `const { ok } = await fetch('http://127.0.0.1:${port}'); pelmor.test('up', () => ok)`;
  const { response } = await runSection(
    [restApi, scripts],
    pelm(request, script('post_request_block', check)),
  );
  expect(response.error).toBeUndefined();
});

test.each([
  ['javascript', 'pelmor.test("now", () => true); setInterval(() => {}, 50)'],
  ['javascript', 'pelmor.test("now", () => true); await new Promise((r) => setTimeout(r, 9e4))'],
  ['python', 'import threading\npelmor.test("now", True)\nthreading.Timer(30, print).start()\nexit()'],
  ['python', 'import time\npelmor.test("now", True)\ntime.sleep(90)'],
])('a %s script that is not over at the time limit fails, and keeps its tests', async (language, body) => {
  const { ms } = timeLimit;
  timeLimit.ms = 3000;
  onTestFinished(() => void Object.assign(timeLimit, { ms }));
  const { response } = await runSection(
    [restApi, scripts],
    pelm(request, script('post_request_block', body, language)),
  );
  expect(response.error).toContain('The script still ran after ten seconds');
  expect(response.metadata?.reportEntries).toMatchObject([{ passed: true, message: 'now' }]);
});

test.each([
  [
    'javascript',
    `const child = 'process.stdout; console.error("ready"); setTimeout(() => {}, 5000)';
    const { stderr } = require('child_process').spawn('node', ['-e', child], { stdio: ['ignore', 'inherit', 'pipe'] });
    await require('events').once(stderr, 'data');
    pelmor.env.set('long', 'a'.repeat(3e6));
    process.exit();`,
  ],
  [
    'python',
    `import subprocess
subprocess.Popen(['sh', '-c', 'while echo a; do :; done'])
pelmor.env.set('long', 'a' * 3_000_000)`,
  ],
])(
  'a long result of a %s script arrives whole beside a program that has its output',
  async (language, body) => {
    const { sent } = await runSection(
      [restApi, scripts],
      pelm(request, script('pre_request_block', body, language)),
    );
    expect(sent[0]?.metadata?.scriptVariables).toEqual({ long: 'a'.repeat(3e6) });
  },
);

test.each([
  [
    'javascript',
    `const long = 'ü"'.repeat(1e6);
    pelmor.env.set('long', long);
    const { a } = JSON.parse(pelmor.env.resolve('{"a": "{{long}}"}'));
    pelmor.env.set('same', a === long && pelmor.env.resolve('{{long}} {{none}}') === long + ' {{none}}');`,
  ],
  [
    'python',
    `from concurrent.futures import ThreadPoolExecutor
long = 'ü"' * 100_000
pelmor.env.set("long", long)
def is_same(number):
    return pelmor.env.resolve(f"{number} {{{{long}}}}") == f"{number} {long}"
with ThreadPoolExecutor(8) as pool:
    pelmor.env.set("same", all(pool.map(is_same, range(40))))`,
  ],
])('a %s script fills long texts, also in several threads', async (language, body) => {
  const { sent } = await runSection(
    [restApi, scripts],
    pelm(request, script('pre_request_block', body, language)),
  );
  expect(sent[0]?.metadata?.scriptVariables).toMatchObject({ same: true });
});

const form = (type: string) => `type: ${type}\ncontent: [{type: table, rows: [{row: [a, "1"]}]}]`;

test.each([
  [403, 'url-table', 'resolve(pelmor.request.body)', ['javascript', 'python'], "For this form's body, call"],
  [201, 'url-table', 'resolve(pelmor.request.body)', ['javascript'], undefined],
  [403, 'url-table', 'resolve("") + pelmor.env.resolve()', ['javascript'], undefined],
  [403, 'multipart-table', 'resolve()', ['javascript'], "can't give files and multipart forms"],
])(
  'a status of %i for a %s says why the text of %s was empty',
  async (status, type, code, languages, reason) => {
    for (const language of languages) {
      const { response } = await runSection(
        [restApi, scripts],
        pelm(request, form(type), script('pre_request_block', `pelmor.env.${code}`, language)),
        {},
        { status },
      );
      const warning = reason && [{ type: 'warning', message: expect.stringContaining(reason) }];
      expect(response.metadata?.reportEntries).toEqual(warning);
    }
  },
);

test('what a script printed shows also where no answer came', async () => {
  const { response } = await runSection(
    [restApi, scripts],
    pelm(request, script('pre_request_block', 'console.log("got no token")')),
    {},
    { status: 0, error: 'refused' },
  );
  expect(response).toMatchObject({
    error: 'refused',
    metadata: { reportEntries: [{ type: 'log', message: 'got no token' }] },
  });
});

test('a post-request script that fails shows in the response', async () => {
  const { response } = await runSection(
    [restApi, scripts],
    pelm(request, script('post_request_block', 'throw new Error("bad")')),
  );
  expect(response).toMatchObject({ statusCode: 200, error: 'Post-request script error: bad (line 1)' });
});

test.each([
  [
    'javascript',
    // As the assertions of chai.
    [
      '() => {}',
      '() => 1',
      'async () => "a"',
      '() => new Proxy({}, { get(_, name) { if (!["then", Symbol.toStringTag].includes(name)) throw name; } })',
    ],
    ['() => null', '() => 0', 'async () => ""', '() => false', 'function* () {}', 'async function* () {}'],
  ],
  [
    'python',
    ['lambda: None', '1', 'lambda: [0]', 'later', 'later(1)', 'pelmor.response', 'lambda: open(os.devnull)'],
    ['None', '0', '""', '[]', 'lambda: 0', 'False', 'lambda: later(0)', 'lambda: (yield)', 'map(id, [])'],
  ],
])('in %s, the checks %j pass and %j fail', async (language, passing, failing) => {
  const tests = [...passing, ...failing].map((check) => `pelmor.test("t", ${check})`);
  const later = 'import os\nasync def later(value=None):\n  return value';
  const inLoop = 'import asyncio\nasync def main():\n  pelmor.test("t", later(1))\nasyncio.run(main())';
  // It ends the script with sys.exit(False).
  const inClass =
    'import unittest\nclass T(unittest.TestCase):\n  def test_it(self):\n    pelmor.test("t", 1)\nunittest.main()';
  const body = (language === 'python' ? [later, inLoop, ...tests, inClass] : tests).join('\n');
  const { response } = await runSection(
    [restApi, scripts],
    pelm(request, script('post_request_block', body, language)),
  );
  const entries = response.metadata?.reportEntries as { type: string; passed?: boolean }[];
  const inPython = language === 'python' ? [true] : [];
  expect(entries.flatMap(({ type, passed }) => (type === 'assertion' ? [passed] : []))).toEqual([
    ...inPython,
    ...passing.map(() => true),
    ...failing.map(() => false),
    ...inPython,
  ]);
  expect(response.error).toBeUndefined();
});
