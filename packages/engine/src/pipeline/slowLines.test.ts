import { expect, test } from 'vitest';
import { hasMoreWork, isSlowToDraw, markedCharacters, shorten } from './slowLines';

test.each([
  ['changes of direction', 'لاa'.repeat(3000)],
  ['changes of direction between blanks', 'שלום word '.repeat(3000)],
  ['brackets around Hebrew', '(א '.repeat(3000)],
  ['changes of alphabet', 'жก '.repeat(3000)],
  ['an endless word', 'ب'.repeat(3000)],
  ['words of many accents', `a${'\u0301'.repeat(1990)} `.repeat(3)],
  ['controls of direction', '\u2067a\u2069'.repeat(3000)],
  ['as much Korean as a short book has', '서버는 상태를 반환합니다 '.repeat(20_000)],
])('%s in a paragraph are slow to draw', (_name, text) => expect(isSlowToDraw(text)).toBe(true));

test.each([
  ['Arabic', 'يعيد الخادم الطلب وحالته إلى العميل، ثم يرسل GET /orders مرة أخرى. '],
  ['Hebrew', 'השרת מחזיר את ההזמנה ואת מצבה ללקוח, ואז שולח POST שוב. '],
  ['Thai', 'เซิร์ฟเวอร์ส่งคืนคำสั่งซื้อและสถานะไปยังไคลเอนต์ผ่านโปรโตคอล HTTP และบันทึกผลลัพธ์ไว้ในฐานข้อมูล '],
  ['Hindi', 'सर्वर ग्राहक को ऑर्डर और उसकी स्थिति लौटाता है, फिर GET अनुरोध भेजता है। '],
  ['Vietnamese', 'Máy chủ trả về đơn hàng và trạng thái của nó cho khách hàng. '],
  ['Vietnamese with separate accents', 'Máy chủ trả về đơn hàng và trạng thái. '.normalize('NFD')],
  ['Japanese', 'サーバーは注文とその状態をクライアントに返します。GETリクエストを送信してください。'],
  ['emoji', 'Order sent 🚀 and done ✅, thanks 👩‍💻! '],
  ['base64', 'QWxhZGRpbjpvcGVuIHNlc2FtZQ'],
])('a paragraph of 30,000 letters of %s is not, and its letters are not mixed', (_name, sentence) => {
  const text = sentence.repeat(30_000 / sentence.length);
  expect(isSlowToDraw(text)).toBe(false);
  expect(hasMoreWork(text, text.length / 5)).toBe(false);
});

test('code editors mark a few invisible characters, of a row the first ones, and what a letter has too much of', () => {
  expect('a\u202eb\tc\u200d\0'.match(markedCharacters)).toEqual(['\u202e', '\0']);
  expect('\u202ea'.repeat(1000).match(markedCharacters)).toHaveLength(10);
  expect('\u2067of words'.repeat(1000).match(markedCharacters)).toHaveLength(10);
  expect(`a${'\u0301'.repeat(2000)}b\u0301`.match(markedCharacters)).toEqual(['\u0301'.repeat(1980)]);
});

test('a shortened text ends with a whole character', () => {
  expect(shorten(`${'a'.repeat(1999)}🚀🚀`)).toBe(`${'a'.repeat(1999)}…`);
  expect(shorten('🚀'.repeat(1000))).toBe('🚀'.repeat(1000));
});
