/*
 * Measures how long a key takes in a query with a large schema and in a long markdown file, and
 * how much a script adds to a sent request. `measure` starts one application on generated files,
 * with a local server that answers every request with `{}`. It reduces repeated timings to medians
 * and returns them as rows with a limit and a unit. The plain request has to be timed before the
 * scripted ones, because its median is subtracted from theirs.
 */
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Page } from 'playwright-core';
import { median, typeKey } from '../apps/ui/src/core/editors/editor.bench';
import {
  findNodeExecutable,
  findPythonExecutable,
} from '../packages/engine/src/node/scripts/findInterpreter';
import { Application } from './harness';
import { block, request } from './requestDocuments';

const times = <Value>(length: number, make: (index: number) => Value) =>
  Array.from({ length }, (_, index) => make(index));

/**
 * Each measurement is awaited before the next begins, so that they don't slow each other. Inside,
 * `once` is the parameter and not the import from `node:events`.
 */
async function medianOf(count: number, once: () => Promise<number> | number): Promise<number> {
  const measured: number[] = [];
  while (measured.length < count) measured.push(await once());
  return median(measured);
}

/**
 * The types form a ring: the remainder makes Type999 point to Type0, so that each `next` names a
 * type that exists.
 */
const schema = [
  `type Query { ${times(1000, (index) => `x${index}: Type${index}`).join(' ')} }`,
  ...times(1000, (index) => `type Type${index} { id: ID, name: String, next: Type${(index + 1) % 1000} }`),
].join('\n');

const chapter = (index: number) =>
  `## Chapter ${index}\n\n${'The server answers with **the order** and [its state](#state). '.repeat(4)}\n\n- one\n- \`two\`\n\n| a | b |\n| - | - |\n| 1 | 2 |\n\n`;

/** From the key to the stored response. */
async function send(page: Page): Promise<number> {
  // The `void` keeps `evaluate` from waiting for the promise, which can't resolve before the key
  // below is pressed. Control and Enter each raise a keydown, so `start` ends as the time of
  // Enter. The second argument of `resolve` is there for its effect, which is to end the
  // subscription.
  await page.evaluate(`void (window.answered = new Promise((resolve) => {
    let start;
    addEventListener('keydown', (event) => { start = event.timeStamp; }, { capture: true, signal: AbortSignal.timeout(5000) });
    const stop = __pelmor_shims__['@/core/request-engine/stores/responseStore'].useResponseStore.subscribe((now, before) => {
      if (before.isLoading && !now.isLoading) resolve(performance.now() - start, stop());
    });
  }))`);
  await page.keyboard.press('Control+Enter');
  const time: number = await page.evaluate('answered');
  await page.waitForTimeout(200);
  return time;
}

export default async function measure() {
  const server = createServer((_request, response) => response.end('{}')).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const get = request('GET', `http://127.0.0.1:${(server.address() as AddressInfo).port}/`);
  const scripted = (language: string) =>
    `${get + block('pre_request_block', { language, body: 'pelmor.env.set("a", 1)' })}End`;
  const application = await Application.start({
    files: {
      'large.graphql': schema,
      'query.pelm': block('gqlquery', {}, [
        { type: 'gqlurl', content: 'http://a.test' },
        { type: 'gqlbody', attrs: { body: '{ x1 { id } ', schemaFilePath: 'large.graphql' } },
      ]),
      'long.md': times(640, chapter).join(''),
      'plain.pelm': `${get}End`,
      'javascript.pelm': scripted('javascript'),
      'python.pelm': scripted('python'),
    },
  });
  const { page } = application;
  try {
    const query = await application.open('query.pelm');
    // The schema defines 1,000 types and `Query`, and the pattern accepts a count with or without
    // the latter.
    await query.getByText(/100\d types/).waitFor();
    await query.locator('.cm-content').click();
    await page.keyboard.press('End');
    // The list of a thousand fields opens in each pause.
    const inQuery = await medianOf(20, async () => {
      // The query's outer brace is left open, so the cursor stands where the fields of `Query` can
      // be offered. The slower of two keys counts: one typed before the list is awaited and one
      // while it is open.
      await page.keyboard.type(' ');
      const time = await typeKey(page);
      await page.getByRole('option').first().waitFor();
      return Math.max(time, await typeKey(page));
    });

    const text = await application.open('long.md');
    await page.getByRole('button', { name: 'Split', exact: true }).click();
    // The index starts at 0, so this is the heading of the last of 640 chapters. Typing is timed
    // after the preview has reached it.
    await page.locator('article h2').nth(639).waitFor();
    await text.focus();
    await page.keyboard.press('Control+Home');
    const inMarkdown = await medianOf(60, () => page.waitForTimeout(100).then(() => typeKey(page)));

    const sendTime = async (name: string) => {
      await (await application.open(`${name}.pelm`)).getByText('End', { exact: true }).click();
      return medianOf(9, () => send(page));
    };
    const plain = await sendTime('plain');
    const addedBy = async (language: string, interpreter = '', flag = '') => {
      const bare = await medianOf(9, () => {
        const start = performance.now();
        execFileSync(interpreter, [flag, '0']);
        return performance.now() - start;
      });
      // With medians of 130 ms for the scripted request, 20 ms for the plain one and 70 ms for the
      // bare interpreter, 40 ms remain, which is within the limit of 50.
      const measured = (await sendTime(language)) - plain - bare;
      return {
        what: `what a ${language} script adds beyond its interpreter's start`,
        measured,
        limit: 50,
        unit: 'ms',
      };
    };
    return [
      { what: 'a key in a query with a schema of 1,000 types', measured: inQuery, limit: 16, unit: 'ms' },
      { what: 'a key in 200 KB of markdown in Split', measured: inMarkdown, limit: 16, unit: 'ms' },
      await addedBy('javascript', await findNodeExecutable(), '-e'),
      await addedBy('python', await findPythonExecutable(), '-c'),
    ];
  } finally {
    server.close();
    await application.close();
  }
}
