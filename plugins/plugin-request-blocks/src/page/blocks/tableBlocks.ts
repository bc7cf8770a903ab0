/*
 * Defines the six table blocks of a request. Each one spreads the part that `table` builds, with
 * the node, the slash command and the row count, and adds its own columns, help and suggestions.
 * Only the path table looks at the rest of its section: `pathRows` fills it from the address when
 * it is created, and `pathNotice` compares its rows with that address. Both find the address with
 * `addressOf`.
 */
import type { BlockDefinition, BlockKit } from '@pelmor/sdk/ui';
import type { Node } from '@tiptap/pm/model';
import { assertionSuggestions, headerSuggestions, optionSuggestions } from './cellSuggestions';

/**
 * Belongs in the help of the tables whose columns have `required`: headers, query and cookies.
 */
const switches =
  "A row that is switched off isn't sent. One that isn't required is left out when a variable in it has no value.";

/**
 * Looks one level down, among the children of the section's nodes, and goes by the field's role
 * and not by a node name. The first match counts; without one the address is an empty string.
 */
function addressOf(section: readonly Node[]): string {
  const fields = section.flatMap(({ children }) => children);
  return fields.find(({ type }) => type.spec.field?.role === 'address')?.textContent ?? '';
}

/** A row for each `{name}` of the section's address. */
function pathRows(section: readonly Node[]): string[][] {
  // The first alternative consumes a `{{variable}}` whole and captures nothing, so that its inner
  // braces aren't taken for a place; `name ?? []` then drops it. `{{host}}/orders/{id}` gives just
  // `id`.
  const names = [...addressOf(section).matchAll(/\{\{.*?\}\}|\{([^{}/]+)\}/g)].flatMap(
    ([, name]) => name ?? [],
  );
  // A place that occurs twice in the address gets one row, at its first position.
  return [...new Set(names)].map((name) => [name, '']);
}

const labels = ['Key', 'Value', 'Description'];

/** Names a row that changes nothing. Other tools write `:name`, which is sent as it stands. */
function pathNotice(block: Node, section: readonly Node[]): string | undefined {
  const address = addressOf(section);
  // For the name `id`, `{{host}}/orders/:id` is reported although it has a variable, because `:id`
  // stands there in plain sight; `{{host}}/orders` is not. A name that itself holds a variable
  // can't be compared yet and is passed over.
  const isUnmatched = (name: string) =>
    name !== '' &&
    !name.includes('{{') &&
    !address.includes(`{${name}}`) &&
    // A variable of the address may bring the place.
    (address.includes(`:${name}`) || !address.includes('{{'));
  // The block wraps the table, so the rows are the children of its first child. Rows that are
  // switched off don't count.
  const rows = block.firstChild?.children.filter(({ attrs }) => !attrs.disabled) ?? [];
  const name = rows.map((row) => row.firstChild?.textContent.trim() ?? '').find(isUnmatched);
  // Without an address each plain name would be unmatched, so nothing is said until there is one.
  // Of several unmatched names only the first is reported.
  if (!address || name === undefined) return undefined;
  return `"${name}" matches nothing in the address. Write {${name}} there, as in /orders/{id}.`;
}

export function tableBlocks(kit: BlockKit): BlockDefinition[] {
  // The node and the content that the slash command inserts must have the same type name, so both
  // take it from `name`. `rows` runs when the command creates the block; without it the table is
  // created with no rows given.
  const table = (word: string, aliases: string[] = [], rows?: typeof pathRows) => {
    const name = `${word}-table`;
    return {
      node: kit.node({ name, content: 'table' }),
      slash: { word, aliases, create: (section) => ({ type: name, content: [kit.table(rows?.(section))] }) },
      outline: { getRowCount: (_attributes, _count, _text, block) => block.firstChild?.childCount },
    } satisfies Partial<BlockDefinition>;
  };
  return [
    {
      ...table('headers'),
      columns: { labels, required: true },
      label: 'Headers',
      icon: 'List',
      suggestions: headerSuggestions,
      help: {
        text: ['The headers of the request. Of two rows with one name, the later is sent.', switches],
        example: 'Accept      application/json\nX-Shop-Id   {{shopId}}',
      },
    },
    {
      ...table('query', ['params']),
      columns: { labels, required: true },
      label: 'Query Parameters',
      icon: 'Search',
      help: {
        text: [
          'Added to the address, behind its own parameters. Write them plainly: they are encoded for you.',
          switches,
        ],
        example: 'state   pending\npage    {{page}}',
      },
    },
    {
      ...table('path', ['params'], pathRows),
      columns: { labels },
      label: 'Path Parameters',
      icon: 'Route',
      notice: pathNotice,
      help: {
        text: ['Each value takes the place of its `{name}` in the address, such as `/orders/{id}`.'],
        example: 'id   {{orderId}}',
      },
    },
    {
      ...table('cookies'),
      columns: { labels: ['Key', 'Value'], required: true },
      label: 'Cookies',
      icon: 'Cookie',
      help: {
        text: [
          'Sent together in one `Cookie` header.',
          'To send a cookie that a login has set, capture it there: `/runtime-variables` with the key `sid` and the value `{{$res.headers.set-cookie.sid.value}}`.',
          switches,
        ],
        example: 'sid   {{process.sid}}',
      },
    },
    {
      ...table('options', ['redirects']),
      columns: { labels },
      label: 'Options',
      icon: 'SlidersHorizontal',
      suggestions: optionSuggestions,
      help: {
        text: [
          'How this request is sent. With `follow_redirects` set to `false`, a redirect is shown and not followed.',
        ],
        example: 'follow_redirects   false',
      },
    },
    {
      ...table('assertions', ['tests', 'checks']),
      columns: { labels: ['Value', 'Must be'] },
      label: 'Assertions',
      icon: 'ListChecks',
      suggestions: assertionSuggestions,
      help: {
        text: [
          'Checked after each response, also by `pelmor run`. Name a value at the left: `status`, `time`, `size`, `headers.` with a name or `body.` with a path.',
          'At the right stands what it must equal, or one of `!=`, `<`, `<=`, `>`, `>=`, `contains`, `not contains` and `matches` with a value, or `exists` or `not exists`.',
        ],
        example: 'status             201\nbody.items[0].id   exists\ntime               < 500',
      },
    },
  ];
}
