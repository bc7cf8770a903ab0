import { expect, test } from 'vitest';
import { completeVariable } from './completeVariable';
import { variableMarks } from './variableMarks';
import { registerCustomVariableHighlighter, setVariableValues, variableSources } from './variableValues';

const values = {
  environment: { host: 'h', apiUrl: '', API: 1, processId: 'p' },
  runtime: { user: { id: 7 }, record: 9007199254740993n, gone: null },
};
setVariableValues(values);
registerCustomVariableHighlighter({ prefix: 'vault', color: '#000000', label: 'Old' });
registerCustomVariableHighlighter({ prefix: 'vault', color: '#10b981', label: 'Vault' });
const marksOf = (text: string) => variableMarks(text, variableSources.getState());

test.each([
  ['{{ host }}', 'env', 'valid', 'h'],
  ['{{apiUrl}}', 'env', 'valid', ''],
  ['{{constructor}}', 'env', 'invalid', undefined],
  ['{{processId}}', 'env', 'valid', 'p'],
  ['{{process.user}}', 'process', 'valid', '{"id":7}'],
  ['{{process.user.id}}', 'process', 'valid', '7'],
  ['{{process.record}}', 'process', 'valid', '9007199254740993'],
  ['{{process.gone}}', 'process', 'invalid', undefined],
  ['{{$res.id}}', 'capture', 'faker', undefined],
  ['{{$faker.person.firstName}}', 'faker', 'faker', undefined],
  ['{{vault.db}}', 'custom', 'custom', undefined],
  ['{{vaultx}}', 'env', 'invalid', undefined],
])('%s is of type %s and shown as %s', (text, type, look, value) => {
  const attributes = marksOf(text)[0]?.attributes ?? {};
  expect([attributes['data-variable-type'], attributes['data-var-value']]).toEqual([type, value]);
  expect(attributes.class?.split(' ')).toContain(`variable-highlight-${look}`);
});

test('a prefix that is registered again has its new colour', () => {
  expect(marksOf('{{vault}}')[0]?.attributes.style).toBe('background-color:#10b98126;color:#10b981');
});

test('a reference ends on its line', () => {
  expect(marksOf('{{open\n{"a":{{host}}}')).toMatchObject([{ from: 12, to: 20 }]);
});

test.each([
  ['{{api', 'apiUrl'],
  ['{{API', 'apiUrl'],
  ['{{process.', 'user'],
  ['{{process.G', 'gone'],
  ['{{', undefined],
  ['{{host', undefined],
  ['api', undefined],
])('%s is completed to %s', (before, name) => {
  expect(completeVariable(before, values)?.name).toBe(name);
});
