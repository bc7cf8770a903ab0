import type { Page } from 'playwright-core';
import { Application } from '../../../../../../../tests/harness';
import { median, typeKey } from '../../editor.bench';

const makers = [
  (index: number) =>
    `\`\`\`pelm\n---\ntype: request-separator\nattrs: { label: Request ${index} }\n---\n\`\`\``,
  (index: number) => `## Order ${index}`,
  () => `Ask **{{baseUrl}}** for the order. ${'The server answers with the order and its state. '.repeat(4)}`,
  () => `| the name | value |\n| - | - |${'\n| X-Order | {{orderId}} |'.repeat(4)}`,
  (index: number) => `\`\`\`json\n{\n${`  "order${index}": "{{orderId}} of the shop",\n`.repeat(8)}}\n\`\`\``,
];

/** From a new term to the end of the frame that shows its count and its marks. */
const findTerm = (page: Page, term: string): Promise<number> =>
  page.evaluate(`new Promise((resolve) => requestAnimationFrame(async () => {
    document.activeElement.select();
    const start = performance.now();
    document.execCommand('insertText', false, '${term}');
    const drawn = new MessageChannel();
    drawn.port1.onmessage = () => {
      const isShown = document.querySelector('.cm-line .find-match')?.textContent === '${term}';
      resolve(isShown ? performance.now() - start : NaN);
    };
    drawn.port2.postMessage(null);
  }))`);

export default async function measure() {
  const blocks = Array.from({ length: 500 }, (_, index) => makers[index % makers.length]?.(index));
  const application = await Application.start({ files: { 'long.pelm': blocks.join('\n\n') } });
  const { page } = application;
  try {
    const text = await application.open('long.pelm');
    const code = text.locator('.block-code').nth(50);
    await code.scrollIntoViewIfNeeded();
    await code.locator('.cm-content').click();
    await page.keyboard.press('Control+f');
    await page.getByRole('textbox', { name: 'Find' }).waitFor();
    const finds: number[] = [];
    for (let count = 0; count < 15; count += 1) finds.push(await findTerm(page, count % 2 ? 'the' : 'order'));
    await code.locator('.cm-content').click();
    const keys: number[] = [];
    for (let count = 0; count < 50; count += 1) keys.push(await typeKey(page));
    return [
      { what: 'finding a frequent word in 500 blocks', measured: median(finds), limit: 50, unit: 'ms' },
      { what: 'a key in code while they are marked', measured: median(keys), limit: 16, unit: 'ms' },
    ];
  } finally {
    await application.close();
  }
}
