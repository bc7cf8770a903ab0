import type { BlockNode, PelmBlock } from '@pelmor/contract';
import { readYaml } from '../yaml/readYaml';
import { isMapping } from './isMapping';
import { rowsToTableNode } from './tableRows';

export const emptyLineMarker = '%%EMPTY_LINE%%';

function removeMarkers(value: unknown): unknown {
  if (typeof value === 'string') return value.replaceAll(emptyLineMarker, '');
  if (Array.isArray(value)) return value.map(removeMarkers);
  if (!isMapping(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, removeMarkers(item)]));
}

function readYamlOf(body: string): unknown {
  const text = body.includes('\r') ? body.replaceAll('\r\n', '\n') : body;
  const header = /^(?:[ \t]*\n)*[ \t]*---[ \t]*(?:\n|$)/.exec(text);
  if (!header) throw new Error('expected block header to start with ---');
  const closing = /(?<=\n)---(?:\n|$)/g;
  closing.lastIndex = header[0].length;
  const end = closing.exec(text)?.index;
  if (end === undefined) throw new Error('missing block header closing ---');
  const value = readYaml(text.slice(header[0].length, end));
  return text.includes(emptyLineMarker) ? removeMarkers(value) : value;
}

/** Older documents hold a GraphQL request's query and address in the attributes of one flat block. */
function upgradeGraphQlQuery(node: PelmBlock): PelmBlock {
  const attrs = node.attrs ?? {};
  const hasChildren = Array.isArray(node.content) ? node.content.length > 0 : Boolean(node.content);
  if (node.type !== 'gqlquery' || attrs.body === undefined || hasChildren) return node;
  const { body, operationType, schemaFileName, schemaFilePath, schemaUrl, endpoint, ...kept } = attrs;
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

function readNode(value: unknown, keepsTexts: boolean): PelmBlock {
  if (!isMapping(value) || typeof value.type !== 'string') {
    throw new Error('every node of a block needs a type');
  }
  if (value.type === 'table' && value.rows !== undefined) {
    return rowsToTableNode(value, (node) => readNode(node, keepsTexts) as BlockNode) as PelmBlock;
  }
  const { content, text, ...rest } = value;
  const node = rest as unknown as PelmBlock;
  if (text !== undefined && text !== null) node.text = String(text);
  if (content === undefined || content === null) return node;
  if (!Array.isArray(content)) {
    if (isMapping(content)) throw new Error('the content of a block must be a text or a list');
    const words = String(content);
    if (keepsTexts) node.content = words;
    else if (words !== '') node.content = [{ type: 'text', text: words }];
    return node;
  }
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
  return upgradeGraphQlQuery(readNode(readYamlOf(body), keepsTexts));
}
