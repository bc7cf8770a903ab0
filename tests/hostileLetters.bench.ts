/*
 * Generates ten texts that are hard to lay out and measures the longest task in the page while
 * each is typed into as a document, typed into as a request body, and shown and scrolled as a
 * response. A local server answers the path /3 with text 3. The three uses run in the order in
 * which they are written, and that order matters: the response is requested from the tab that the
 * body's use has opened.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Application } from './harness';
import { longestTask } from './longestTask';
import { block, request } from './requestDocuments';

/**
 * A minimum in UTF-8 bytes: a text ends with the part that reaches it.
 */
const BYTES = 400_000;
const ALPHABETS = ['abc', 'жцщ', 'بلا', 'שלם', 'กำนิ', 'किता', '漢字', '한국', '😀👍', '123', '(.)'];

/** What makes a text slow to lay out, in all mixtures. The same seed gives the same text. */
function hostileText(seed: number): { what: string; text: string } {
  // A state of 0 would stay 0 with every multiplication, so seed 0 starts at 1.
  let state = seed + 1;
  const pick = <Value>(values: readonly Value[]): Value => {
    state = (state * 48_271) % 2_147_483_647;
    return values[state % values.length] as Value;
  };
  // Neighbouring seeds begin close together, with 48,271 and 96,542 for the first two. A few steps
  // spread them before a value counts.
  for (let skipped = 0; skipped < 5; skipped += 1) pick([0]);
  // Spreading splits by code points, so an emoji stays one letter and isn't cut into halves.
  const alphabets = [pick(ALPHABETS), pick(ALPHABETS), pick(ALPHABETS)].map((letters) => [...letters]);
  const lettersInTurn = pick([1, 2, 5, 1000]);
  // The empty text is listed twice to make it more likely, here and for the controls.
  const accents = pick(['', '', '\u0301', '\u064b'.repeat(20), '\u0301'.repeat(2000)]);
  const control = pick(['', '', '\u202e', '\u202b', '\u2067', '\u2067\u2069', '\u200f']);
  // With infinity the remainder is the index itself and can't equal infinity, so the text gets no
  // blanks at all. With 1, a blank follows every letter.
  const wordLength = pick([1, 5, 1900, Number.POSITIVE_INFINITY]);
  const blanks = pick([' ', ' '.repeat(50)]);
  const lineLength = pick([80, 3000, 19_000, Number.POSITIVE_INFINITY]);

  const parts: string[] = [];
  let [bytes, lineStart, length] = [0, 0, 0];
  for (let index = 0; bytes < BYTES; index += 1) {
    const letters = alphabets[Math.floor(index / lettersInTurn) % alphabets.length] ?? [];
    // The control sign stands at the start of each run of letters from one alphabet. With 2 in
    // turn, the indexes 0 and 1 come from the first alphabet, and 2 and 3 from the second.
    let part = (index % lettersInTurn === 0 ? control : '') + letters[index % letters.length] + accents;
    if (index % wordLength === wordLength - 1) part += blanks;
    length += part.length;
    // Lines are measured in UTF-16 units, unlike the whole text, and the line breaks themselves
    // aren't counted.
    if (length - lineStart > lineLength) {
      part += '\n\n';
      lineStart = length;
    }
    parts.push(part);
    bytes += Buffer.byteLength(part);
  }
  // The signs are invisible, so the row names them by their hexadecimal codes, such as "2067
  // 2069".
  const codes = [...control].map((sign) => sign.charCodeAt(0).toString(16)).join(' ') || 'no';
  const what = `${alphabets.map(([first]) => first).join(' ')}, ${lettersInTurn} in turn, ${accents.length} accents, ${codes} controls, words of ${wordLength}, ${blanks.length} blanks, lines of ${lineLength}`;
  return { what, text: parts.join('') };
}

export default async function measure() {
  const texts = Array.from({ length: 10 }, (_, seed) => hostileText(seed));
  const server = createServer((request, response) => {
    response.setHeader('Content-Type', 'text/plain; charset=utf-8');
    // The body has to be read, even if it is thrown away, for the end event to come.
    request.resume().on('end', () => response.end(texts[Number(request.url?.slice(1))]?.text));
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const files = Object.fromEntries([
    ['first.pelm', `Text\n\n${block('text_body', { body: 'a' })}`],
    ...texts.flatMap(({ text }, index) => [
      [`document-${index}.pelm`, `${text}\n`],
      [
        `request-${index}.pelm`,
        `Text\n\n${request('POST', `127.0.0.1:${port}/${index}`)}${block('text_body', { body: text })}`,
      ],
    ]),
  ]);
  const application = await Application.start({ files });
  const { page } = application;
  const uses = {
    document: async (index: number) => {
      await (await application.open(`document-${index}.pelm`)).focus();
      await page.keyboard.type('abc', { delay: 50 });
    },
    body: async (index: number) => {
      const request = await application.open(`request-${index}.pelm`);
      await request.locator('.block-code').click({ position: { x: 60, y: 12 } });
      await page.keyboard.type('abc', { delay: 50 });
    },
    response: async (index: number) => {
      const panel = page.getByRole('tabpanel', { name: `request-${index}.pelm`, exact: true });
      await panel.getByRole('button', { name: 'Run', exact: true }).click();
      const text = page.locator('[data-response-panel] .cm-scroller:visible').first();
      await text.waitFor();
      await text.evaluate((scroller) => scroller.scrollBy(0, 1500));
    },
  };
  const rows = [];
  try {
    // Opens a small document with a body first, so that the first text doesn't also pay for what
    // happens only once.
    await application.open('first.pelm');
    await page.waitForTimeout(1000);
    for (const [index, { what }] of texts.entries()) {
      for (const [place, use] of Object.entries(uses)) {
        const measured = await longestTask(page, async () => {
          await use(index);
          // The wait is inside the measured part, so that tasks which start after the last key
          // count too.
          await page.waitForTimeout(500);
        });
        rows.push({ what: `the longest task for a ${place} of ${what}`, measured, limit: 300, unit: 'ms' });
      }
    }
    return rows;
  } finally {
    await application.close();
    server.close();
  }
}
