import { expect, test } from 'vitest';
import { formatJsonWithTemplates } from './jsonTemplates';

const many = Array.from({ length: 12 }, (_, index) => `{{v${index}}}`);

test.each([
  ['bare and quoted templates', '{"a":{{x}},"b":"{{y}}"}', '{\n  "a": {{x}},\n  "b": "{{y}}"\n}'],
  ['a template as a key, and as the last value', '{"a":1,{{k}}:{{$&}}}', '{\n  "a": 1,\n  {{k}}: {{$&}}\n}'],
  ['an escaped quote', '["\\"{{",{{x}}]', '[\n  "\\"{{",\n  {{x}}\n]'],
  ['the word of the mask', '["__pelmor_template_0__",{{x}}]', '[\n  "__pelmor_template_0__",\n  {{x}}\n]'],
  ['more than ten', `[${many}]`, `[\n  ${many.join(',\n  ')}\n]`],
  ['comments', '[1, // {{ it"s\n/* {{ */{{x}}]', '[\n  1, // {{ it"s\n  /* {{ */ {{x}}\n]'],
  ['a template that is part of a number', '[1{{x}}, {{a}}{{b}}]', '[\n  1{{x}},\n  {{a}}{{b}}\n]'],
  ['an unclosed template', '{"a":{{x,"b":1}', '{\n  "a": {{x,\n      "b": 1\n    }'],
  ['nothing', '', ''],
])('formats %s', (_, text, formatted) => {
  expect(formatJsonWithTemplates(text)).toBe(formatted);
});

test('broken JSON loses nothing but white space', () => {
  const text = '{"a": {{open, b c "unclosed';
  expect(formatJsonWithTemplates(text).replace(/\s/g, '')).toBe(text.replace(/\s/g, ''));
});
