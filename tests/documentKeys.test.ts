import { afterAll, beforeAll, expect, test } from 'vitest';
import { DocumentDriver } from './DocumentDriver';
import { Application } from './harness';
import { block, separator, table, testPlugin } from './testPlugin';

const headers = table('headers-table', '{ row: [a, b] }, { row: [c, d] }');
const json = (body: number | string) => block(`type: json_body\nattrs: { body: "${body}" }`);
const bearer = block(
  'type: auth\nattrs: { authType: bearer }\ncontent: [{ type: table, rows: [{ row: [token, ""] }] }]',
);
const parts = `${separator('First')}Intro\n\n${headers}${json(111)}${json(222)}${json(333)}${separator('Next')}${headers}`;
const deletions: [at: string, keys: string, textsAfter: string][] = [
  ['111', 'Escape Delete ArrowDown x', 'Intro,abcd,x222,333,,abcd'],
  ['111', 'Escape Delete ArrowRight x', 'Intro,abcd,x222,333,,abcd'],
  ['111', 'Escape Delete Control+z Control+Shift+z x', 'Intro,abcd,x,222,333,,abcd'],
  ['111', 'Escape Delete Control+f Escape x', 'Intro,abcd,x,222,333,,abcd'],
  ['111', 'Escape Control+x Control+x x', 'Intro,abcd,x,222,333,,abcd'],
  ['222', 'Escape Shift Delete x', 'Intro,abcd,111,x,333,,abcd'],
  ['222', 'Escape Shift x', 'Intro,abcd,111,222,x,333,,abcd'],
  ['222', 'Escape Control+f Escape Delete x', 'Intro,abcd,111,x,333,,abcd'],
  ['Intro', 'End Delete Shift Delete x', 'Introx,111,222,333,,abcd'],
  // Tapped, the key stops at the block that it has selected.
  ['Intro', 'End Delete Delete Control+Delete x', 'Intro,abcd,x,111,222,333,,abcd'],
  ['Intro', 'ArrowDown Home Delete Delete Delete x', 'Intro,xbcd,111,222,333,,abcd'],
  ['Intro', 'End Enter Delete x', 'Intro,abcd,x,111,222,333,,abcd'],
  ['222', 'Escape Delete Enter Delete Shift Delete x', 'Intro,abcd,111,x,,abcd'],
  ['111', 'Escape PageDown x', 'Intro,abcd,111,222,333,,abcxd'],
  ['222', 'Escape Delete PageDown x', 'Intro,abcd,111,333,,abcd,x'],
  ['222', 'Escape Delete Space x', 'Intro,abcd,111,x,333,,abcd'],
  ['222', 'Escape Enter # Space Backspace x', 'Intro,abcd,111,222,# x,333,,abcd'],
];
let application: Application;
beforeAll(async () => {
  application = await Application.start({
    plugins: testPlugin,
    files: {
      'arrows.pelm': [
        'Top\n\n',
        separator('One'),
        headers,
        table('runtime-variables', '{ row: [e, f] }'),
        block('type: test_body\nattrs: { body: g }'),
        '---\n\n> Quote\n\n',
        block('type: linkedFile\nattrs: { originalFile: marks.pelm }'),
      ].join(''),
      'inherit.pelm': `Top\n\n${block('type: auth')}${separator('One')}Last`,
      'beside.pelm': `Top\n\n${separator('One')}${block('type: test_body\nattrs: { body: g }')}Last`,
      'clicks.pelm': `Top\n\n${separator('One')}${table('runtime-variables', '{ row: [e, f] }')}Last`,
      'body.pelm': `${separator('One')}${headers}${block('type: test_body\nattrs: { body: g }')}`,
      'typing.pelm': `${table('headers-table', '{ row: ["", ""] }')}Last`,
      'marks.pelm': 'One\n\nTwo\n\nThree\n\nFour\n',
      'marked.pelm': `One\n\nTwo\n\n## Three\n\nFour\n\n${block('type: linkedFile\nattrs: { originalFile: words.pelm }')}`,
      'ranges.pelm': `Top\n\n${block('type: test_body\nattrs: { body: g, options: { a: 1 } }')}${headers}Last`,
      'paste.pelm': '',
      'cuts.pelm': `${separator('One')}First\n\n\`\`\`\na\n\`\`\`\n\n\`\`\`\nb\n\`\`\`\n\nLast\n\n${separator('Two, colorIndex: 3')}End\n`,
      'quote.pelm': '> One\n>\n> Two\n',
      'taps.pelm': 'First\n\n```\na\n```\n',
      'lines.pelm': '',
      'names.pelm': '',
      'mixed.pelm': 'Text\n\n| a | b |\n|---|---|\n| c | d |\n',
      'lists.pelm': '',
      'steps.pelm': 'Steps:\n',
      'above.pelm': `Top\n\n${headers}`,
      'parts.pelm': `Top\n\n${headers}\`\`\`\ncode\n\`\`\`\n\n${json(1)}`,
      'widths.pelm': `Top\n\n${headers}`,
      'words.pelm': 'One two\n',
      'todos.pelm': '- One\n- Two\n\nLast\n',
      'dragged.pelm': `Top\n\n${headers}${json(1)}`,
      'bodies.pelm': `${headers}${json(111)}${json(222)}${separator('Next')}${headers}`,
      'twins.pelm': `${headers}Last\n\n${separator('Two')}${headers}`,
      'sections.pelm': `Top\n\n${headers}${separator('Two')}End\n`,
      'login.pelm': 'Name\n',
      'bars.pelm': `Top\n\n${headers}${json('1\\n'.repeat(60))}`,
      'view.pelm': `Top\n\n${json('1\\n'.repeat(60))}${json(1)}`,
      'bearer.pelm': `${headers}${bearer}${json(1)}${bearer}`,
      'oauth.pelm': `${block('type: auth\nattrs: { authType: oauth2 }\ncontent: [{ type: table, rows: [{ row: [scope, a] }] }]')}${json(1)}${headers}`,
      'code.pelm': `${json(111)}${separator('Two')}${headers}`,
      'title.pelm': `${headers}${separator('Two')}${headers}`,
      'method.pelm': block('type: request\ncontent: [{ type: method, content: GET }, { type: url }]'),
      'url.pelm': `One\\\nTwo\n\n${block('type: request\ncontent: [{ type: method, content: GET }, { type: url, content: /a }]')}${headers}`,
      'places.pelm': `Top\n\n${separator('Two')}${headers}${json(1)}Last\n\n- Item\n`,
      'high.pelm': json('1\\n'.repeat(15)).repeat(3) + headers,
      ...Object.fromEntries(deletions.map((_, index) => [`deletion-${index}.pelm`, parts])),
    },
  });
});
afterAll(() => application.close());

const open = (name: string) => DocumentDriver.open(application, name);

test('up and down pass every kind of block; left and right select one that has no text', async () => {
  const document = await open('arrows.pelm');
  const walk = async (...keys: string[]) => {
    const places = [];
    for (const key of keys) {
      await document.press(key);
      places.push(await document.evaluate('selection.node?.type.name ?? selection.$from.parent.textContent'));
    }
    return places.join();
  };
  const [up, down] = ['ArrowUp', 'ArrowDown'];
  expect(await walk('Control+Home', down, 'Tab', 'End', down, down, down, down)).toBe(
    'Top,a,b,b,d,f,test_body,Quote',
  );
  expect(await walk('End', 'ArrowRight', down, up, up, up, up, up, up)).toBe(
    'Quote,linkedFile,,Quote,test_body,e,c,a,Top',
  );
  expect(await walk('ArrowRight', 'Control+x', 'Control+End', 'Control+v')).toMatch(/^request-separator,/);
  expect(await document.blockTypes()).toMatch(
    /^paragraph headers-table .* linkedFile request-separator paragraph$/,
  );
});

test('a document ends below its last block, and undo elsewhere leaves it alone', async () => {
  const document = await open('body.pelm');
  await document.press('Control+End');
  await document.type('Last');
  await application.page.getByRole('tree', { name: 'Files' }).focus();
  await document.press('Control+z');
  expect(await document.evaluate('doc.lastChild.toString()')).toBe('paragraph("Last")');
});

test('undo below the last block takes back what was typed there, and then the empty line of the click', async () => {
  const document = await open('title.pelm');
  const before = await document.blockTypes();
  const scroller = application.page.locator('.pelmor-scroller:visible');
  const { height = 0 } = (await scroller.boundingBox()) ?? {};
  await scroller.click({ position: { x: 400, y: height - 40 } });
  await document.type('ab');
  await document.press('Control+z', 'c');
  expect(await document.evaluate('doc.lastChild.textContent')).toBe('c');
  await document.press('Control+z', 'Control+z');
  expect(await document.blockTypes()).toBe(before);
});

test('left and right select a block whose content is optional and absent', async () => {
  const document = await open('inherit.pelm');
  for (const keys of [
    ['Control+Home', 'End', 'ArrowRight'],
    ['ArrowRight', 'ArrowLeft'],
  ]) {
    await document.press(...keys);
    expect(await document.evaluate('selection.node?.type.name')).toBe('auth');
  }
  await document.press('Delete');
  expect(await document.blockTypes()).toBe('paragraph request-separator paragraph');
});

test('from a text, Backspace and Delete select the code or separator beside it before they delete it', async () => {
  const document = await open('beside.pelm');
  await document.press('Control+End', 'Home', 'Backspace');
  expect(await document.evaluate('selection.node?.type.name')).toBe('test_body');
  await document.press('Control+Home', 'End', 'Delete', 'Shift', 'Delete');
  expect(await document.blockTypes()).toBe('paragraph test_body paragraph');
});

test('Backspace takes the last text of a quote out of it', async () => {
  const document = await open('quote.pelm');
  await document.text.getByText('Two').click();
  await document.press('Home', 'Backspace');
  expect(await document.evaluate('doc.toString()')).toBe(
    'doc(blockquote(paragraph("One")), paragraph("Two"))',
  );
});

test("a click on a block's header or column titles brings the cursor there, and Backspace joins no prose to it", async () => {
  const document = await open('clicks.pelm');
  await document.press('Control+End', 'Home', 'Backspace', 'Control+Home');
  await document.text.getByText('Runtime Variables').click();
  await document.type('x');
  await document.press('Control+Home');
  await document.text.locator('[data-request-table-labels] th').last().click();
  await document.type('y');
  expect(await document.texts()).toBe('Top,,xeyf,Last');
});

test('Shift with an arrow key takes in whole blocks, which a cut and a paste bring back', async () => {
  const document = await open('ranges.pelm');
  const before = await document.content();
  await document.press('Control+Home', 'End', 'Shift+ArrowDown', 'Control+x');
  expect(await document.evaluate('doc.toString()')).toBe('doc(paragraph("TopLast"))');
  await document.press('Control+v');
  expect(await document.content()).toBe(before);
});

test('a pasted list stands below the text before it, and Caps Lock makes no undo of a redo', async () => {
  const document = await open('steps.pelm');
  await document.press('Control+End');
  await document.paste('One\nTwo', '<ul><li>One</li><li>Two</li></ul>');
  const keyboard = await application.page.context().newCDPSession(application.page);
  const letter = { key: 'z', code: 'KeyZ', windowsVirtualKeyCode: 90, modifiers: 2 | 8 };
  await keyboard.send('Input.dispatchKeyEvent', { type: 'keyDown', ...letter });
  expect(await document.evaluate('doc.toString()')).toBe(
    'doc(paragraph("Steps:"), bulletList(listItem(paragraph("One")), listItem(paragraph("Two"))))',
  );
});

test('cells take what is typed literally, and prose takes shortcuts, braces and dead keys', async () => {
  const document = await open('typing.pelm');
  await document.press('Control+Home');
  await document.press('Control+b');
  await document.press('Control+Alt+1', 'Control+Shift+8');
  await document.type('# *a* {{name}} old-word');
  expect(await document.content()).not.toMatch(/bold|heading|List/);
  await document.press('Control+Backspace', 'Alt+Backspace', 'Control+a', 'Control+a');
  expect(await document.evaluate('doc.textBetween(selection.from, selection.to)')).toBe(
    '# *a* {{name}} old-',
  );

  await document.press('Control+End', 'Control+Enter');
  await document.type(' `code` [docs](http://d) a * b * user.id _d _ {{x}} */* *, f(*) ');
  await document.press('Control+b');
  const keyboard = await application.page.context().newCDPSession(application.page);
  await keyboard.send('Input.imeSetComposition', { text: '´', selectionStart: 1, selectionEnd: 1 });
  await keyboard.send('Input.insertText', { text: 'é' });
  await expect
    .poll(() => document.evaluate('doc.lastChild.toString()'))
    .toBe(
      'paragraph("Last ", code("code"), " ", link("docs"), " a * b * user.id _d _ {{x}} */* *, f(*) ", bold("é"))',
    );
  await application.page.getByRole('treeitem', { name: 'typing.pelm' }).waitFor();

  // Links lead to the text, not to the empty line that Enter leaves above it, nor to a copy there.
  const [uid, json] = await document.evaluate<string[]>(
    '[doc.lastChild.attrs.uid, JSON.stringify(doc.lastChild)]',
  );
  const holdsId = () => document.evaluate(`doc.children.map(({ attrs }) => attrs.uid === '${uid}')`);
  await document.press('Home', 'Enter');
  expect(await holdsId()).toEqual([false, false, true]);
  await document.press('ArrowUp');
  // The browser moves the cursor, and tells the editor a moment later.
  await expect.poll(() => document.evaluate('selection.$from.index(0)')).toBe(1);
  await document.paste(`block://${json}`);
  expect(await document.evaluate('doc.child(1).textContent === doc.child(2).textContent')).toBe(true);
  expect(await holdsId()).toEqual([false, false, true]);
});

test('underscores emphasize what stands between them, and stay in names', async () => {
  const document = await open('names.pelm');
  await document.type('_id and user_name, _so_, __init__, __just so__');
  await document.press('Enter');
  expect(await document.evaluate('doc.toString()')).toBe(
    'doc(paragraph("_id and user_name, ", italic("so"), ", __init__, ", bold("just so")), paragraph)',
  );
});

test('the first mark in a nested list says which kind it is', async () => {
  const document = await open('lists.pelm');
  await document.type('1. a');
  await document.press('Enter');
  await document.type('b');
  await document.press('Enter', 'Tab');
  await document.type('- c');
  expect(await document.evaluate('doc.toString()')).toContain(
    'listItem(paragraph("b"), bulletList(listItem(paragraph("c"))))',
  );
});

test('Backspace and Delete delete marked blocks, unless something was typed or clicked since', async () => {
  const document = await open('marks.pelm');
  const click = (text: string, ...modifiers: ('Shift' | 'Control')[]) =>
    document.text.getByText(text).click({ modifiers });
  const texts = () => document.text.locator('p').allTextContents();
  await click('One', 'Control');
  await document.type('xy');
  await document.press('Backspace');
  await click('One', 'Shift');
  await click('Four');
  await document.press('Backspace');
  expect(await texts()).toEqual(['One', 'x', 'Two', 'Three', 'Fou']);
  await click('One', 'Shift');
  await click('Three', 'Shift');
  await click('Two', 'Control');
  await document.press('Backspace');
  expect(await texts()).toEqual(['Two', 'Fou']);
  await click('Fou', 'Control');
  await document.press('Delete');
  expect(await texts()).toEqual(['Two']);
});

const styles = 'style="font-family: Menlo, monospace; white-space: pre;"';
const codeEditorHtml = `<div ${styles}><div><span>if (a)</span></div></div>`;
const codeRows = `<table><tr><td ${styles}># a</td></tr><tr><td ${styles}>\n</td></tr><tr><td ${styles}>  - b</td></tr></table>`;
const copiedParagraph = '{"type":"paragraph","content":[{"type":"text","text":"b"}]}';

test.each([
  [
    'Title a b',
    '<h2>Title</h2>\n<ul>\n<li>a\n <a class="x" href="http://b">b</a>\n</li></ul><pre><code class="language-go">1\n2</code></pre>',
    'heading("Title"), bulletList(listItem(paragraph("a ", link("b")))), codeBlock',
  ],
  ['if (a)\r\n  b', codeEditorHtml, 'paragraph("if (a)\\n  b")'],
  ['# a\ndef b(*c):\n  d *= 2\n\n# *e*', '', 'paragraph("# a\\ndef b(*c):\\n  d *= 2\\n\\n# *e*")'],
  ['a    b\n---  ---\n1  **c**', '', 'paragraph("a    b\\n---  ---\\n1  **c**")'],
  ['# a\ndef __init__: **b**', codeEditorHtml, 'paragraph("# a\\ndef __init__: **b**")'],
  ['# a\n- b', '<pre><code># a<br><br><div>- b</div></code></pre>', 'codeBlock, paragraph'],
  ['# a\n\n  - b\n- c', codeRows, 'codeBlock, paragraph'],
  ['a b', `<meta charset='utf-8'><h2>a</h2><code ${styles}>b</code>`, 'heading("a"), paragraph(code("b"))'],
  ['a   b * c * user.id \n\n  __init__ ', '', 'paragraph("a   b * c * user.id "), paragraph("  __init__ ")'],
  [
    '# Title\n\n- **a** *b*',
    '',
    'heading("Title"), bulletList(listItem(paragraph(bold("a"), " ", italic("b"))))',
  ],
  [`Title\n\n${block('type: runtime-variables')}`, '', 'paragraph("Title"), codeBlock'],
  ['block://{"type":', '', 'paragraph("block://{\\"type\\":")'],
  ['[{"type":"text","text":"b"}]', '', 'paragraph("[{\\"type\\":\\"text\\",\\"text\\":\\"b\\"}]")'],
  [`block://${copiedParagraph}`, '', 'paragraph("b")'],
  [`sectionblock://[${copiedParagraph},{"type":"none"}]`, '', 'paragraph, request-separator, paragraph("b")'],
])('pasting %j is one undo step', async (text, html, blocks) => {
  const document = await open('paste.pelm');
  await document.paste(text, html);
  expect(await document.evaluate('doc.toString()')).toContain(blocks);
  const pasted = await document.content();
  await document.type('x');
  await document.press('Control+z');
  expect(await document.content()).toBe(pasted);
  await document.press('Control+z');
  expect(await document.evaluate('doc.toString()')).toBe('doc(paragraph)');
});

test.each([
  ['The **b**.', '', 'paragraph("The ", bold("b"), ".x")'],
  ['```\nb\n```', '', 'codeBlock, paragraph("x")'],
  ['1. b\n2. c', '', 'orderedList(listItem(paragraph("b")), listItem(paragraph("cx")))'],
  ['b', '<table><tr><td>b</td></tr></table>', 'table(tableRow(tableCell(paragraph("bx"))))'],
  [`block://${copiedParagraph}`, '', 'paragraph("bx")'],
])('what is typed after pasting %j above a table stays out of it', async (text, html, blocks) => {
  const document = await open('above.pelm');
  await document.press('Control+Home', 'End');
  const before = await document.evaluate<string>('doc.toString()');
  await document.paste(text, html);
  await document.type('x');
  expect(await document.evaluate('doc.toString()')).toBe(before.replace(', ', `, ${blocks}, `));
  await document.press('Control+z', 'Control+z');
  expect(await document.evaluate('doc.toString()')).toBe(before);
});

test.each([
  ['Top', 'paragraph("Top")', ['Control+.', 'Backspace']],
  ['Top', 'paragraph("Top")', ['Control+.', 'Control+x']],
  ['code', 'codeBlock', ['Escape', 'Control+x']],
  ['code', 'codeBlock', ['Escape', 'Backspace', 'Backspace']],
  ['code', 'codeBlock', ['Escape', 'Backspace', 'Enter']],
])("what is typed after deleting %j above a request's part takes its place", async (text, block, keys) => {
  const document = await open('parts.pelm');
  await application.page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  const before = await document.evaluate<string>('doc.toString()');
  await document.text.getByText(text, { exact: true }).click();
  await document.press(...keys);
  await expect.poll(() => document.evaluate('doc.toString()')).not.toContain(block);
  await document.type('x');
  expect(await document.evaluate('doc.toString()')).toBe(before.replace(block, 'paragraph("x")'));
  await document.press('Control+z', 'Control+z');
  await expect.poll(() => document.evaluate('doc.toString()')).toBe(before);
});

test('selected blocks are deleted one by one, but not by a key that is pressed twice', async () => {
  const document = await open('cuts.pelm');
  const codes = () => document.evaluate('doc.children.flatMap(({ attrs }) => attrs.body ?? []).join()');
  await document.text.getByText('a', { exact: true }).click();
  await document.press('Escape', 'Delete', 'Delete');
  expect(await codes()).toBe('b');
  await document.press('Shift', 'Delete', 'Shift', 'Delete');
  expect(await codes()).toBe('');
  await document.press('Control+z', 'Control+z');
  await expect.poll(codes).toBe('a,b');
});

test('a tapped key deletes no block before it has rested, and then goes on with letters', async () => {
  const document = await open('taps.pelm');
  const before = await document.blockTypes();
  await document.text.getByText('First', { exact: true }).click();
  await document.press('End');
  const keyboard = await application.page.context().newCDPSession(application.page);
  const tap = async (key: string, windowsVirtualKeyCode: number, ...after: number[]) => {
    const now = Date.now();
    const event = { type: 'rawKeyDown', key, code: key, windowsVirtualKeyCode } as const;
    for (const later of after)
      await keyboard.send('Input.dispatchKeyEvent', { ...event, timestamp: (now + later) / 1000 });
  };
  await tap('Delete', 46, 0, 300, 600, 900);
  expect(await document.blockTypes()).toBe(before);
  await tap('Delete', 46, 1500);
  expect(await document.blockTypes()).not.toBe(before);
  await tap('Backspace', 8, 300, 600, 700);
  await expect.poll(() => document.evaluate('doc.firstChild.textContent')).toBe('Fir');
});

test('a click in the margin goes to what stands at its height, and one between two blocks between them', async () => {
  const document = await open('places.pelm');
  const { mouse } = application.page;
  const edgesOf = (block: number) =>
    document.evaluate<{ left: number; right: number; bottom: number }>(
      `editor.view.nodeDOM(selection.$from.posAtIndex(${block}, 0)).getBoundingClientRect().toJSON()`,
    );
  const typeAt = async (block: number, right: number, bottom: number, letter: string) => {
    const edges = await edgesOf(block);
    await mouse.click(edges.right + right, edges.bottom + bottom);
    await document.type(letter);
  };
  await typeAt(5, 20, -9, 'e');
  await typeAt(4, 20, -9, 'd');
  await typeAt(3, 20, -9, 'c');
  await typeAt(2, -99, 4, 'b');
  // The upper half of a title, too, belongs to the section that it names.
  await typeAt(1, 20, -18, 'a');
  expect(await document.texts()).toBe('Top,,a,abcd,b,1c,Lastd,Iteme');

  const { left, bottom } = await edgesOf(0);
  await mouse.move(left - 20, bottom - 9);
  await mouse.down();
  await mouse.move(left + 100, bottom - 9);
  await mouse.up();
  // The menu of a right click copies and replaces what is selected.
  await mouse.click(left - 20, (await edgesOf(2)).bottom - 9, { button: 'right' });
  await application.page.getByRole('menu').waitFor();
  await document.press('Escape');
  expect(await document.evaluate('doc.textBetween(selection.from, selection.to)')).toBe('Top');
});

test('selected cells are selected anew, and not moved, by a slow and a fast mouse', async () => {
  const document = await open('widths.pelm');
  await document.press('Control+Home');
  const { mouse } = application.page;
  const [b, d] = await Promise.all(
    ['b', 'd'].map((text) => document.text.locator('td', { hasText: text }).boundingBox()),
  );
  // Presses at one place would count as a double-click.
  for (const [x, from, to, steps] of [
    [20, b, d, 9],
    [40, d, b, 9],
    [60, b, d, 1],
    [80, d, b, 1],
  ] as const) {
    await mouse.move((from?.x ?? 0) + x, (from?.y ?? 0) + 12);
    await mouse.down();
    await mouse.move((to?.x ?? 0) + x, (to?.y ?? 0) + 12, { steps });
    await mouse.up();
    expect(await document.evaluate('selection.ranges.length')).toBe(2);
  }
  expect(await document.texts()).toBe('Top,abcd');
});

test('a mouse that leaves a request, enters it or leaves the document selects nothing beyond', async () => {
  const document = await open('url.pelm');
  const { mouse } = application.page;
  const { y: edge = 0 } = (await document.text.locator('.pelmor-block').first().boundingBox()) ?? {};
  type Point = [x: number, y: number];
  const placeOf = async (text: string) => {
    const { x = 0, y = 0, height = 0 } = (await document.text.getByText(text).last().boundingBox()) ?? {};
    return [x, y + height - 8] as const;
  };
  const [[address, line], [left, above]] = [await placeOf('/a'), await placeOf('Two')];
  const drags: [selected: string, start: Point, ...points: Point[]][] = [
    ['GET|/a', [address + 99, line], [address, edge - 3]],
    ['GET|/a', [address, edge - 3], [address + 99, line]],
    ['Two', [left + 99, above], [left, above], [left - 200, above]],
    ['One Two', [left + 99, above], [left - 200, above], [left - 200, above - 24]],
  ];
  for (const [selected, start, ...points] of drags) {
    await mouse.move(...start);
    await mouse.down();
    for (const point of points) await mouse.move(...point, { steps: 3 });
    await mouse.up();
    expect(await document.evaluate('doc.textBetween(selection.from, selection.to, "|", " ")')).toBe(selected);
  }
});

test('a click beside a row goes into it at any width of the window, which puts borders between two pixels', async () => {
  const document = await open('widths.pelm');
  const { page } = application;
  const { width, height } = await page.evaluate<{ width: number; height: number }>(
    '({ width: innerWidth, height: innerHeight })',
  );
  for (const narrower of [3, 2, 1, 0]) {
    await page.setViewportSize({ width: width - narrower, height });
    const { x = 0 } = (await document.text.locator('.pelmor-block').boundingBox()) ?? {};
    const { y = 0 } = (await document.text.locator('td').first().boundingBox()) ?? {};
    await page.mouse.click(x - 20, y + 9);
    await document.type('x');
  }
  expect(await document.texts()).toBe('Top,abxxxxcd');
});

test('a click beside a table goes there while a section is being named', async () => {
  const document = await open('title.pelm');
  for (const [index, title] of ['Request 1', 'Two'].entries()) {
    await document.text.getByText(title, { exact: true }).dblclick();
    await document.type('New');
    const table = document.text.locator('[data-type=headers-table]').nth(index);
    const { width = 0, height = 0 } = (await table.boundingBox()) ?? {};
    await table.click({ position: { x: width + 20, y: height - 9 }, force: true });
    await document.type('x');
  }
  const texts = 'doc.children.map(({ attrs, textContent }) => attrs.label ?? textContent).join()';
  expect(await document.evaluate(texts)).toBe('New,abcdx,New,abcdx');
});

test('whoever names a section from within code goes on there after a click on a button', async () => {
  const document = await open('code.pelm');
  await document.text.getByText('111').click();
  await document.press('End', 'F2');
  await document.type('New');
  await document.text.getByRole('checkbox', { name: 'Enabled' }).last().click();
  await document.press('Backspace');
  expect(await document.evaluate('doc.children.map(({ attrs }) => attrs.label ?? attrs.body).join()')).toBe(
    'New,11,Two,',
  );
});

test('a click between high blocks goes there, and to no distant text', async () => {
  const document = await open('high.pelm');
  await document.press('Control+End');
  const code = document.text.locator('[data-type=json_body]').nth(1);
  await code.click({ position: { x: 50, y: -4 }, force: true });
  await document.type('x');
  expect(await document.blockTypes()).toMatch(/^json_body paragraph json_body json_body headers-table/);
});

test('a click on a header goes into its block, also at the edge of the view, and one beside code to its line', async () => {
  const document = await open('bars.pelm');
  const clickWithSlip = async (target: typeof document.text, left: number, top: number) => {
    const { x = 0, y = 0 } = (await target.boundingBox()) ?? {};
    const { mouse } = application.page;
    await mouse.move(x + left, y + top);
    await mouse.down();
    // No hand is still.
    await mouse.move(x + left + 2, y + top - 2);
    await mouse.up();
    await document.type('x');
  };
  const header = document.text.locator('.pelmor-block-header').first();
  await header.evaluate((element) => element.scrollIntoView());
  await clickWithSlip(header, 200, 20);
  await clickWithSlip(document.text.locator('.cm-line').nth(1), 7, 9);
  const numbers = document.text.locator('.cm-lineNumbers');
  // Error marks stand to the left of the numbers.
  for (const [line, x] of Object.entries({ 5: 5, 7: -4 })) {
    await numbers.getByText(line, { exact: true }).click({ position: { x, y: 9 }, force: true });
    await document.type('x');
  }
  const lastSelected = document.text.locator('.cm-line').nth(8);
  await numbers.getByText('8', { exact: true }).dragTo(lastSelected, { targetPosition: { x: 99, y: 9 } });
  await document.type('z');
  const frame = await document.text.locator('.pelmor-block').first().boundingBox();
  await application.page.mouse.click((frame?.x ?? 0) + (frame?.width ?? 0) - 0.5, (frame?.y ?? 0) + 20);
  await document.type('y');
  // From the first pixel, the mouse slips out of the document.
  const cell = document.text.locator('td').last();
  await cell.evaluate((element) => element.scrollIntoView());
  await clickWithSlip(cell, 99, 1);
  expect(await document.texts()).toBe(`Top,yxabcxd,1\nx1\n1\n1\nx1\n1\nx1\nz\n${'1\n'.repeat(51)}`);
});

test('a tap on a header goes into its block', async () => {
  const document = await open('above.pelm');
  await document.press('Control+Home');
  const { x = 0, y = 0 } = (await document.text.locator('.pelmor-block-header').boundingBox()) ?? {};
  const finger = await application.page.context().newCDPSession(application.page);
  const touchPoints = [{ x: x + 200, y: y + 15 }];
  await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints });
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await expect.poll(() => document.evaluate('selection.$from.parent.textContent')).toBe('a');
});

test('what is pressed stays below the mouse, also where only its upper edge shows, and a notice leads to the last line', async () => {
  const document = await open('view.pelm');
  const header = document.text.locator('.pelmor-block-header').last();
  const scroller = application.page.locator('.pelmor-scroller').filter({ visible: true });
  const view = await scroller.boundingBox();
  const hidden = ((await header.boundingBox())?.y ?? 0) + 12 - (view?.y ?? 0) - (view?.height ?? 0);
  await scroller.evaluate((element, distance) => element.scrollBy(0, distance), hidden);
  const { x = 0, y = 0 } = (await header.boundingBox()) ?? {};
  await application.page.mouse.click(x + 200, y + 6);
  await document.type('x');
  await document.text.locator('.pelmor-block-notice').last().click();
  await document.type('y');
  expect(await document.evaluate('doc.lastChild.attrs.body')).toBe('x1y');
});

test('clicks on the header of Authentication stay in its block, and the left arrow leaves it for a text', async () => {
  const document = await open('bearer.pelm');
  for (const [index, keys] of [
    [1, ['Home', 'ArrowLeft']],
    [3, ['Home', 'ArrowLeft', 'Delete']],
  ] as const) {
    const header = document.text.locator('.pelmor-block-header').nth(index);
    for (let click = 0; click < 2; click += 1) await header.click();
    await document.type('x');
    await document.press(...keys);
    await document.type('y');
  }
  // Beyond its beginning, the value stays selected, without its name.
  await document.press('Shift+ArrowLeft', 'Shift+ArrowLeft', 'Backspace');
  await document.type('z');
  expect(await document.texts()).toBe('abcdy,tokenx,1,tokenz');
  // Below the last value, there is a line to type in, which isn't saved while it is empty.
  await document.press('Enter');
  expect(await document.save()).not.toContain('EMPTY_LINE');
});

test('a click below the rows of a block goes into their last, and into no other block', async () => {
  const document = await open('oauth.pelm');
  const buttons = document.text.locator('.pelmor-block-body').first();
  await buttons.click({ position: { x: 560, y: 16 } });
  await document.type('x');
  expect(await document.texts()).toBe('scopeax,1,abcd');
});

test('a selected word is dragged alone, out of a text and out of code, also when the mouse starts fast', async () => {
  const document = await open('dragged.pelm');
  const { mouse } = application.page;
  const cell = await document.text.locator('td p').last().boundingBox();
  for (const word of ['Top', '1']) {
    const text = document.text.getByText(word, { exact: true }).last();
    await text.dblclick();
    const { x = 0, y = 0 } = (await text.boundingBox()) ?? {};
    await mouse.move(x + 6, y + 10);
    await mouse.down();
    await mouse.move(x + 80, y + 10);
    await mouse.move((cell?.x ?? 0) + 200, (cell?.y ?? 0) + 8, { steps: 3 });
    await mouse.up();
  }
  expect(await document.texts()).toBe(',abcdTop1,1');
});

test('a double-click that is held selects all words up to where a fast mouse goes', async () => {
  const document = await open('words.pelm');
  const { page } = application;
  const { x = 0, y = 0, width = 0 } = (await document.text.locator('p').first().boundingBox()) ?? {};
  await page.mouse.click(x + 5, y + 10);
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.move(x + width / 2, y + 10);
  await page.mouse.up({ clickCount: 2 });
  expect(await page.evaluate('String(getSelection())')).toBe('One two');

  // Whoever drags what is selected into the margin wants to select more.
  await page.mouse.dblclick(x + 5, y + 10);
  await page.mouse.down();
  await page.mouse.move(x + 14, y + 10, { steps: 4 });
  await page.mouse.move(x + width + 30, y + 10, { steps: 8 });
  await page.mouse.up();
  expect(await document.texts()).toBe('One two');
});

test('a press where the handle of a block then appears puts the cursor there, also when the mouse slips', async () => {
  const document = await open('todos.pelm');
  const { mouse } = application.page;
  const { x = 0, y = 0 } = (await document.text.locator('li').last().boundingBox()) ?? {};
  const at = { x: x - 60, y: y + 2 };
  await mouse.move(at.x, at.y);
  // The handle goes to the cursor, and comes back with the press.
  const handle = application.page.getByRole('button', { name: 'Block menu' });
  const isThere = async () => ((await handle.boundingBox())?.y ?? 0) < at.y;
  await document.press('Control+Home', 'Control+End');
  await expect.poll(isThere).toBe(false);
  await mouse.down();
  await expect.poll(isThere).toBe(true);
  await mouse.move(at.x + 1, at.y + 1);
  await mouse.up();
  expect(await document.evaluate('selection.empty')).toBe(true);
});

test('undo opens no list, which would take the next keys', async () => {
  const document = await open('method.pelm');
  await document.press('Control+Home', 'Control+.', 'Backspace');
  await expect.poll(() => document.blockTypes()).toBe('paragraph');
  await document.press('Control+z');
  await document.press('ArrowDown', 'ArrowDown', 'Enter');
  expect(await document.evaluate('doc.firstChild.textContent')).toBe('GET');
});

test.each(deletions.map((row, index) => [...row, index] as const))(
  'at %s, %s leaves the texts %s',
  async (at, keys, textsAfter, index) => {
    const document = await open(`deletion-${index}.pelm`);
    await document.text.getByText(at, { exact: true }).click();
    await document.press(...keys.split(' '));
    const texts = () =>
      document.evaluate('doc.children.slice(1).map((node) => node.attrs.body ?? node.textContent).join()');
    await expect.poll(texts).toBe(textsAfter);
  },
);

test('letters typed at the button of a block change nothing, and the block can be cut', async () => {
  const document = await open('bodies.pelm');
  await document.text.getByText('222').click();
  await document.press('Escape', 'Delete', 'Shift', 'Backspace', 'Tab');
  const left = await document.content();
  await document.press('x', 'Backspace');
  await application.page.waitForTimeout(100);
  expect(await document.content()).toBe(left);
  await document.press('Control+x');
  await expect.poll(() => document.blockTypes()).toBe('headers-table request-separator headers-table');
});

test('marked blocks are cut and pasted together, and a link stays after a click and Backspace', async () => {
  const document = await open('marked.pelm');
  const heading = document.text.getByText('Three', { exact: true });
  const place = await heading.boundingBox();
  for (const text of ['Two', 'Four']) {
    await document.text.getByText(text, { exact: true }).click({ modifiers: ['ControlOrMeta'] });
    expect(await heading.boundingBox()).toEqual(place);
  }
  // The text of a linked file can be selected, and takes no marks away.
  await document.text.locator('.pelmor-preview p').click({ modifiers: ['ControlOrMeta'] });
  await document.press('Control+x');
  expect(await document.texts()).toBe('One,Three,');
  // The cursor stands at the start of the heading.
  await document.press('Control+v');
  expect(await document.texts()).toBe('One,Two,Four,Three,');
  // A click into a link selects nothing that the next key would delete.
  await document.text.locator('[data-type="linkedFile"]').click({ position: { x: 300, y: 16 } });
  await document.press('Backspace');
  expect(await document.texts()).toBe('One,Two,Four,Three,');
});

test('a first block comes back to its place through the menu of a right click', async () => {
  const document = await open('parts.pelm');
  await application.page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  const before = await document.content();
  await document.text.getByText('Top', { exact: true }).click();
  await document.press('Control+.', 'Control+x');
  await expect.poll(() => document.evaluate('doc.childCount')).toBe(3);
  await document.text.locator('.pelmor-block-gap').click({ button: 'right', force: true });
  await application.page
    .getByRole('menuitem', { name: /^Paste/ })
    .first()
    .click();
  await expect.poll(() => document.content()).toBe(before);
});

test('each block of a long paste gets an id, and the cursor stays behind the last', async () => {
  const document = await open('lines.pelm');
  await document.paste(Array.from({ length: 60 }, (_, index) => `line ${index}`).join('\n'));
  await document.type('x');
  const uids = 'new Set(doc.children.map(({ attrs }) => attrs.uid ?? "none")).size';
  expect(await document.evaluate(`[${uids}, doc.lastChild.textContent]`)).toEqual([60, 'line 59x']);
  await document.press('Control+z', 'Control+z');
  expect(await document.evaluate('doc.toString()')).toBe('doc(paragraph)');
});

test('code below a bold line stays plain', async () => {
  const document = await open('paste.pelm');
  await document.press('Control+b');
  await document.type('a');
  await document.press('Enter');
  await document.paste('if (b)\n  c');
  expect(await document.evaluate('doc.toString()')).toBe(
    'doc(paragraph(bold("a")), paragraph("if (b)\\n  c"))',
  );
});

test('letters that take a browser seconds at each key are pasted as code, and part no table', async () => {
  const document = await open('mixed.pelm');
  const text = 'لاa'.repeat(3000);
  for (const place of ['Text', 'd']) {
    await document.text.getByText(place, { exact: true }).click();
    await document.press('End');
    await document.paste(text);
  }
  const blocks =
    'doc.children.map(({ type, attrs, textContent }) => [type.name, attrs.body?.length ?? textContent])';
  expect(await document.evaluate(blocks)).toEqual([
    ['paragraph', 'Text'],
    ['codeBlock', text.length],
    ['table', 'abcd'],
    ['codeBlock', text.length],
  ]);
});

test('code keeps its lines from a web page, and lists, tables and bodies keep theirs for other programs', async () => {
  const document = await open('lines.pelm');
  const code =
    '<pre><code><!--StartFragment-->a<br><br><div>b</div><div></div><div><span>  c</span><br></div></code></pre>';
  await document.paste('x', code);
  expect(await document.evaluate('doc.firstChild.attrs.body')).toBe('a\n\nb\n\n  c');
  await document.paste('- a\n  3. b\n  4. c\n\n| d | e |\n|---|---|\n| f | g |');
  const copied = 'editor.view.serializeForClipboard(doc.slice(1, doc.content.size)).text';
  expect(await document.evaluate(copied)).toBe('- a\n  3. b\n  4. c\n\nd\te\nf\tg');
  const withBody = await open('beside.pelm');
  expect(await withBody.evaluate(copied)).toContain('g\n\nLast');
});

test('a cell takes a paste as text, and a second table of a kind replaces the first if the user says so', async () => {
  const document = await open('twins.pelm');
  const [uid, json] = await document.evaluate<string[]>(
    '[doc.child(0).attrs.uid, JSON.stringify(doc.child(0))]',
  );
  const copied = `block://${json?.replace('"a"', '"new"').replace(uid ?? '', 'other')}`;
  await document.text.getByText('Last').click();
  await document.paste(copied);
  await application.answer('Cancel');
  await document.text.focus();
  await document.paste(copied);
  await application.page.getByText('A headers table block already exists in this document.').waitFor();
  await application.answer('OK');
  await document.text.focus();
  await document.press('Control+Home');
  await document.paste('# **x** ');
  expect(
    await document.evaluate('[doc.childCount, doc.child(0).attrs.uid, doc.child(0).textContent]'),
  ).toEqual([4, uid, '# **x** newbcd']);
});

test("a pasted section and an imported one follow the cursor's, and part no request from its blocks", async () => {
  const document = await open('sections.pelm');
  await document.text.getByText('Top').click();
  await document.paste(`sectionblock://[${copiedParagraph}]`);
  const section = 'request-separator paragraph';
  await expect.poll(() => document.blockTypes()).toBe(`paragraph headers-table ${section} ${section}`);
  expect(await document.evaluate('selection.$from.parent.textContent')).toBe('b');

  await document.text.getByText('Top').click();
  await document.press('End');
  await document.type(' @login');
  await document.press('ArrowRight');
  await application.page.getByRole('option', { name: 'Import entire file' }).waitFor();
  await document.press('Enter');
  const imported = 'request-separator linkedFile paragraph';
  await expect
    .poll(() => document.blockTypes())
    .toBe(`paragraph headers-table ${imported} ${section} ${section}`);
});

test.each([
  ['the last block of a section', 'Last', ['Control+.']],
  ['a block without text', 'a', ['Control+.']],
  ['a block that is selected', 'a', ['Escape']],
  ['a text above code', 'First', ['Control+.']],
  ['the first section', 'First', ['Home', 'Backspace', 'Control+.']],
])('after cutting %s, a paste puts it back and takes no other block', async (_, text, keys) => {
  const document = await open('cuts.pelm');
  await application.page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  const before = await document.content();
  await document.text.getByText(text, { exact: true }).last().click();
  await document.press(...keys, 'Control+x');
  await expect.poll(() => document.evaluate('doc.childCount')).toBeLessThan(7);
  await document.press('Control+v');
  await expect.poll(() => document.content()).toBe(before);
});
