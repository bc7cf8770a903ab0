import { expect, test } from 'vitest';
import { BrokenText, type Indenter } from './Indenter';
import { JsonIndenter } from './JsonIndenter';
import { readText } from './readText';
import { XmlIndenter } from './XmlIndenter';

/** The same must come out wherever the pieces end. */
function indent(Kind: new () => Indenter, text: string): string {
  const [whole, byCharacter] = [new Kind(), new Kind()];
  const indented = whole.push(text) + whole.end();
  expect([...text].map((character) => byCharacter.push(character)).join('') + byCharacter.end()).toBe(
    indented,
  );
  return indented;
}

test.each([
  [
    ' {"b" :1e400,"b":[-0.50E+1, true,null],"1":{ },"é\\"\\\\":[[]]}\r\n',
    '{\n  "b": 1e400,\n  "b": [\n    -0.50E+1,\n    true,\n    null\n  ],\n  "1": {},\n  "é\\"\\\\": [\n    []\n  ]\n}',
  ],
  ['"a , [ b"', '"a , [ b"'],
  ['12345678901234567890', '12345678901234567890'],
])('JSON %s changes only between its tokens', (text, indented) => {
  expect(indent(JsonIndenter, text)).toBe(indented);
});

test.each([
  'Bad Gateway',
  '[1 2]',
  '[1,]',
  '{"a"}',
  '{"a":1,}',
  '{1:2}',
  '[}',
  '1,2',
  '{}{}',
  '01',
  '1.',
  'tru',
  'nulll',
  '"a',
  '"\n"',
  '"\\x"',
  '[:]',
  ' ',
])('%j is no JSON', (text) => expect(() => indent(JsonIndenter, text)).toThrow(BrokenText));

test.each([
  [
    '<?xml version="1.0"?> <a x=">">\n<!-- <b> --><b/><c> </c></a>\n',
    '<?xml version="1.0"?>\n<a x=">">\n  <!-- <b> -->\n  <b/>\n  <c> </c>\n</a>',
  ],
  [
    '<a><p> one <b>two</b> three</p><q><![CDATA[ <]] ]]></q></a>',
    '<a>\n  <p> one <b>two</b> three</p>\n  <q><![CDATA[ <]] ]]></q>\n</a>',
  ],
  ['<!DOCTYPE a [<!ENTITY b "c">]><a/>', '<!DOCTYPE a [<!ENTITY b "c">]>\n<a/>'],
])('XML %j keeps its texts', (text, indented) => {
  expect(indent(XmlIndenter, text)).toBe(indented);
});

test.each(['Bad Gateway', '<a><b></a>', '<a>', '<a', '<a>1 < 2</a>', '<!-- a'])('%j is no XML', (text) =>
  expect(() => indent(XmlIndenter, text)).toThrow(BrokenText),
);

test('an unfinished tag with a long name is given up at once', () => {
  const start = performance.now();
  const xml = new XmlIndenter();
  expect(() => xml.push(`<${'a'.repeat(200_000)}`) + xml.end()).toThrow(BrokenText);
  expect(performance.now() - start).toBeLessThan(5000);
});

const read = (text: string) =>
  [...readText(new TextEncoder().encode(text), null)]
    .map((piece) => piece.text)
    .reduce((all, piece) => all.append(piece));

test('characters and line ends that lie across two pieces stay whole', () => {
  const text = '😀é\r\nab'.repeat(150_001).replaceAll('b', 'bc');
  expect(read(text).toString() === text.replaceAll('\r', '')).toBe(true);
});

test.each([
  ['a line of megabytes', `x${'😀'.repeat(400_000)}${',"key":1'.repeat(50_000)}`],
  ['a word that is slow to draw', 'ำ'.repeat(200_000)],
])('%s is cut, and loses nothing', (_name, text) => {
  const lines = read(text).toJSON();
  expect(lines.join('') === text).toBe(true);
  expect(lines.filter((line) => line.length > 20_000 || /\p{Cs}/u.test(line))).toEqual([]);
});
