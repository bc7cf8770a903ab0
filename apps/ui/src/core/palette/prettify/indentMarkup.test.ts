/*
 * Compares the output of indentMarkup with the expected text for XML and HTML. Each case also
 * formats its own result once more and expects no change, so new cases need an output that is
 * stable.
 */
import { expect, it } from 'vitest';
import { indentMarkup } from './indentMarkup';

it.each<[string, 'xml' | 'html', string, string]>([
  ['levels', 'xml', '<a><b>1</b><c></c></a>\n', '<a>\n  <b>1</b>\n  <c/>\n</a>\n'],
  ['wrong indentation', 'xml', ' <?xml v?><a>\n\n<b/>\n    </a>', '<?xml v?>\n<a>\n\n  <b/>\n</a>'],
  ['CDATA', 'xml', '<a><b><![CDATA[<x><y>\n  z]]></b></a>', '<a>\n  <b><![CDATA[<x><y>\n  z]]></b>\n</a>'],
  ['attribute values', 'xml', '<a b="><\n c"><d/></a>', '<a b="><\n c">\n  <d/>\n</a>'],
  ['a text of several lines', 'xml', '<a><b>\n 1\n   2 </b></a>', '<a>\n  <b>\n 1\n   2 </b>\n</a>'],
  [
    'declared entities',
    'xml',
    '<!DOCTYPE a [<!ENTITY e "<b><c/></b>">]><a>&e;</a>',
    '<!DOCTYPE a [<!ENTITY e "<b><c/></b>">]>\n<a>&e;</a>',
  ],
  ['comments', 'html', '<p><!--<a><b>--></p>', '<p>\n  <!--<a><b>-->\n</p>'],
  ['void elements', 'html', '<p><br><b>1</b> <i>2</i></p>', '<p>\n  <br>\n  <b>1</b> <i>2</i>\n</p>'],
  [
    'elements whose content is data',
    'html',
    '<p><PRE><b>1</b>\n 2</PRE><textarea></textarea><script>"<a><b>"</script></p>',
    '<p>\n  <PRE><b>1</b>\n 2</PRE>\n  <textarea></textarea>\n  <script>"<a><b>"</script>\n</p>',
  ],
])('%s', (_, language, text, indented) => {
  expect(indentMarkup(text, language)).toBe(indented);
  expect(indentMarkup(indented, language)).toBe(indented);
});

it('stays small where thousands of elements are left open', () => {
  // An element takes 4 characters, a line break and at most 200 spaces, as the indentation ends at
  // 100 levels: 205, just below 210. Without that end, the last line alone would begin with 9998
  // spaces.
  expect(indentMarkup('<li>'.repeat(5000), 'html').length).toBeLessThan(5000 * 210);
});
