/*
 * Checks merges of whole documents by writing small ones as text and comparing what comes out. The
 * builders at the top make blocks, sections and tables with or without ids, and two big lists of
 * cases combine them into a base, ours and theirs. The first list expects a finished text without
 * conflicts, the second one conflicts that give a known text for either choice. The last tests let
 * git merge the lines first, in a temporary folder that exists as long as the tests run.
 */
import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { firstIdsOf } from '../schema/firstIds';
import { findConflicts } from './findConflicts';
import { mergeDocuments, shownConflicts } from './mergeDocuments';
import { pairBlocks } from './pairBlocks';
import { resolveAllKeepBoth } from './resolveAllKeepBoth';
import { applyChoiceToAll } from './resolveConflicts';

/**
 * An empty `uid` leaves out `attrs` altogether. `rest` goes in as it is, so its indentation
 * decides where it belongs: lines that start with two spaces go on with the `attrs` that the id
 * has opened, while lines without spaces start a key beside it. A `rest` of the first kind
 * therefore needs an id.
 */
const block = (type: string, uid: string, rest = '') =>
  `\`\`\`pelm\n---\ntype: ${type}\n${uid && `attrs:\n  uid: ${uid}\n`}${rest}---\n\`\`\`\n`;
const section = (uid: string) => block('request-separator', uid);
/**
 * The address falls back to the id, so `request('r2')` asks for r2. With an empty id, the address
 * has to be given. Method and address are two typed parts of the content, so one side can change
 * the first and the other side the second.
 */
const request = (uid: string, url = uid, method = 'GET') =>
  block(
    'request',
    uid,
    `content:\n  - type: method\n    content: ${method}\n  - type: url\n    content: ${url}\n`,
  );
/**
 * Both properties are indented and belong to the `attrs` that the id opens. The id is the same for
 * each label, so `label(1, 'Old')` and `label(1, 'New')` are two versions of one separator.
 */
const label = (color: number, name: string) =>
  block('request-separator', 's', `  colorIndex: ${color}\n  label: ${name}\n`);
/**
 * The level belongs to `attrs`, the text to `content`. In the case 'a level and a text', ours
 * turns level 1 into 2 and theirs turns Old into New, and the merge has level 2 with New.
 */
const heading = (level: number, text: string) =>
  block('heading', 'h', `  level: ${level}\ncontent: ${text}\n`);
/**
 * A row is given as `name=value` and becomes a list of two cells. Just the first equals sign is
 * replaced, so a value may hold others. The cells are plain YAML: `page=1` gives a number and
 * `page="1"` a text, which is the difference that the case about a value in quotes is made of.
 */
const table = (uid: string, ...rows: string[]) =>
  block(
    'headers-table',
    uid,
    `content:\n  - type: table\n    rows:\n${rows.map((row) => `      - row:\n          - ${row.replace('=', '\n          - ')}\n`).join('')}`,
  );
/**
 * Each block ends with a line end, so one more between them makes an empty line. Loose texts, such
 * as the note in `login`, have to bring their own line end for the same reason.
 */
const written = (...blocks: string[]) => blocks.join('\n');
/**
 * A paragraph as a block with an id. Several cases set it against the same words in plain
 * markdown, which have none, and the merge must still see one paragraph and keep the id.
 */
const words = (uid: string, text: string) => block('paragraph', uid, `content: ${text}\n`);
/**
 * Ids and address come from one name: `group('2')` has s2, r2 and the address 2. A second argument
 * changes the address but not the ids, so `group('2', 'new')` is a later version of `group('2')`
 * and not another request.
 */
const group = (id: string, url = id) => written(section(`s${id}`), request(`r${id}`, url));
/**
 * Two calls with the same names in another order differ by a move alone: `groups('2', '3', '1')`
 * is `groups('1', '2', '3')` after section 1 has gone to the end.
 */
const groups = (...ids: string[]) => written(...ids.map((id) => group(id)));
/**
 * Puts a header with the time of a save above the blocks. Where both sides have one, ours has 1,
 * theirs has 2 and the merged text has 1: two different times must not become a conflict.
 */
const saved = (time: number, ...blocks: string[]) =>
  `---\ngeneratedAt: ${time}\n---\n\n${written(...blocks)}`;

/**
 * Many cases start with this section and leave it alone, so that what a side puts below it is the
 * one change to look at.
 */
const first = group('1');
const [orders, users] = [request('', '/orders'), request('', '/users')];
/**
 * The same table stands under several requests in many cases. It has no id, so finding its partner
 * takes its content and its surroundings.
 */
const accept = table('', 'Accept=json');
const scope = table('', 'Scope=all');
/**
 * Gives no id and opens `attrs` itself. With an id, `block` would write `attrs` as well, and the
 * key would stand there twice.
 */
const named = (name: string) => block('request-separator', '', `attrs:\n  label: ${name}\n`);
/**
 * Name, request and note, none of them with an id, and further blocks behind the note. Two calls
 * with GET and PUT differ in that one word. Some cases take the note out again with `replace`,
 * which relies on its exact text.
 */
const login = (method: string, ...more: string[]) =>
  written(named('Login'), request('', '/login', method), 'A note.\n', ...more);
/**
 * Sections made here have the same separator and the same headers, and differ in the address
 * alone. Three of them in one document hold one table three times, so equal tables don't tell
 * which section is which.
 */
const plain = (url: string) => written(section(''), request('', url), accept);
/**
 * The long rows make these two blocks longer than a `login` section. In the case that uses them,
 * ours puts a separator in between, so most of the section's text ends up below the new name More,
 * while a new method from theirs must still reach the request to /login.
 */
const lastYear = written(
  request('', '/orders'),
  table('', 'since=the beginning of last year', 'order=newest first'),
);
/**
 * A code block of plain markdown, with neither `attrs` nor an id. It has to be found again by its
 * text and its place.
 */
const code = (...lines: string[]) => `\`\`\`js\n${lines.join('\n')}\n\`\`\`\n`;
/**
 * Puts the lines between braces into one YAML text that keeps its line breaks. Four spaces hold
 * each line inside `body`, which itself belongs to the `attrs` of the block with the id j. A line
 * with fewer would end the text too early.
 */
const json = (...lines: string[]) =>
  block('json_body', 'j', `  body: |-\n${['{', ...lines, '}'].map((line) => `    ${line}\n`).join('')}`);
/** A section, or a copy of it, which has random ids. */
const part = (url: string, ...rows: string[]) => written(section(''), request('', url), table('', ...rows));
const copy = (url: string, ...rows: string[]) =>
  written(section('s'), request('r', url), table('t', ...rows));
/** A request with its team's headers. First saves of two texts may have given them the same ids. */
const ofTeam = (id: string, url: string, token = 'team') => {
  // An empty `id` makes all three ids empty. Otherwise section and table are named after `id`, but
  // the request after its address: `ofTeam('1', '/orders')` and `ofTeam('1', '/users')` share the
  // ids that end in s1 and t1, while their requests have different ones. So two separate requests
  // can have tables that look like one by their ids.
  const [s = '', r, t = ''] = [`s${id}`, url, `t${id}`].map((own) => id && `00000000-0000-8000-8000-${own}`);
  return written(section(s), request(r ?? '', url), table(t, 'Accept=json', `Token=${token}`));
};
/** The same, made in a window. */
const inWindow = (id: string, url: string) => ofTeam(id, url).replaceAll('-8000-8000-', '-4000-8000-');
/**
 * The names follow the place. Without /login, the section of /orders turns from Step 2 into Step
 * 1, and that of /items from Step 3 into Step 2. Going by names alone, a merge would take /orders
 * for the section that was deleted, so address and rows have to count as well.
 */
const numbered = (...sections: [url: string, ...rows: string[]][]) =>
  written(
    ...sections.flatMap(([url, ...rows], index) => [
      named(`Step ${index + 1}`),
      request('', url),
      table('', 'Accept=json', ...rows),
    ]),
  );
/**
 * Replaces the first 'headers', which stands in the type, and so makes a table of another type.
 * The id comes after it and stays.
 */
const status = (id: string) => table(id, 'status=200').replace('headers', 'assertions');
const ofAll = ['Accept=application/json', 'Token=that of the team'];
/**
 * The address begins with a brace and needs its quotes, as YAML would read a mapping otherwise. It
 * is the same for each method, so the GET and the DELETE of a case differ in one word. Cases
 * change the address with `replace`, which stops after the first match and is therefore called on
 * one section at a time.
 */
const atOrder = (method: string, ...rows: string[]) =>
  written(section(''), request('', '"{{baseUrl}}/orders/{id}"', method), table('', ...rows));
/**
 * Each call uses the ids s, r and t, so two of them in one document are like a section that was
 * copied in a text editor. Name and address have to tell the copy from the request that was there
 * before: next to 'Search', the section 'List' is still the old one, even with `?limit=50` at its
 * end.
 */
const listUsers = (name: string, rest: string, ...rows: string[]) =>
  written(label(1, name), request('r', `/users${rest}`), table('t', 'Accept=json', ...rows));
/** A text with the ids that the blocks of an earlier one got in its first save. */
const opened = (before: string, text = before) => {
  // The ids come from `before`, so a changed text gets those of the unchanged one. In
  // `opened(part('/a', 'a=b'), part('/new', 'a=b'))`, the request to /new has the id that the one
  // to /a got.
  const nextId = firstIdsOf(before);
  // The pattern matches the empty place behind a line that begins with `type:`, so nothing is
  // replaced and the id goes in below the type. Types of inner parts are indented and don't match.
  // Blocks are met from top to bottom, and `nextId` is asked in that order. The blocks passed here
  // must not have `attrs` yet, or they would get a second one.
  return text.replace(/(?<=^type: (.*)\n)/gm, (_, type) => `attrs:\n  uid: ${nextId(type)}\n`);
};
/** A table of markdown as a save writes it. */
const cells = (...texts: string[]) =>
  block(
    'table',
    '',
    `content:\n${texts
      .map(
        (text) => `  - type: tableRow
    content:
      - type: tableCell
        attrs:
          colspan: 1
          rowspan: 1
          colwidth: null
        content:
          - type: paragraph
            attrs:
              uid: null
            content: ${text}
`,
      )
      .join('')}`,
  );
/** A list as a save writes it if markdown can't hold it. */
const listBlock = (...points: string[][]) => {
  const paragraph = (text: string) =>
    `      - type: paragraph\n        attrs:\n          uid: null\n        content: ${text}\n`;
  // Each text of a point becomes a paragraph of its own. In the case about a point that a save has
  // made a block, ours has 'the pears' and 'ripe' in one point. Choosing the incoming side leaves
  // 'all pears' alone in it, and the list stays a block although theirs is markdown.
  const items = points.map((texts) => `  - type: listItem\n    content:\n${texts.map(paragraph).join('')}`);
  return `\`\`\`pelm\n---\ntype: bulletList\nattrs:\n  tight: true\ncontent:\n${items.join('')}---\n\`\`\`\n`;
};
/**
 * Ids and rows all differ. `replace('- 1', '- 2')` therefore changes the value in table t and
 * leaves the other three.
 */
const tables = written(...['t', 'u', 'v', 'w'].map((id) => table(id, `${id}=1`)));
/**
 * A side that has `tables` where the base has `long` has deleted the separator, and its tables
 * join whatever stands above them.
 */
const long = written(section('s'), tables);
/**
 * One case has this note six times. Ours changes the one at place 1 and theirs the one at place 4,
 * counted from 0, and both changes must land at their own place.
 */
const answers = 'Words about the answers that are to be expected.\n';
const explained = written(part('/a', 'a=b'), answers);
const steps = ['connect();', 'subscribe();', 'publish();', 'disconnect();'];
const labels = { current: 'HEAD', incoming: 'theirs' };

// Base, ours and theirs go in, and the last text must come out without a conflict. For example,
// `table('t', 'a=b')` gets the row c=d from ours and e=d from theirs, and the result has a=b, c=d
// and e=d in this order. Many cases turn on which blocks belong together, with ids that are
// missing, repeated or new. The comparison is exact, so the expected text of a new case must be
// right down to its empty lines.
test.each<[name: string, base: string, ours: string, theirs: string, merged: string]>([
  [
    'a step is deleted and the others are numbered anew, while one gets a header',
    numbered(['/login'], ['/orders'], ['/items']),
    numbered(['/orders'], ['/items']),
    numbered(['/login'], ['/orders', 'Trace=on'], ['/items']),
    numbered(['/orders', 'Trace=on'], ['/items']),
  ],
  [
    'a heading above a request that has moved to the start, while the other side has given it ids',
    written(orders, section(''), '## Users\n', users),
    written(request('r1', '/orders'), section('s2'), '## Users\n', request('r2', '/users')),
    written('## Users\n', users, section(''), orders),
    written('## Users\n', request('r2', '/users'), section(''), request('r1', '/orders')),
  ],
  [
    'a collection that both have imported, each with its own ids',
    '',
    saved(1, group('1', '/orders'), accept, group('2', '/users'), accept),
    saved(2, group('3', '/orders'), accept, group('4', '/users'), accept),
    saved(1, group('1', '/orders'), accept, group('2', '/users'), accept),
  ],
  [
    'a name for a section that the other side has only coloured',
    written(first, section('')),
    written(first, label(3, 'New Request')),
    written(first, named('Users')),
    written(first, label(3, 'Users')),
  ],
  [
    'new sections with the same table',
    first,
    written(first, group('2'), accept),
    written(first, group('3'), accept),
    written(first, group('2'), accept, group('3'), accept),
  ],
  [
    'a new row each',
    table('t', 'a=b'),
    table('t', 'a=b', 'c=d'),
    table('t', 'a=b', 'e=d'),
    table('t', 'a=b', 'c=d', 'e=d'),
  ],
  ['a level and a text', heading(1, 'Old'), heading(2, 'Old'), heading(1, 'New'), heading(2, 'New')],
  [
    'a new section, and a table for the last one',
    first,
    written(first, group('2')),
    written(first, accept),
    written(first, accept, group('2')),
  ],
  [
    'copies that both have made, each its own',
    written(section('s'), code('a();')),
    written(section('s'), code('a();'), code('a();')),
    written(section('s'), code('a();'), code('a();'), section('t'), code('a();'), code('a();')),
    written(section('s'), code('a();'), code('a();'), code('a();'), section('t'), code('a();'), code('a();')),
  ],
  [
    'a changed note that has changed places with one much like it',
    written(section('s'), 'Words about orders.\n', section('t'), 'Words about users.\n'),
    written(section('s'), 'New words about orders.\n', section('t'), 'Words about users.\n'),
    written(section('s'), 'Words about users.\n', section('t'), 'Words about orders.\n'),
    written(section('s'), 'Words about users.\n', section('t'), 'New words about orders.\n'),
  ],
  ['a section behind one that has gone', groups('1', '2'), first, groups('1', '2', '3'), groups('1', '3')],
  [
    'a new table that says the same as one that has gone',
    written(first, group('2'), table('t2', 'a=b')),
    written(first, group('3'), table('t3', 'a=b')),
    written(first, group('4')),
    written(first, group('3'), table('t3', 'a=b'), group('4')),
  ],
  [
    'a row of a document whose only separator both have deleted',
    long,
    tables,
    tables.replace('- 1', '- 2'),
    tables.replace('- 1', '- 2'),
  ],
  [
    'a method in a section that the other side has split',
    written(section(''), request('', '/orders'), request('', '/users')),
    written(section(''), request('', '/orders', 'PUT'), request('', '/users')),
    written(section(''), request('', '/orders'), section(''), request('', '/users')),
    written(section(''), request('', '/orders', 'PUT'), section(''), request('', '/users')),
  ],
  [
    'another place for a request that the other side has replaced by its copy',
    written(request('r1', '/orders'), request('r2')),
    written(request('r2'), request('r1', '/orders')),
    written(request('r3', '/orders'), request('r2')),
    written(request('r2'), request('r3', '/orders')),
  ],
  [
    'an introduction whose only table the other side has moved into a new section',
    written('Words\n', table('t', 'since=the beginning of last year'), group('1')),
    written('New words\n', table('t', 'since=the beginning of last year'), group('1')),
    written('Words\n', group('1'), group('2'), table('t', 'since=the beginning of last year')),
    written('New words\n', group('1'), group('2'), table('t', 'since=the beginning of last year')),
  ],
  ['paragraphs', 'a\n\nb\n', 'a\n\nours\n\nb\n', 'a\n\ntheirs\n\nb\n', 'a\n\nours\n\ntheirs\n\nb\n'],
  ['two changed lines', 'a\nb\nc\n', 'A\nb\nc\n', 'a\nb\nC\n', 'A\nb\nC\n'],
  [
    'a paragraph that was edited and one that was added behind it, each in its first save',
    written('Words\n', request('r1')),
    saved(1, words('a', 'Edited words'), request('r1')),
    saved(2, words('b', 'Words'), words('c', 'More'), request('r1')),
    saved(1, words('a', 'Edited words'), words('c', 'More'), request('r1')),
  ],
  [
    'what only a save adds',
    'Words\n',
    saved(1, words('a', 'Words'), table('t', 'a=b'), label(1, 'Users')),
    saved(
      2,
      words('b', 'Words'),
      table('t', 'a=b').replace('t\n', 't\n  importedFrom: ""\n'),
      label(2, 'Users'),
    ),
    saved(1, words('a', 'Words'), table('t', 'a=b'), label(1, 'Users')),
  ],
  [
    'a section that both have moved',
    groups('1', '2', '3', '4'),
    groups('2', '3', '4', '1'),
    groups('2', '1', '3', '4'),
    groups('2', '3', '4', '1'),
  ],
  [
    'a moved section that the other has changed',
    groups('1', '2', '3'),
    groups('3', '1', '2'),
    written(groups('1', '2'), group('3', 'new')),
    written(group('3', 'new'), groups('1', '2')),
  ],
  [
    'a moved paragraph that the other has changed',
    written(words('a', 'Old'), 'Pears\n'),
    written('Pears\n', words('a', 'Old')),
    written(words('a', 'Edited'), 'Pears\n'),
    written('Pears\n', words('a', 'Edited')),
  ],
  ['a paragraph behind one that has gone', 'Old\n', '', 'Old\n\nNew\n', 'New\n'],
  [
    'the same table without an id in several sections',
    written(first, group('2'), accept, group('3')),
    written(group('3'), first, group('2'), accept),
    written(first, accept, group('2', 'new'), accept, group('3')),
    written(group('3'), first, accept, group('2', 'new'), accept),
  ],
  [
    'tables that one has swapped, and a section that the other has added',
    written(first, table('a', 'a=b'), table('b', 'c=d')),
    written(first, table('b', 'c=d'), table('a', 'a=b')),
    written(first, table('a', 'a=b'), table('b', 'c=d'), group('2')),
    written(first, table('b', 'c=d'), table('a', 'a=b'), group('2')),
  ],
  [
    'a note that moves to a section with a new table',
    written(first, 'A note.\n', group('2')),
    written(first, 'A note.\n', group('2'), table('t', 'a=b')),
    written(first, group('2'), 'A note.\n'),
    written(first, group('2'), table('t', 'a=b'), 'A note.\n'),
  ],
  [
    'a section that gets a table, and a copy below it',
    first,
    written(first, table('t', 'a=b')),
    written(group('1', 'new'), written(section('s2'), request('r2', '1'))),
    written(group('1', 'new'), table('t', 'a=b'), section('s2'), request('r2', '1')),
  ],
  [
    'a request without an id that moves to the section above',
    written(section(''), section(''), request('', '/a'), answers),
    written(section(''), section(''), answers, request('', '/a')),
    written(section(''), request('', '/a'), section(''), answers),
    written(section(''), request('', '/a'), section(''), answers),
  ],
  [
    'a table that a section gets, above which the other side has put a copy with another method',
    login('GET'),
    login('GET', accept),
    written(login('PUT'), login('GET')),
    written(login('PUT'), login('GET', accept)),
  ],
  [
    'code that gets a line, and a changed copy below it',
    code(...steps),
    code('ours', ...steps),
    written(code(...steps), code(...steps, 'new')),
    written(code('ours', ...steps), code(...steps, 'new')),
  ],
  [
    'a row for a section that the other has copied and changed, both in their first save',
    part('/a', 'a=b'),
    opened(part('/a', 'a=b'), part('/a', 'a=b', 'c=d')),
    written(opened(part('/a', 'a=b'), part('/new', 'a=b')), copy('/a', 'a=b')),
    written(opened(part('/a', 'a=b'), part('/new', 'a=b', 'c=d')), copy('/a', 'a=b')),
  ],
  [
    'a row without a save for a section that the other has copied and changed in its first',
    explained,
    written(part('/a', 'a=b', 'c=d'), answers),
    written(opened(explained, part('/new', 'a=b')), answers, copy('/a', 'a=b'), answers),
    written(opened(explained, part('/new', 'a=b', 'c=d')), answers, copy('/a', 'a=b'), answers),
  ],
  [
    'the first request of each, written below the title without a separator',
    '# Title\n',
    written('# Title\n', request('', '/orders'), accept),
    written('# Title\n', '## Users\n', request('', '/users'), scope),
    written(
      '# Title\n',
      request('', '/orders'),
      accept,
      section(''),
      '## Users\n',
      request('', '/users'),
      scope,
    ),
  ],
  [
    'the place of a request with a new separator from a text editor, while the one above has moved',
    groups('1', '2', '3'),
    groups('2', '3', '1'),
    written(group('1'), named('Users'), request('r2', '2'), group('3')),
    written(
      ...[block('request-separator', 's2', '  label: Users\n'), request('r2', '2')],
      ...[group('3'), group('1')],
    ),
  ],
  [
    'the place of a request that has got another separator in a window, while the one above has moved',
    groups('1', '2', '3'),
    groups('2', '3', '1'),
    written(group('1'), section('s'), request('r2', '2'), group('3')),
    written(section('s'), request('r2', '2'), groups('3', '1')),
  ],
  [
    'what each has written into an empty document',
    '',
    written(request('', '/orders'), accept, section(''), request('', '/orders', 'PUT')),
    written('# Users\n', request('', '/users'), accept),
    written(
      ...[request('', '/orders'), accept, section(''), request('', '/orders', 'PUT'), section('')],
      ...['# Users\n', request('', '/users'), accept],
    ),
  ],
  [
    'a request above the first one, which the other side has deleted',
    written(request('', '/orders'), accept, groups('2')),
    written(request('', '/users'), accept, section(''), request('', '/orders'), accept, groups('2')),
    groups('2'),
    written(request('', '/users'), accept, groups('2')),
  ],
  [
    'the token of a first request without a separator, above which the other side has put one with the same headers',
    written('# Title\n', request('', '/orders/7'), accept, groups('2')),
    written('# Title\n', request('', '/orders/7'), table('', 'Accept=json', 'Token=new'), groups('2')),
    written('# Title\n', request('', '/orders/8'), accept, plain('/orders/7'), groups('2')),
    written(
      ...['# Title\n', request('', '/orders/8'), accept, section('')],
      ...[request('', '/orders/7'), table('', 'Accept=json', 'Token=new'), groups('2')],
    ),
  ],
  [
    'the token of a request, above which the other side has written one by hand that has got its separator',
    written(first, section('s'), request('', '/orders'), accept),
    written(first, section('s'), request('', '/orders'), table('', 'Accept=json', 'Token=new')),
    written(first, section('s'), request('', '/users'), accept, section(''), request('', '/orders'), accept),
    written(
      ...[first, section('s'), request('', '/users'), accept],
      ...[section(''), request('', '/orders'), table('', 'Accept=json', 'Token=new')],
    ),
  ],
  [
    'a new section behind one that has gone, where the editor has left an empty paragraph between the two',
    groups('1', '2'),
    written(groups('1', '2'), '%%EMPTY_LINE%%\n', group('3')),
    first,
    written(first, '%%EMPTY_LINE%%\n', group('3')),
  ],
  [
    'the id of a table that the other side had before it lost it, and not that of a first opening',
    accept,
    opened(accept),
    table('t', 'Accept=json'),
    table('t', 'Accept=json'),
  ],
  [
    'a new table in a section whose separator the other side has replaced',
    written(first, group('2')),
    written(first, group('2'), table('t', 'Accept=json')),
    written(first, section('s3'), request('r2', '2')),
    written(first, section('s3'), request('r2', '2'), table('t', 'Accept=json')),
  ],
  [
    'a long section that has joined the first, which the other has split',
    written('Title\n', accept, long),
    written('Title\n', accept, tables),
    written('Title\n', section('n'), accept, long),
    written('Title\n', tables, section('n'), accept),
  ],
  [
    'a table of which a save made a block',
    written('Words\n', '| a |\n| - |\n'),
    cells('a'),
    written('Words\n', cells('a')),
    cells('a'),
  ],
  [
    'rows of a table of which both saves made a block',
    '| Name |\n| - |\n| left |\n| right |\n',
    cells('Name', 'left', 'r'),
    cells('Name', 'l', 'right'),
    cells('Name', 'l', 'r'),
  ],
  [
    'points of a list that a save has written anew',
    '- a\n- b\n- c\n',
    '* A\n* b\n* c\n',
    '- a\n- b\n- C\n',
    '* A\n* b\n* C\n',
  ],
  [
    'the points of a list that a save has set apart, but for those that the other side has deleted',
    '- a\n- b\n- c\n\n- d\n- e\n',
    '- d\n- E\n',
    '* a\n\n* b\n\n* c\n\n* D\n\n* e\n',
    '* D\n\n* E\n',
  ],
  [
    'a new address in a section that the other has copied, but for a text that has moved',
    written(named('Start'), section(''), plain('/a'), code(...steps)),
    written(named('Start'), section(''), code(...steps), plain('/a'), plain('/a')),
    written(named('Start'), section(''), plain('/b'), code(...steps)),
    written(named('Start'), section(''), code(...steps), plain('/b'), plain('/a')),
  ],
  [
    'a section whose query one changes, while its table stands in others, too',
    written(...['/a', '/b', '/c'].map(plain)),
    written(...['/a?new', '/b'].map(plain)),
    written(plain('/a'), 'A note.\n', plain('/b'), plain('/c')),
    written(plain('/a?new'), 'A note.\n', plain('/b')),
  ],
  [
    'the copies that both have made of a section which one has changed',
    written(section(''), request('r1', '/a')),
    written(section(''), request('r1', '/a'), section(''), request('r2', '/a')),
    written(section(''), request('r1', '/new'), section(''), request('r3', '/a')),
    written(
      ...[section(''), request('r1', '/new')],
      ...[section(''), request('r2', '/a')],
      ...[section(''), request('r3', '/a')],
    ),
  ],
  [
    'a new method in a section, most of which the other side has made one of its own',
    written(login('GET'), lastYear),
    written(login('GET'), named('More'), lastYear),
    written(login('PATCH'), lastYear),
    written(login('PATCH'), named('More'), lastYear),
  ],
  [
    'a heading that moves into a section, and a new note in that, whose copy has the old one',
    written('# Orders\n', section(''), 'All of them.\n', request('r1', '/a'), table('t1', 'a=b')),
    written(section(''), '# Orders\n', 'All of them.\n', request('r1', '/a'), table('t1', 'a=b')),
    written(
      ...['# Orders\n', section(''), 'Only the new.\n', request('r1', '/a'), table('t1', 'a=b')],
      ...[section(''), 'All of them.\n', request('r2', '/a'), table('t2', 'a=b')],
    ),
    written(
      ...[section(''), '# Orders\n', 'Only the new.\n', request('r1', '/a'), table('t1', 'a=b')],
      ...[section(''), 'All of them.\n', request('r2', '/a'), table('t2', 'a=b')],
    ),
  ],
  [
    'an address, where a copy made in another editor has the same ids',
    written(first, table('t', 'a=b')),
    written(group('1', 'new'), table('t', 'a=b')),
    written(first, table('t', 'a=b'), first, table('t', 'a=c')),
    written(group('1', 'new'), table('t', 'a=b'), first, table('t', 'a=c')),
  ],
  [
    'a token, where a copy with the same ids stands above the original',
    ofTeam('1', '/orders'),
    ofTeam('1', '/orders', 'new'),
    written(ofTeam('1', '/users'), ofTeam('1', '/orders')),
    written(ofTeam('1', '/users'), ofTeam('1', '/orders', 'new')),
  ],
  [
    'a token, where a save has left that copy the ids, and given the original others',
    written(first, table('t', 'Token=team')),
    written(first, table('t', 'Token=new')),
    written(group('1', 'copy'), table('t', 'Token=team'), opened(part('1', 'Token=team'))),
    written(group('1', 'copy'), table('t', 'Token=team'), first, table('t', 'Token=new')),
  ],
  [
    'a token of a request below such a copy, where its section has got another id',
    written(section('00000000-0000-8000-8000-s'), request('r', '/orders'), table('t', 'Token=team')),
    written(section('s'), request('r', '/orders'), table('t', 'Token=team'), group('2')),
    written(
      ...[section('00000000-0000-8000-8000-s'), request('r', '/copy'), table('t', 'Token=team')],
      ...[section('00000000-0000-8000-8000-s'), request('r', '/orders'), table('t', 'Token=new')],
    ),
    written(
      ...[section('00000000-0000-8000-8000-s'), request('r', '/copy'), table('t', 'Token=team')],
      ...[section('s'), request('r', '/orders'), table('t', 'Token=new'), group('2')],
    ),
  ],
  [
    'a header of a request without an id, whose address the other side has changed, beside another one that had the same',
    written(atOrder('GET', ...ofAll), atOrder('DELETE', ...ofAll)),
    written(atOrder('GET', ...ofAll), atOrder('DELETE', ...ofAll, 'Key=admin')),
    written(
      atOrder('GET', 'Token=that of the team'),
      atOrder('DELETE', ...ofAll).replace('/orders', '/v2/orders'),
    ),
    written(
      atOrder('GET', 'Token=that of the team'),
      atOrder('DELETE', ...ofAll, 'Key=admin').replace('/orders', '/v2/orders'),
    ),
  ],
  [
    'a header of a request whose id is in place, whose address the other side has changed, beside another one that had the same',
    ...([
      [[], [], ''],
      [[], ['Key=admin'], ''],
      [['Trace=1'], [], '/admin'],
      [['Trace=1'], ['Key=admin'], '/admin'],
    ].map(([ofGet = [], ofDelete = [], start]) =>
      opened(
        written(atOrder('GET', ...ofAll), atOrder('DELETE', ...ofAll)),
        written(
          atOrder('GET', ...ofAll, ...ofGet),
          atOrder('DELETE', ...ofAll, ...ofDelete).replace('/orders', `${start}/orders`),
        ),
      ),
    ) as [string, string, string, string]),
  ],
  [
    'a header of a request without an id that has lost another one, above a copy of it with another address',
    atOrder('GET', ...ofAll),
    atOrder('GET', ...ofAll, 'a=b'),
    written(
      atOrder('GET', 'Token=that of the team'),
      atOrder('GET', ...ofAll).replace('/orders', '/v2/orders'),
    ),
    written(
      atOrder('GET', 'Token=that of the team', 'a=b'),
      atOrder('GET', ...ofAll).replace('/orders', '/v2/orders'),
    ),
  ],
  [
    'a method and a header of a request with another query, above which a text editor has put a copy with its ids',
    listUsers('List', ''),
    listUsers('List', '', 'a=b').replace('GET', 'POST'),
    written(listUsers('Search', '/search'), listUsers('List', '?limit=50')),
    written(listUsers('Search', '/search'), listUsers('List', '?limit=50', 'a=b').replace('GET', 'POST')),
  ],
  [
    'a header of such a request, where the copy above it differs by its name and its query',
    listUsers('List', ''),
    listUsers('List', '', 'a=b'),
    written(listUsers('Active', '?active=1'), listUsers('List', '?limit=50')),
    written(listUsers('Active', '?active=1'), listUsers('List', '?limit=50', 'a=b')),
  ],
  [
    'a method, where the other side has written the document without its ids',
    written(request('r1', '/a'), request('r2', '/b')),
    written(request('r1', '/a', 'PUT'), request('r2', '/b')),
    written(request('', '/a'), request('', '/b')),
    written(request('r1', '/a', 'PUT'), request('r2', '/b')),
  ],
  [
    'a word of a paragraph that the other side has written as markdown, without its id',
    written(first, words('w', 'One two three four')),
    written(first, words('w', 'One two three 4')),
    written(first, 'One two three four\n'),
    written(first, words('w', 'One two three 4')),
  ],
  [
    'rows of a table to which two first saves have given two ids',
    table('10000000-0000-8000-8000-000000000000', 'a=b', 'c=d'),
    table('20000000-0000-8000-8000-000000000000', 'a=new', 'c=d'),
    table('10000000-0000-8000-8000-000000000000', 'a=b', 'c=new'),
    table('20000000-0000-8000-8000-000000000000', 'a=new', 'c=new'),
  ],
  [
    'the token of a request, where the other side has added one with the same headers above it, each in its first save',
    ofTeam('', 'orders'),
    ofTeam('1', 'orders', 'new'),
    written(ofTeam('1', 'orders/7'), ofTeam('2', 'orders')),
    written(ofTeam('1', 'orders/7'), ofTeam('1', 'orders', 'new')),
  ],
  [
    'a request, below one with the same headers that was written by hand after the first save',
    ofTeam('', '/orders'),
    written(ofTeam('', '/users'), opened(ofTeam('', '/orders')).replace('GET', 'PUT').replace('team', 'new')),
    opened(ofTeam('', '/orders')),
    written(ofTeam('', '/users'), opened(ofTeam('', '/orders')).replace('GET', 'PUT').replace('team', 'new')),
  ],
  [
    'two headers of a request, each changed by one side, above which one has put another request by hand',
    part('/orders', 'Token=team', 'Accept=json', 'Client=team'),
    part('/orders', 'Token=team', 'Accept=json', 'Client=new'),
    written(
      part('/payments', 'Token=team', 'Accept=json', 'Client=team'),
      part('/orders', 'Token=new', 'Accept=json', 'Client=team'),
    ),
    written(
      part('/payments', 'Token=team', 'Accept=json', 'Client=team'),
      part('/orders', 'Token=new', 'Accept=json', 'Client=new'),
    ),
  ],
  [
    'the token of a request whose table has a random id, while a new one has got the id that it had',
    ofTeam('', 'orders'),
    ofTeam('1', 'orders', 'new'),
    written(ofTeam('1', 'orders').replace('8000-8000-t1', '4000-8000-t'), ofTeam('1', 'users')),
    written(ofTeam('1', 'orders', 'new').replace('8000-8000-t1', '4000-8000-t'), ofTeam('1', 'users')),
  ],
  [
    'the token of a request, where the other side has put a copy with another name above it',
    written(named('Login'), request('', '/login'), accept),
    written(named('Login'), request('', '/login'), table('', 'Accept=json', 'Token=new')),
    written(...['Admin', 'Login'].map((name) => written(named(name), request('', '/login'), accept))),
    written(
      ...[named('Admin'), request('', '/login'), accept],
      ...[named('Login'), request('', '/login'), table('', 'Accept=json', 'Token=new')],
    ),
  ],
  [
    'a row for a request with another address, below a new one with its name and headers',
    written(named('Orders'), request('', '/orders/7'), accept),
    written(named('Orders'), request('', '/orders/7'), table('', 'Accept=json', 'a=b')),
    written(...['/users/1', '/orders/8'].map((url) => written(named('Orders'), request('', url), accept))),
    written(
      ...[named('Orders'), request('', '/users/1'), accept],
      ...[named('Orders'), request('', '/orders/8'), table('', 'Accept=json', 'a=b')],
    ),
  ],
  [
    'a row for a section whose name and address the other side has changed, but for a note',
    login('GET', accept),
    login('GET', table('', 'Accept=json', 'a=b')),
    written(named('Sign in'), request('', '/session'), 'A note.\n', accept),
    written(named('Sign in'), request('', '/session'), 'A note.\n', table('', 'Accept=json', 'a=b')),
  ],
  [
    'a method for a request that the other side has taken out of a section that it has replaced',
    login('GET').replace('A note.\n', ''),
    login('DELETE').replace('A note.\n', ''),
    written(request('', '/login'), named('Orders'), request('', '/orders'), code(...steps)),
    written(request('', '/login', 'DELETE'), named('Orders'), request('', '/orders'), code(...steps)),
  ],
  [
    'two of many equal notes, of which each side has changed another',
    written(...Array.from({ length: 6 }, () => answers)),
    written(...Array.from({ length: 6 }, (_, place) => (place === 1 ? 'Mine\n' : answers))),
    written(...Array.from({ length: 6 }, (_, place) => (place === 4 ? 'Yours\n' : answers))),
    written(answers, 'Mine\n', answers, answers, 'Yours\n', answers),
  ],
  [
    'what both have added once',
    first,
    written(first, 'A note.\n'),
    written(first, 'A note.\n'),
    written(first, 'A note.\n'),
  ],
  [
    'a new token for a request that has lost its ids, beside one that has its own',
    written(ofTeam('1', '/users'), ofTeam('2', '/orders')),
    written(ofTeam('1', '/users'), ofTeam('2', '/orders', 'new')),
    written(ofTeam('1', '/users'), ofTeam('', '/orders')),
    written(ofTeam('1', '/users'), ofTeam('2', '/orders', 'new')),
  ],
  [
    'a new request without the ids of the one that it has replaced',
    written(ofTeam('1', '/users'), ofTeam('2', '/orders')),
    written(ofTeam('1', '/users', 'new'), ofTeam('2', '/orders')),
    written(ofTeam('1', '/users'), ofTeam('', '/items')),
    written(ofTeam('1', '/users', 'new'), ofTeam('', '/items')),
  ],
  [
    'a row for a request whose ids a merge of lines by git has given to a new one above it',
    written(group('1', '/orders'), accept),
    written(group('1', '/orders'), table('', 'Accept=json', 'a=b')),
    written(group('1', '/items'), accept, plain('/orders')),
    written(group('1', '/items'), accept, part('/orders', 'Accept=json', 'a=b')),
  ],
  [
    'a table of a new request without the id of one that has gone',
    written(ofTeam('1', '/users'), label(1, 'Orders'), request('r', '/orders'), status('t')),
    written('A note.\n', ofTeam('1', '/users'), label(1, 'Orders'), request('r', '/orders'), status('t')),
    written(ofTeam('', '/items'), status('')),
    written('A note.\n', ofTeam('', '/items'), status('')),
  ],
  [
    'a request that has lost its ids, and got the headers of one that has gone',
    written(ofTeam('1', '/users/all'), ofTeam('2', '/orders/new', 'own')),
    ofTeam('2', '/orders/new', 'own'),
    ofTeam('', '/orders/all'),
    ofTeam('', '/orders/all'),
  ],
  [
    'a new token for a request that has the same id on both sides, above a new one with its headers',
    ofTeam('', '/orders'),
    ofTeam('1', '/orders').replace('Accept', 'accept'),
    written(ofTeam('1', '/orders', 'the new one of this year'), ofTeam('', '/order')),
    written(
      ofTeam('1', '/orders', 'the new one of this year').replace('Accept', 'accept'),
      ofTeam('', '/order'),
    ),
  ],
  [
    'a new token for a request that has another query and other ids, which are of a first save, too',
    ofTeam('1', '/orders'),
    ofTeam('1', '/orders', 'new'),
    ofTeam('2', '/orders?page=2'),
    ofTeam('2', '/orders?page=2', 'new').replace('-t2', '-t1'),
  ],
  [
    'two new requests with the same headers, each in its first save',
    first,
    written(first, ofTeam('1', 'orders')),
    written(first, ofTeam('1', 'users')),
    written(first, ofTeam('1', 'orders'), ofTeam('1', 'users')),
  ],
  [
    'a new name for a row whose value a save has put in quotes',
    table('t', 'page=1', 'limit=10'),
    table('t', 'start=1', 'limit=10'),
    table('t', 'page="1"', 'limit="20"'),
    table('t', 'start=1', 'limit="20"'),
  ],
  [
    'a new line each, far apart among lines that stand several times',
    code(...steps, ...steps, ...steps),
    code(...steps, 'log(ours);', ...steps, ...steps),
    code(...steps, ...steps, 'log(theirs);', ...steps),
    code(...steps, 'log(ours);', ...steps, 'log(theirs);', ...steps),
  ],
])('a merge keeps %s', (_name, ...texts) => {
  // Runs each case a second time with carriage returns in all four texts, the expected one
  // included. A merge that put a bare line feed between two blocks would pass the first round and
  // fail the second.
  for (const lineEnd of ['\n', '\r\n']) {
    const [base, ours, theirs, merged] = texts.map((text) => text.replaceAll('\n', lineEnd)) as typeof texts;
    expect(mergeDocuments({ base, ours, theirs }, labels)).toEqual({ text: merged, conflicts: 0 });
  }
});

// The section of /users has gone from the start, and one called Upload has come at the end. Being
// left over on either side is all that links the two, and that must not make one a version of the
// other. The two sections between them are unchanged, but share separator and headers with the one
// that has gone.
test('a new request is no later version of one that has gone from another place', () => {
  const kept = written(plain('/orders'), plain('/items'));
  const added = written(named('Upload'), request('', '/files', 'PUT'), scope);
  const [olds, news] = pairBlocks(written(plain('/users'), kept), written(kept, added));
  const known = new Set(olds.map(({ key }) => key));
  // Blocks of the new text whose key no old block has are the new ones. These must be the three of
  // Upload, in their order: a missing one would have taken the key of an old block, and one too
  // many would be an unchanged block without its partner. The texts come without their last line
  // end, so it is added before comparing.
  expect(news.filter(({ key }) => !known.has(key)).map(({ text }) => `${text}\n`)).toEqual([
    named('Upload'),
    request('', '/files', 'PUT'),
    scope,
  ]);
});

/**
 * JSON can stand where YAML is expected, so a block may hold its whole content in one line. Ids
 * and address come from one name as in `group`, but there is no line that begins with `type:`, so
 * nothing may depend on finding one.
 */
const inJson = (url: string) =>
  [
    { type: 'request-separator', attrs: { uid: `s${url}` } },
    { type: 'request', attrs: { uid: `r${url}` }, content: [{ type: 'url', content: url }] },
  ]
    .map((node) => `\`\`\`pelm\n---\n${JSON.stringify(node)}\n---\n\`\`\`\n`)
    .join('\n');
/**
 * Versions of this paragraph differ in their first word alone: The, My or Your. A copy in section
 * c or d is as close to the base as the changed paragraph itself, so the id of the section has to
 * tell which of them is the later version.
 */
const garden = (uid: string, whose: string) =>
  written(section(uid), `${whose} pears and the plums of the garden\n`);
/**
 * The notes of two such sections differ in one word. Where 'orders' has given way to 'items', that
 * likeness must not turn the new section into a version of the old one: the case with a new table
 * expects both to be there after choosing the incoming side.
 */
const seePage = (name: string) =>
  written(named(name), request('', `/${name}`), `See the page about ${name}.\n`);

// Here the two sides have done things that don't go together, so a merge has to ask. The last two
// texts are what remains after choosing the current or the incoming side everywhere. Left out or
// `undefined`, they are ours and theirs as they were. In 'a renamed row that gets another value',
// the current choice gives page=2 and size=10: the new page number is in dispute with nobody and
// comes along with either choice.
test.each<[name: string, base: string, ours: string, theirs: string, current?: string, incoming?: string]>([
  ['two versions of a row', table('t', 'a=b'), table('t', 'a=c'), table('t', 'a=d')],
  [
    'a renamed row that gets another value',
    table('t', 'page=1', 'limit=10'),
    table('t', 'page=1', 'size=10'),
    table('t', 'page=2', 'limit=50'),
    table('t', 'page=2', 'size=10'),
  ],
  [
    'two versions of a paragraph that one has moved',
    written(words('a', 'Old'), 'Pears\n'),
    written('Pears\n', words('a', 'Other')),
    written(words('a', 'Edited'), 'Pears\n'),
    undefined,
    written('Pears\n', words('a', 'Edited')),
  ],
  [
    'a line that one has moved and the other deleted',
    code(...steps),
    code(...steps.slice(1), 'connect();'),
    code(...steps.slice(1)),
  ],
  [
    'a new line in one of two equal parts of a text, where the other side has left only one',
    code(...steps, ...steps),
    code(...steps),
    code('connect();', 'log();', ...steps.slice(1), ...steps),
  ],
  [
    'a property that both have added to one object, each at another place',
    json('"a": 1,', '"b": 2,', '"c": 3'),
    json('"limit": 10,', '"a": 1,', '"b": 2,', '"c": 3'),
    json('"a": 1,', '"b": 2,', '"limit": 50,', '"c": 3'),
  ],
  [
    'a line that both have added, each at another place',
    code(...steps),
    code('log();', ...steps),
    code(...steps, 'log();'),
  ],
  ['a changed block that has gone', first, section('s1'), group('1', 'b')],
  [
    'a property that has gone, but on the other side has moved with another value',
    json('  "a": 1,', '  "b": 2,', '  "c": 3', '}'),
    json('  "b": 2,', '  "c": 3', '}'),
    json('  "b": 2,', '  "c": 3,', '  "a": 4', '}'),
  ],
  [
    'a changed section that has gone, about which earlier ancestors disagree',
    written(first, '<<<<<<<<< one\n=========\n', group('2', 'new'), '>>>>>>>>> other\n'),
    first,
    written(first, group('2', 'new')),
  ],
  [
    'a point of a list that a save has made a block',
    '* the pears\n* the plums\n',
    listBlock(['the pears', 'ripe'], ['the plums']),
    '* all pears\n* the plums\n',
    undefined,
    listBlock(['all pears'], ['the plums']),
  ],
  ['a new table in a section that has gone', groups('1', '2'), first, written(groups('1', '2'), accept)],
  [
    'a new table in a section of JSON that has gone',
    written(...['1', '2', '3'].map(inJson)),
    written(...['1', '3'].map(inJson)),
    written(inJson('1'), inJson('2'), accept, inJson('3')),
  ],
  [
    'a new table in a section that has given way to one with a similar note',
    written(seePage('login'), seePage('orders')),
    written(seePage('login'), seePage('items')),
    written(seePage('login'), seePage('orders'), accept),
    undefined,
    written(...['login', 'items', 'orders'].map(seePage), accept),
  ],
  [
    'a table that was moved into a section that has given way to one at the end',
    written(seePage('orders'), named('Users'), users, accept),
    written(named('Users'), users, accept, seePage('items')),
    written(seePage('orders'), accept, named('Users'), users),
    undefined,
    written(seePage('orders'), accept, named('Users'), users, seePage('items')),
  ],
  [
    'a paragraph that was edited in its first save, in a section that has gone',
    written(section('s1'), 'Words\n', request('r1'), group('2'), section('s3')),
    written(section('s3'), group('2')),
    written(section('s1'), words('p', 'Edited words'), request('r1'), group('2'), section('s3')),
    undefined,
    written(section('s1'), words('p', 'Edited words'), request('r1'), section('s3'), group('2')),
  ],
  [
    'two addresses of a section that both have moved',
    groups('1', '2', '3', '4'),
    written(groups('2', '3', '4'), group('1', 'a')),
    written(group('2'), group('1', 'b'), groups('3', '4')),
    undefined,
    written(groups('2', '3', '4'), group('1', 'b')),
  ],
  [
    'a changed section that has gone, beside one that has been replaced',
    groups('1', '2', '3'),
    groups('2', '3'),
    written(group('1', 'new'), groups('4', '3')),
    groups('4', '3'),
  ],
  [
    'a new name for a section that has gone, while a window has made a request with the same headers',
    written(ofTeam('1', '/orders'), ofTeam('2', '/users')),
    written(ofTeam('2', '/users'), inWindow('3', '/items')),
    written(ofTeam('1', '/orders').replace('attrs:', 'attrs:\n  label: Orders'), ofTeam('2', '/users')),
    undefined,
    written(
      ofTeam('1', '/orders').replace('attrs:', 'attrs:\n  label: Orders'),
      ...[ofTeam('2', '/users'), inWindow('3', '/items')],
    ),
  ],
  [
    'a request of a collection that both have imported, and one has changed',
    '',
    written(group('1', '/orders'), group('2', '/users')),
    written(group('3', '/orders'), section('s4'), request('r4', '/users', 'PUT')),
    undefined,
    written(group('1', '/orders'), section('s2'), request('r4', '/users', 'PUT')),
  ],
  [
    'two new documents with a section in common',
    '',
    written('Ours\n', first, group('2'), accept),
    written('Theirs\n', group('1', 'new'), group('2')),
  ],
  [
    'a changed request without an id, whose section has gone',
    written(orders, section(''), users),
    written(request('', '/orders', 'DELETE'), section(''), users),
    users,
  ],
  [
    'a changed request in the first section, which has gone with the next separator',
    written(request('r1'), group('2')),
    written(request('r1', '1', 'DELETE'), group('2')),
    request('r2', '2'),
    written(request('r1', '1', 'DELETE'), section(''), request('r2', '2')),
  ],
  [
    'a new name for the first separator, which has gone with the request above it',
    written(request('r1'), label(1, 'Old'), request('r2')),
    request('r2'),
    written(request('r1'), label(1, 'New'), request('r2')),
    undefined,
    written(label(1, 'New'), request('r2')),
  ],
  [
    'a changed request without an id, which has been replaced',
    request('', '/customers/7'),
    request('', '/customers/7', 'DELETE'),
    orders,
  ],
  [
    'a rewritten heading that has moved into a new section',
    written('# Title\n', section(''), orders),
    written(section(''), users, '# Title\n', accept),
    written('New words\n', section(''), request('', '/orders', 'DELETE')),
  ],
  [
    'the query and the method of a request, in a section without a name',
    written(users, section(''), orders, 'See the page about orders.\n'),
    written(users, section(''), request('', '/orders?id=7'), 'See the page about items.\n'),
    written(users, section(''), request('', '/orders', 'DELETE'), 'See the page about orders.\n'),
    undefined,
    written(users, section(''), request('', '/orders', 'DELETE'), 'See the page about items.\n'),
  ],
  [
    'two versions of a paragraph, each with a copy of its section',
    garden('s', 'The'),
    written(garden('s', 'My'), garden('c', 'My')),
    written(garden('s', 'Your'), garden('d', 'Your')),
    written(garden('s', 'My'), garden('c', 'My'), garden('d', 'Your')),
    written(garden('s', 'Your'), garden('c', 'My'), garden('d', 'Your')),
  ],
  [
    'a new token for a request that stands twice on the other side, each time with another address',
    ofTeam('', '/orders'),
    ofTeam('', '/orders', 'new'),
    written(ofTeam('', '/users'), ofTeam('', '/items')),
    written(ofTeam('', '/orders', 'new'), ofTeam('', '/items')),
  ],
  [
    'a row for a request that the other side has replaced by one with another name and the same headers',
    login('GET', accept),
    written(named('Orders'), request('', '/orders'), accept),
    login('GET', table('', 'Accept=json', 'a=b')),
    undefined,
    written(named('Orders'), request('', '/orders'), accept, login('GET', table('', 'Accept=json', 'a=b'))),
  ],
  [
    'a row for a request that the other side has replaced by one of its name, each with ids of a first save',
    ofTeam('1', '/orders'),
    ofTeam('1', '/orders', 'new'),
    ofTeam('2', '/users'),
  ],
  [
    'a row for a request that has been replaced by one of its name, with the table of another that has gone',
    written(named('Orders'), request('', '/orders'), accept, named('Items'), request('', '/items'), scope),
    written(
      ...[named('Orders'), request('', '/orders'), table('', 'Accept=json', 'a=b')],
      ...[named('Items'), request('', '/items'), scope],
    ),
    written(named('Orders'), request('', '/users'), scope),
    written(named('Orders'), request('', '/orders'), table('', 'Accept=json', 'a=b')),
  ],
  [
    'a new token for a request that the other side has replaced, both without a name',
    ofTeam('', '/orders/7'),
    ofTeam('', '/orders/7', 'new'),
    ofTeam('', '/orders/search'),
  ],
  [
    'two long addresses of a request without a name, which each has put beside a new one',
    ofTeam('', '/customers/7/orders/latest'),
    written(ofTeam('1', '/customers/7/orders/open'), ofTeam('1', '/ours')),
    written(ofTeam('2', '/theirs'), ofTeam('2', '/customers/7/orders/new')),
    written(ofTeam('1', '/customers/7/orders/open'), ofTeam('1', '/ours'), ofTeam('2', '/theirs')),
    written(ofTeam('1', '/ours'), ofTeam('2', '/theirs'), ofTeam('2', '/customers/7/orders/new')),
  ],
  [
    'an address of a request without a name that has another method and token, below a new one with its headers',
    ofTeam('', '/orders/7/items'),
    ofTeam('1', '/orders/7/open'),
    written(ofTeam('2', '/users/1'), ofTeam('3', '/orders/7/items', 'new').replace('GET', 'PATCH')),
    written(ofTeam('1', '/orders/7/open'), ofTeam('2', '/users/1')),
  ],
  [
    'two addresses of a request without a name, below a new one with the same end',
    ofTeam('', '/orders/7/items'),
    ofTeam('1', '/orders/7/open'),
    written(ofTeam('2', '/orders/8/items'), ofTeam('3', '/orders/7/new')),
    written(ofTeam('1', '/orders/7/open'), ofTeam('2', '/orders/8/items')),
  ],
  [
    'a new token for a request that had no id, and has given way to one that was made in a window',
    ofTeam('', '/orders'),
    ofTeam('', '/orders', 'new'),
    inWindow('1', '/orders/7'),
  ],
  [
    'a row for a request that has given way to a copy with its name, which was made in a window',
    written(named('Orders'), request('', '/orders/7'), accept),
    written(named('Orders'), request('', '/orders/7'), table('', 'Accept=json', 'a=b')),
    written(label(3, 'Orders'), request('r', '/orders/8'), table('t', 'Accept=json')),
  ],
  [
    'the method of a request that has moved up, while another one has taken its section',
    written(named('A'), request('', '/orders')),
    written(named('A'), request('', '/orders', 'PUT')),
    written(request('', '/orders'), named('A'), request('', '/users')),
  ],
  [
    'a changed token of a request that has gone, while another one has got the same headers',
    written(part('/orders', 'Token=team'), section(''), users),
    part('/users', 'Token=team'),
    written(part('/orders', 'Token=new'), section(''), users),
    undefined,
    written(part('/orders', 'Token=new'), part('/users', 'Token=team')),
  ],
  [
    'a changed table that has gone, beside a new one that says what it said',
    table('t', 'Accept=json'),
    written(request('r'), accept),
    table('t', 'Accept=json', 'a=b'),
    undefined,
    written(request('r'), accept, table('t', 'Accept=json', 'a=b')),
  ],
  [
    'a row for a table that has moved to another section, with another name in its only row',
    written(groups('1', '2'), accept),
    written(groups('1', '2'), table('', 'Accept=json', 'a=b')),
    written(first, table('', 'Content=json'), group('2')),
  ],
  [
    'a paragraph whose section has joined one that has gone',
    written(section('a'), accept, section('b'), 'Words\n'),
    written(section('b'), 'Words\n'),
    written(section('a'), 'Words\n', accept),
  ],
  [
    'a heading that moves in a section that has gone',
    written(section('s'), '# Title\n', request('r')),
    written(section('s'), request('r'), '# Title\n'),
    '',
  ],
])('users decide about %s', (_name, base, ours, theirs, current = ours, incoming = theirs) => {
  // If no merge comes back, the defaults turn that into zero conflicts, and the next check fails.
  const { text = '', conflicts = 0 } = mergeDocuments({ base, ours, theirs }, labels) ?? {};
  expect(conflicts).toBeGreaterThan(0);
  // Each conflict that was counted must be found again in the text, because the choices below are
  // applied to the text and know nothing else of the merge.
  expect(findConflicts(text)).toHaveLength(conflicts);
  const choices = (['current', 'incoming'] as const).map((choice) => applyChoiceToAll(text, choice));
  // Spaces and line ends at both ends don't count, since a choice may take away the first or the
  // last block. What stands between is compared in full, so the blocks outside the conflicts are
  // checked with both choices.
  expect(choices.map((choice) => choice.trim())).toEqual([current.trim(), incoming.trim()]);
});

// Both sides add a paragraph and leave out the line end behind it, though the base ends with one.
// The merge has to put an empty line between the two paragraphs, with carriage returns like the
// rest, and must not add a line end after the last one.
test('line ends stay as they are in what both versions keep', () => {
  const [base, ours, theirs] = ['a\r\n', 'a\r\n\r\nours', 'a\r\n\r\ntheirs'];
  expect(mergeDocuments({ base, ours, theirs }, labels)?.text).toBe('a\r\n\r\nours\r\n\r\ntheirs');
});

/**
 * The folder is empty text until `beforeAll` has run. `mergeByGit` can therefore be called inside
 * a test, but not while the cases are being put together, when its files would land in the working
 * directory.
 */
let folder = '';
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'pelmor-merges-'));
});
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * Gives back what git makes of the three texts, conflicts included. Each call writes over the
 * files of the one before, which works because `spawnSync` waits until git is done.
 */
function mergeByGit(base: string, ours: string, theirs: string, ...options: string[]): string {
  // The order of these names is the order of the arguments: git expects the current file, then the
  // base, then the other one.
  const paths = Object.entries({ ours, base, theirs }).map(([name, text]) => {
    writeFileSync(join(folder, name), text);
    return join(folder, name);
  });
  // With `-p`, git prints the result and leaves the file of ours as it is. Its exit status is not
  // zero if there are conflicts, but `spawnSync` doesn't throw for that, so such a text comes back
  // like any other. The encoding makes it a string instead of a buffer.
  return spawnSync('git', ['merge-file', '-p', ...options, ...paths], { encoding: 'utf8' }).stdout;
}

// `mergeDocuments` merges these three texts without a conflict in the case 'new sections with the
// same table'. Here git was first and has left its marks in the text. `shownConflicts` must turn
// them into one conflict of whole blocks, but keep its hands off as soon as somebody has begun to
// edit.
test("git's merge of lines is shown as a merge by blocks, until somebody settles it", () => {
  // Both sides add a section at the same place, and the two share most of their lines, the whole
  // table among them. A merge by lines can therefore cut through the middle of a block.
  const [base, ours, theirs] = [
    first,
    written(first, group('2'), accept),
    written(first, group('3'), accept),
  ];
  const both = written(first, group('2'), accept, group('3'), accept);
  // With `--diff3`, git also writes the lines of the base into a conflict. What is shown must pass
  // the same checks either way.
  for (const options of [[], ['--diff3']]) {
    const left = mergeByGit(base, ours, theirs, ...options);
    // `left` goes in twice, as the text in hand and as what git has left. Comparing the two can
    // tell whether anybody has changed the text since.
    const versions = { base, ours, theirs, left };
    const shown = shownConflicts(left, versions);
    expect(findConflicts(shown)).toHaveLength(1);
    // Keeping both sides gives two complete sections, each with its own table, which works only if
    // no block was cut in two.
    expect(resolveAllKeepBoth(shown)).toEqual({ content: both, skipped: 0 });
    // Other line ends alone don't count as an edit, although `versions` still has the old ones.
    // The conflict is shown as before, with the line ends of the text in hand.
    expect(shownConflicts(left.replaceAll('\n', '\r\n'), versions)).toBe(shown.replaceAll('\n', '\r\n'));
    // The first GET belongs to the request in `first`, which is the same on both sides and stands
    // above the conflict. So even an edit outside the marks counts as a beginning.
    const begun = left.replace('GET', 'PUT');
    // The text has to come back unchanged with the marks of git in it, or the user's edit could
    // get lost.
    expect(shownConflicts(begun, versions)).toBe(begun);
  }
});

// Each side has put its own copy below the same section. Git sees two versions of the same lines,
// but as blocks they are two additions, so both stay, ours first, and nobody is asked.
test('a merge of lines asks for no choice between two copies that both have added', () => {
  // Replaces the first 'Login', which is the name. The address has a small letter and stays, so
  // the two copies differ in one line.
  const copy = (name: string) => login('GET').replace('Login', name);
  const base = login('GET');
  const [ours, theirs] = [written(base, copy('Mine')), written(base, copy('Theirs'))];
  const left = mergeByGit(base, ours, theirs);
  // Makes sure that git does find a conflict here. Without one, the check below would say nothing
  // about how conflicts are shown.
  expect(left).toContain('<<<<<<<');
  const shown = shownConflicts(left, { base, ours, theirs, left });
  expect(shown).toBe(written(ours, copy('Theirs')));
});
