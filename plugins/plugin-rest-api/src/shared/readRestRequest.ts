import {
  attachedFile,
  childrenOf,
  findNode,
  findNodes,
  getTable,
  type KeyValueRow,
  type PelmBlock,
  textAttribute,
  textOf,
  withoutJsonComments,
} from '@pelmor/sdk';

/** The block types that make a section an HTTP request, in the order in which they are looked for. */
export const requestContainers = ['api', 'request'];

export const missingUrl = 'The request has no URL. Write one into its request block.';

export interface RestRequest {
  method: string;
  url: string;
  body?: string;
  contentType?: string;
  bodyParams?: KeyValueRow[];
  binary?: string;
}

type Body = Omit<RestRequest, 'method' | 'url'>;

const bodies: Record<string, (block: PelmBlock, section: PelmBlock) => Body> = {
  json_body: (block) => ({ body: textAttribute(block, 'body'), contentType: 'application/json' }),
  xml_body: (block) => ({ body: textAttribute(block, 'body'), contentType: 'application/xml' }),
  text_body: (block) => ({
    body: textAttribute(block, 'body'),
    contentType: textAttribute(block, 'contentType') || 'text/plain',
  }),
  'url-table': (_, section) => ({
    bodyParams: getTable('url-table', section).map((row) => ({ ...row, type: 'text' })),
    contentType: 'application/x-www-form-urlencoded',
  }),
  'multipart-table': (_, section) => ({
    bodyParams: getTable('multipart-table', section),
    contentType: 'multipart/form-data',
  }),
  'rest-file': (block) => ({ binary: textAttribute(block, 'filePath') || attachedFile(block) }),
};

/** The HTTP request of a section, or nothing when the section is no HTTP request. */
export function readRestRequest(section: PelmBlock): RestRequest | undefined {
  const container = requestContainers.map((type) => findNode(section, type)).find(Boolean);
  if (!container || findNodes(section, 'gqlquery').length > 0) return undefined;
  return {
    method: textOf(findNode(container, 'method')) || 'GET',
    url: textOf(findNode(container, 'url')),
    ...readBody(section),
  };
}

export const bodyTypes = Object.keys(bodies);

/** The first body that holds something; one of the document's own goes before an inherited one. */
export function findSentBody(section: PelmBlock): { block: PelmBlock; content: Body } | undefined {
  const blocks = childrenOf(section).filter((block) => Object.hasOwn(bodies, block.type));
  const own = blocks.filter((block) => !textAttribute(block, 'importedFrom'));
  return [...own, ...blocks]
    .map((block) => ({ block, content: bodies[block.type]?.(block, section) ?? {} }))
    .find(({ content: { body, bodyParams, binary } }) => body?.trim() || bodyParams?.length || binary);
}

function readBody(section: PelmBlock): Body {
  const content = findSentBody(section)?.content ?? {};
  const header = getTable('headers-table', section).findLast(({ key }) => /^content-type$/i.test(key));
  // The variable of a header is filled only by the sender.
  const type = header && !header.value.includes('{{') ? header.value : content.contentType;
  if (!content.body || !/[/+]json\s*(;|$)/i.test(type ?? '')) return content;
  return { ...content, body: withoutJsonComments(content.body) };
}
