/*
 * Turns the text between a block's fences into a checked node tree. readBlock cuts out the YAML,
 * parses it, removes the empty-line markers, and lets readNode check and convert the nodes from
 * the top down; a flat GraphQL block is split up last. Doubtful input throws instead of being
 * repaired, and the callers decide whether to skip the block or report it. The messages therefore
 * have to make sense to the person who wrote the document.
 */
import type { BlockNode, PelmBlock } from '@pelmor/contract';
import { nameAttributes, readYaml } from '../yaml/readYaml';
import { isMapping } from './isMapping';
import { rowsToTableNode } from './tableRows';

export const emptyLineMarker = '%%EMPTY_LINE%%';

/**
 * Works on parsed values at any depth; keys stay as they are.
 */
function removeMarkers(value: unknown): unknown {
  if (typeof value === 'string') return value.replaceAll(emptyLineMarker, '');
  if (Array.isArray(value)) return value.map(removeMarkers);
  if (!isMapping(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, removeMarkers(item)]));
}

/** Cuts the text between a block's fences into its YAML and what follows that; throws when there is no YAML. */
export function splitBlock(body: string): { yaml: string; rest: string } {
  // Cut out line by line, a body ends with half a line end.
  const text = body.includes('\r') ? body.replace(/\r$/, '').replaceAll('\r\n', '\n') : body;
  // Blank lines may precede the opening ---, and blanks may surround it.
  const header = /^(?:[ \t]*\n)*[ \t]*---[ \t]*(?:\n|$)/.exec(text);
  if (!header) {
    const isConflict = /^<{7}(?: |$)/m.test(text);
    throw new Error(
      isConflict ? 'a merge conflict is not resolved' : 'expected block header to start with ---',
    );
  }
  const start = header[0].length;
  // The search starts one character early, at the header's own line end. In "---\ntype: url\n---"
  // the header takes 4 characters, the line end is found at 13, and `end` is 14. A failed search
  // gives -1 + 1 = 0, which is why 0 means that there is no closing line.
  let end = text.startsWith('---', start) ? start : text.indexOf('\n---', start - 1) + 1;
  // A line such as "---x" doesn't close the header, so the search goes on behind it.
  while (end > 0 && end + 3 < text.length && text[end + 3] !== '\n') end = text.indexOf('\n---', end) + 1;
  if (end <= 0) throw new Error('missing block header closing ---');
  return { yaml: text.slice(start, end), rest: text.slice(end + 4) };
}

/** Older documents hold a GraphQL request's query and address in the attributes of one flat block. */
function upgradeGraphQlQuery(node: PelmBlock): PelmBlock {
  const attrs = node.attrs ?? {};
  const hasChildren = Array.isArray(node.content) ? node.content.length > 0 : Boolean(node.content);
  // A block that already has children is in the newer form and must not be converted again.
  if (node.type !== 'gqlquery' || attrs.body === undefined || hasChildren) return node;
  const { body, operationType, schemaFileName, schemaFilePath, schemaUrl, endpoint, ...kept } = attrs;
  // An empty address gives a `gqlurl` without content rather than one with an empty text.
  const url = typeof endpoint === 'string' && endpoint !== '' ? endpoint : undefined;
  return {
    ...node,
    attrs: kept,
    content: [
      { type: 'gqlurl', ...(url ? { content: [{ type: 'text', text: url }] } : {}) },
      {
        type: 'gqlbody',
        attrs: {
          body: body ?? '',
          operationType: operationType ?? 'query',
          schemaFileName: schemaFileName ?? null,
          schemaFilePath: schemaFilePath ?? null,
          schemaUrl: schemaUrl ?? null,
          ...(attrs.importedFrom === undefined ? {} : { importedFrom: attrs.importedFrom }),
        },
      },
    ],
  };
}

const nodeKeys = new Set(['type', 'attrs', 'content', 'marks', 'text', 'rows']);
const proseTypes = new Set(['paragraph', 'heading', 'blockquote']);
const proseAttributes = new Set(['uid', 'level', 'importedFrom', 'pluginId', 'pluginVersion']);

/** What stands under a mistyped key would be lost with the next save, so such a block counts as unreadable. */
function findUnknownKey(node: Record<string, unknown>): string | undefined {
  const key = Object.keys(node).find(
    (name) => !nodeKeys.has(name) || (name === 'rows' && node.type !== 'table'),
  );
  // Attributes are checked for prose nodes alone; other types may carry any. A null value is let
  // through.
  if (key !== undefined || !proseTypes.has(String(node.type)) || !isMapping(node.attrs)) return key;
  return Object.entries(node.attrs).find(
    ([name, value]) => value !== null && !proseAttributes.has(name),
  )?.[0];
}

/** A row in another form would be read as empty: lost with the next save, and an assertion in it never checked. */
function refuseMistypedRows(rows: unknown): void {
  const form = 'write it as "- row: [name, value]"';
  if (rows === null) return;
  if (!Array.isArray(rows)) throw new Error(`the rows of a table must be a list; for each, ${form}`);
  for (const entry of rows) {
    const key = isMapping(entry) && Object.keys(entry).find((name) => name !== 'row' && name !== 'attrs');
    if (key) throw new Error(`a table row has no "${key}"; ${form}`);
    // An entry is either the list of cells itself or a mapping with `row`. A mapping without `row`
    // gives undefined and is refused, whereas null passes as an empty row.
    const cells = isMapping(entry) ? entry.row : entry;
    if (cells !== null && !Array.isArray(cells))
      throw new Error(`a table row needs a list of cells; ${form}`);
  }
}

function withTextNames(attrs: Record<string, unknown>): Record<string, unknown> {
  // YAML reads an unquoted name like 200 as a number, but a name has to be a text: it becomes
  // "200".
  const numbers = nameAttributes.filter((name) => typeof attrs[name] === 'number');
  if (numbers.length === 0) return attrs;
  return { ...attrs, ...Object.fromEntries(numbers.map((name) => [name, String(attrs[name])])) };
}

/**
 * Checks a node before converting it, then does the same for its children, so one bad node deep
 * inside makes the whole block unreadable.
 */
function readNode(value: unknown, keepsTexts: boolean): PelmBlock {
  if (!isMapping(value) || typeof value.type !== 'string') {
    throw new Error('every node of a block needs a type');
  }
  if (value.attrs !== undefined && value.attrs !== null && !isMapping(value.attrs)) {
    throw new Error('the attributes of a block must be a mapping');
  }
  if (value.type === 'text' && value.text === undefined) throw new Error('a text node needs a text');
  const marks = value.marks ?? [];
  if (!Array.isArray(marks) || !marks.every((mark) => isMapping(mark) && typeof mark.type === 'string')) {
    throw new Error('the marks of a text must be a list, each with a type');
  }
  const unknownKey = findUnknownKey(value);
  if (unknownKey !== undefined) throw new Error(`a ${value.type} has no "${unknownKey}"`);
  if (value.type === 'table' && value.rows !== undefined) {
    // Must come before the conversion, which would otherwise take mistyped rows for empty ones.
    refuseMistypedRows(value.rows);
    return rowsToTableNode(value, (node) => readNode(node, keepsTexts) as BlockNode) as PelmBlock;
  }
  const { content, text, ...rest } = value;
  const node = rest as unknown as PelmBlock;
  if (node.attrs) node.attrs = withTextNames(node.attrs);
  // A number becomes a text, so 0 turns into "0" and survives the filter for empty texts below.
  if (text !== undefined && text !== null) node.text = String(text);
  if (content === undefined || content === null) return node;
  if (!Array.isArray(content)) {
    if (isMapping(content)) throw new Error('the content of a block must be a text or a list');
    // A single value such as 8080 counts as text. Without `keepsTexts`, an empty one leaves the
    // node with no content at all.
    const words = String(content);
    if (keepsTexts) node.content = words;
    else if (words !== '') node.content = [{ type: 'text', text: words }];
    return node;
  }
  // Strings in a list become text nodes even with `keepsTexts`. Empty text nodes are dropped, so
  // the list itself may end up empty.
  node.content = content
    .map((child) => (typeof child === 'string' ? { type: 'text', text: child } : readNode(child, keepsTexts)))
    .filter((child) => child.type !== 'text' || child.text);
  return node;
}

/**
 * Reads the text between a block's fences and throws when it holds no block. `keepsTexts` leaves a `content` that
 * is a text as it is; otherwise it becomes a text node.
 */
export function readBlock(body: string, keepsTexts: boolean): PelmBlock {
  const { yaml } = splitBlock(body);
  const value = readYaml(yaml);
  // Markers go after parsing, so removing them can't change how the YAML is read. Without a
  // marker, the walk through the tree is spared.
  const clean = yaml.includes(emptyLineMarker) ? removeMarkers(value) : value;
  return upgradeGraphQlQuery(readNode(clean, keepsTexts));
}
