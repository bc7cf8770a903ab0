import { expect, test } from 'vitest';
import { evaluateScript, expandEnvReferences, type ScriptVariable } from './scriptEnvironment';

const list = (values: Record<string, unknown>): ScriptVariable[] =>
  Object.entries(values).map(([key, value]) => ({ key, value, secret: false }));
const run = (script: string) =>
  evaluateScript(`const { env } = pelmor; ${script}`, {
    selected: list({ a: '<<b>>/<<none>>', self: '<<self>>' }),
    global: list({ a: 'hidden', b: 7 }),
  });

test.each([
  ['env.get("b")', '7'],
  ['env.get("a")', '<<b>>/<<none>>'],
  ['env.getResolve("a")', '7/'],
  ['env.getResolve("self")', '<<self>>'],
  ['env.resolve("x <<a>>")', 'x 7/'],
  ['(env.unset("a"), env.get("a"))', 'hidden'],
  ['String(env.getResolve("none"))', 'undefined'],
])('%s is %s', (expression, value) => {
  expect(run(`env.set("out", ${expression})`).right.selected?.at(-1)).toEqual({
    key: 'out',
    value,
    secret: false,
  });
});

test('a global variable is changed where it is', () => {
  expect(run('env.set("b", "8")').right.global).toEqual(list({ a: 'hidden', b: '8' }));
});

test.each([
  ['env.get(1)', 'Expected key to be a string'],
  ['env.set("a", 1)', 'Expected value to be a string'],
  ['const', 'Unexpected'],
])('%s fails', (script, reason) => {
  expect(run(script)).toEqual({
    left: expect.stringContaining(`Script execution failed: ${reason}`),
    right: {},
  });
});

test('ten rounds are the most, and secrets can be masked', () => {
  const chain = list(Object.fromEntries(Array.from({ length: 10 }, (_, step) => [step, `<<${step + 1}>>`])));
  expect(expandEnvReferences('<<1>>', chain)).toBe('');
  expect(expandEnvReferences('<<0>>', chain)).toBe('ENV_EXPAND_LOOP');
  expect(expandEnvReferences('<<k>>', [{ key: 'k', value: 'abc', secret: true }], true)).toBe('***');
});
