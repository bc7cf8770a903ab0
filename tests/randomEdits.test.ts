import { expect, test } from 'vitest';
import { DocumentDriver } from './DocumentDriver';
import { Application } from './harness';
import { longDocument, testPlugin } from './testPlugin';

// For a long run: RANDOM_MINUTES=10 RANDOM_SEED=7 npx vitest run tests/randomEdits.test.ts --retry=0
const LEAST_STEPS = 120;
const LEAST_MS = Number(process.env.RANDOM_MINUTES ?? 0) * 60_000;
let seed = Number(process.env.RANDOM_SEED ?? 1);

function random(): number {
  seed = (seed * 48271) % 2147483647;
  return seed / 2147483647;
}
const oneOf = <Item>(...items: Item[]): Item => items[Math.floor(random() * items.length)] as Item;

/** The text before the cursor, in the document or in the code editor that has the focus; null without a cursor. */
const BEFORE_CURSOR = `(() => {
  const code = document.activeElement.closest('.cm-content');
  if (code) return selection.node?.attrs.body === undefined ? null : 'in code at ' + selection.from;
  return selection.$cursor ? selection.from + ':' + doc.textBetween(selection.$from.start(), selection.from) : null;
})()`;

test('letters land at the cursor among random edits, and the file reads back as the editor has it', {
  timeout: 120_000 + LEAST_MS,
}, async () => {
  const application = await Application.start({
    plugins: testPlugin,
    files: { 'long.pelm': longDocument(200) },
  });
  const { page } = application;
  const errors: Error[] = [];
  page.on('pageerror', (error) => errors.push(error));
  try {
    const document = await DocumentDriver.open(application, 'long.pelm');
    const jump = (where: string) => `window.dispatchEvent(new CustomEvent('pelmor:scroll-to-${where}))`;
    const somewhere = () => [520 + random() * 400, 110 + random() * 600] as const;
    const actions = {
      key: () =>
        document.press(oneOf('ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight', 'Home', 'End', 'PageDown')),
      edit: () => document.press(oneOf('Enter', 'Backspace', 'Delete', 'Control+b', 'Shift+ArrowDown')),
      end: () => document.press(oneOf('Control+Home', 'Control+End')),
      undo: () => document.press(oneOf('Control+z', 'Control+z', 'Control+Shift+z')),
      paste: () =>
        document.paste(oneOf('word', '## Pasted\n\n- one\n- **two**', 'block://{"type":"codeBlock"}')),
      copy: () => document.press('Shift+ArrowUp', 'Shift+ArrowUp', 'Control+c', 'ArrowRight', 'Control+v'),
      click: () => page.mouse.click(...somewhere()),
      block: () =>
        document.evaluate(
          jump(
            `block-pos', { detail: { pos: doc.resolve(0).posAtIndex(Math.floor(${random()} * doc.childCount)) } }`,
          ),
        ),
      section: () =>
        document.evaluate(jump(`section', { detail: { sectionIndex: ${Math.floor(random() * 20)} } }`)),
      async drag() {
        const [[x, y], [, to]] = [somewhere(), somewhere()];
        await page.mouse.move(x, y);
        const handle = await page
          .getByRole('button', { name: 'Block menu' })
          .boundingBox({ timeout: 200 })
          .catch(() => null);
        if (!handle) return;
        await page.mouse.move(handle.x + handle.width / 2, handle.y + handle.height / 2);
        await page.mouse.down();
        await page.mouse.move(x, to, { steps: 2 });
        await page.mouse.up();
      },
    };
    let checked = 0;
    let step = 0;
    for (const end = Date.now() + LEAST_MS; step < LEAST_STEPS || Date.now() < end; step += 1) {
      const [name, act] = oneOf(...Object.entries(actions));
      await act();
      // A click may have opened a menu or a name for typing.
      const isInText =
        'document.activeElement === editor.view.dom || document.activeElement.matches(".cm-content")';
      if (!(await document.evaluate(isInText))) {
        await document.press('Escape');
        await document.evaluate('editor.view.focus()');
      }
      const [before, bodyLength] = await document.evaluate<[string | null, number]>(
        `[${BEFORE_CURSOR}, selection.node?.attrs.body?.length]`,
      );
      if (before === null) continue;
      await document.type('q');
      const [pos = '', text] = before.split(/:(.*)/s);
      const after = await document.evaluate(`[${BEFORE_CURSOR}, selection.node?.attrs.body?.length]`);
      const expected =
        text === undefined ? [before, expect.any(Number)] : [`${Number(pos) + 1}:${text}q`, bodyLength];
      expect(after, `step ${step}, after ${name}`).toEqual(expected);
      checked += 1;
    }
    expect(checked).toBeGreaterThan(step / 2);
    expect(errors).toEqual([]);

    // Sections that come to stand side by side are coloured apart again.
    const contentOf = async (driver: DocumentDriver) =>
      (await driver.content()).replace(/"colorIndex": \d+/g, '"colorIndex"');
    const content = await contentOf(document);
    await document.save();
    await document.close();
    expect(await contentOf(await DocumentDriver.open(application, 'long.pelm'))).toBe(content);
  } finally {
    await application.close();
  }
});
