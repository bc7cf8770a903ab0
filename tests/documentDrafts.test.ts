import { readdirSync, readFileSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { DocumentDriver } from './DocumentDriver';
import { Application } from './harness';
import { block, longDocument, separator, testPlugin } from './testPlugin';

const shipped = Object.fromEntries(
  ['playground-project', 'sample-project'].flatMap((project) => {
    const folder = join(import.meta.dirname, '../apps/desktop', project);
    return readdirSync(folder, { recursive: true, encoding: 'utf8' })
      .filter((name) => name.endsWith('.pelm'))
      .map((name) => [basename(name), readFileSync(join(folder, name), 'utf8')]);
  }),
);

const damaged = [
  '<<<<<<< ours\nOne **side**\n=======\nThe other\n>>>>>>> theirs\n',
  '```pelm\n---\ntype: [broken\n---\n```\n',
  '```pelm\n---\ntype: chart\nattrs: { pluginId: absent, pluginVersion: "1.0", size: 3 }\n---\n```\n',
];
const body = block('type: test_body\nattrs: { uid: b, body: "{}", options: { deep: [1] } }');
const others = Object.fromEntries(Array.from({ length: 9 }, (_, index) => [`other-${index}.pelm`, 'Text']));
const codes = Array.from({ length: 40 }, (_, index) => `\`\`\`\ncode ${index}\n\`\`\`\n`).join('\n');

let application: Application;
beforeAll(async () => {
  application = await Application.start({
    plugins: testPlugin,
    files: {
      ...shipped,
      ...others,
      'prose.pelm': `# Title\n\n**a** *b* and a\nwrapped line\n\n${separator('One')}${separator('Two')}Last\n`,
      'damaged.pelm': `${damaged.join('\n')}\nLast\n`,
      'rejected.pelm': block('type: runtime-variables'),
      'newer.pelm': block(
        'type: headers-table\nattrs: { owner: { team: a } }\ncontent: [{ type: table, rows: [{ attrs: { note: b }, row: [c, d] }] }]',
      ),
      'ended.pelm': 'Top\n\n# End\n',
      'inserted.pelm': 'Top\n\n# End\n',
      'followed.pelm': 'One\n\nTwo\n',
      'codes.pelm': codes,
      'kept.pelm': `${body}Last\n`,
      'long.pelm': longDocument(200),
    },
  });
});
afterAll(() => application.close());

const open = (name: string) => DocumentDriver.open(application, name);

test('opening, undoing and saving changes no shipped document', async () => {
  for (const [name, text] of Object.entries(shipped)) {
    const document = await open(name);
    await document.type('x');
    await document.press('Control+z', 'Control+z', 'ArrowUp', 'ArrowUp', 'Control+s');
    await document.close();
    expect(await document.read()).toBe(text);
  }
});

test('a document comes back as it was saved, and the next change touches its block alone', async () => {
  let document = await open('prose.pelm');
  await document.type(' word');
  await document.press('ArrowUp');
  await document.type('!');
  const content = await document.content();
  expect(content).toContain('" and a\\nwrapped line!"');
  expect(await document.evaluate('doc.child(1).textContent')).toMatch(/^a b/);
  const first = await document.save();
  await document.close();

  document = await open('prose.pelm');
  expect(await document.content()).toBe(content);
  await document.type('?');
  expect(await document.save()).toBe(first.replace('line!', 'line!?'));
});

test('a block inserted by its name and a click below the last one save no empty line, and what is typed there after a change of the file stays there', async () => {
  const document = await open('ended.pelm');
  const scroller = application.page.locator('.pelmor-scroller:visible');
  const { height = 0 } = (await scroller.boundingBox()) ?? {};
  await document.press('End', 'Enter');
  await document.type('/cookies\n');
  await scroller.click({ position: { x: 400, y: height - 40 } });
  const saved = await document.save();
  expect(saved).toContain('cookies-table');
  expect(saved).not.toContain('EMPTY_LINE');
  await writeFile(document.path, saved.replace('Top', 'New\n\nTop'));
  await document.text.getByText('New').waitFor();
  await document.type('end\n/request\n');
  await document.press('Backspace', 'Backspace');
  expect(await document.blockTypes()).toMatch(/cookies-table paragraph paragraph$/);
  expect(await document.save()).toMatch(/content: end\n---\n```\s*$/);
});

test('an inserted block is undone alone, and the cursor below it is there again when the document is', async () => {
  const document = await open('inserted.pelm');
  await document.text.getByText('Top').click();
  await document.press('End');
  await document.type(' words\n/cookies\n');
  await document.press('Control+z');
  expect(await document.texts()).toBe('Top words,,End');
  await document.press('Control+Shift+z');
  await document.text.getByText('End').click();
  await document.press('End');
  await document.save();
  await document.close();
  const again = await open('inserted.pelm');
  await again.type('!');
  expect(await again.evaluate('doc.lastChild.textContent')).toBe('End!');
});

test('attributes that the editor does not know outlive an edit of their block, a cut and a paste', async () => {
  const document = await open('newer.pelm');
  await document.type('x');
  await document.press('ArrowDown', 'Control+a', 'Control+x', 'Control+v');
  const saved = await document.save();
  expect(saved).toMatch(/owner:\s+team: a.*note: b.*dx/s);
  expect(saved).not.toContain('undeclared');
});

test('what cannot be read stays as it is, and can be mended where it stands', async () => {
  const document = await open('damaged.pelm');
  await document.text.getByText('Plugin Not Installed: absent (v1.0 required)').waitFor();
  await document.type(' word');
  const saved = await document.save();
  for (const text of damaged) expect(saved).toContain(text);
  await document.press('Control+Home', 'ArrowDown', 'End', 'Enter');
  await document.type('# *more*');
  expect(await document.save()).toContain('<<<<<<< ours\nOne **side**\n# *more*\n=======\n');
});

test('a document that the schema rejects is edited and saved as text', async () => {
  const document = await open('rejected.pelm');
  await application.page.getByText(/shown as text.*runtime-variables/).waitFor();
  await document.press('Control+Home');
  await document.type('Typed\n');
  expect(await document.save()).toBe(`Typed\n${block('type: runtime-variables')}`);
});

test('the editor follows its file, asks when it has a draft, and undo brings the text back', async () => {
  const document = await open('followed.pelm');
  await writeFile(document.path, 'One\n\nThree\n');
  await document.text.getByText('Three').waitFor();
  await document.type(' mine');
  await writeFile(document.path, 'Theirs\n');
  await application.page.getByRole('button', { name: "Take the File's Text" }).click();
  await document.text.getByText('Theirs').waitFor();
  await document.press('Control+z');
  expect(await document.save()).toMatch(/Thr.* mine/);

  await writeFile(document.path, '```\nlet a\n```\n\nNext\n');
  await document.text.getByText('let a').click();
  await writeFile(document.path, 'Next\n');
  await document.text.getByText('let a').waitFor({ state: 'detached' });
  await document.type('typed');
  expect(await document.evaluate('doc.textContent')).toBe('typedNext');
});

test('code that is typed into stays where it is when its file gets lines above it', async () => {
  const document = await open('codes.pelm');
  await document.text.getByText('code 30', { exact: true }).click();
  const code = document.text.getByText('code 34', { exact: true });
  await code.click();
  const top = async () => Math.round((await code.boundingBox())?.y ?? 0);
  const before = await top();
  // Another one at each try.
  const line = `Line ${Date.now()}`;
  const text = await document.read();
  await writeFile(document.path, text.replace('```\ncode 34', `${line}\n\n$&`));
  await document.text.getByText(line).waitFor();
  await expect.poll(top).toBe(before);
});

test('a hidden document, and one whose editor went, come back at their place', async () => {
  const document = await open('long.pelm');
  const heading = document.text.getByText('Order 101', { exact: true });
  const top = async () => Math.round((await heading.boundingBox())?.y ?? Number.NaN);
  await heading.click();
  // The blocks around it get their heights within a few frames.
  await application.page.evaluate(`(async () => {
    for (let frame = 0; frame < 20; frame++) await new Promise(requestAnimationFrame);
  })()`);
  const place = await top();
  for (const names of [['other-0.pelm'], Object.keys(others)]) {
    for (const name of names) await open(name);
    await open('long.pelm');
    await expect.poll(async () => Math.abs((await top()) - place), { timeout: 10_000 }).toBeLessThan(2);
  }
  expect(await document.evaluate('selection.$from.parent.textContent')).toBe('Order 101');

  // Also when sections above it are taken out of the file.
  await writeFile(document.path, longDocument(200).slice(longDocument(30).length));
  await document.text.getByText('Order 21', { exact: true }).waitFor({ state: 'detached' });
  await expect.poll(async () => Math.abs((await top()) - place), { timeout: 10_000 }).toBeLessThan(2);
});

test('unsaved text outlives its plugin, nine more documents and a crash', async () => {
  let document = await open('kept.pelm');
  await document.type(' one');
  await application.page.evaluate(`bridge.extensions.setEnabled('test', false)
    .then(() => window.dispatchEvent(new Event('pelmor:reloadPlugins')))`);
  await document.text.getByText('Plugin Required: test (v1.0.0)').waitFor();
  await document.text.focus();
  await document.type(' two');
  // A copy of the disabled plugin's block is whole too.
  await document.press('Home', 'ArrowLeft', 'Control+c', 'ArrowDown', 'End', 'Control+v');
  await document.type('three');
  for (const name of Object.keys(others)) await open(name);
  const copy = `bridge.state.getPanelTabs('main')
    .then(({ tabs }) => bridge.autosave.load(tabs.find(({ title }) => title === 'kept.pelm').id))
    .then(({ content }) => content)`;
  await expect.poll(() => application.page.evaluate(copy), { timeout: 10_000 }).toContain('three');
  await application.crash();

  document = await open('kept.pelm');
  expect(await document.blockTypes()).toBe('test_body paragraph test_body paragraph');
  const saved = await document.save();
  expect(saved).toContain('uid: b, body: "{}", options: { deep: [1] } }');
  expect(saved).toMatch(/Last one two.*type: test_body.*deep.*three/s);
});
