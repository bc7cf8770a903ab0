import {
  type BlockNode,
  type CurlRequest,
  cookieFields,
  type Field,
  type FormPart,
  formFields,
  formType,
  type LeaveOut,
  queryFields,
  splitAtFirst,
  textBodyBlock,
  withoutJsonComments,
} from '@pelmor/sdk';

/** The block kit's `table`. */
export type Table = (rows: string[][]) => BlockNode;

const line = (type: string, text: string): BlockNode => ({
  type,
  content: text ? [{ type: 'text', text }] : [],
});

/** The blocks that send a request, the request's own first. A part gets a block only where the same request results. */
export function curlBlocks(request: CurlRequest, table: Table, leaveOut: LeaveOut): BlockNode[] {
  const rows = (type: string, fields: Field[] | undefined, attrs = {}): BlockNode[] =>
    fields?.length ? [{ type, attrs, content: [table(fields)] }] : [];
  const headers = new Map(request.headers);
  const body = bodyBlocks(request, headers, table, leaveOut);

  const [path, query] = splitAtFirst(request.url.replace(/[\r\n]/g, ''), '?');
  const parameters = query && !request.url.includes('#') ? queryFields(query) : undefined;
  const url = parameters || query === undefined ? path : `${path}?${query}`;

  const cookies = cookieFields(headers.get('cookie')?.[1] ?? '');
  if (cookies) headers.delete('cookie');

  const token = /^Bearer (\S+)$/.exec(headers.get('authorization')?.[1] ?? '')?.[1];
  const bearer = token && !request.login ? { authType: 'bearer', token } : undefined;
  if (bearer) headers.delete('authorization');
  const { authType, ...credentials } = request.login ?? bearer ?? { authType: '' };

  return [
    { type: 'request', content: [line('method', request.method), line('url', url)] },
    ...rows('query-table', parameters),
    ...rows('headers-table', [...headers.values()]),
    ...rows('cookies-table', cookies),
    ...rows('auth', Object.entries(credentials), { authType }),
    ...body,
  ];
}

/** Adds the content type to the headers, where the block wouldn't send the one that curl does. */
function bodyBlocks(
  { body, method, impliedType }: CurlRequest,
  headers: CurlRequest['headers'],
  table: Table,
  leaveOut: LeaveOut,
): BlockNode[] {
  const type = headers.get('content-type')?.[1] ?? impliedType ?? '';
  const sentAs = (ownType: string, block?: BlockNode): BlockNode[] => {
    if (type && type !== ownType && !headers.has('content-type'))
      headers.set('content-type', ['Content-Type', type]);
    return block ? [block] : [];
  };
  if (!body) return [];
  if ('parts' in body) return [multipartBlock(body.parts, table)];
  if ('file' in body) return sentAs('', { type: 'rest-file', attrs: { filePath: body.file } });

  const { text } = body;
  if (text.trim() === '') {
    if (text) leaveOut('a body of blanks');
    return sentAs('');
  }
  const fields = type.toLowerCase().startsWith(formType) ? formFields(text) : undefined;
  if (fields) return sentAs(formType, { type: 'url-table', content: [table(fields)] });
  if (method === 'GET') leaveOut("the body, which isn't sent with GET");
  // The sender drops a multipart header, whose boundary it takes to be its own business.
  if (/^multipart\/form-data/i.test(type)) headers.delete('content-type');
  if (/[/+]json\s*(;|$)/i.test(type) && withoutJsonComments(text) !== text)
    leaveOut("the body's comments, which aren't sent");
  const { node, sentType } = textBodyBlock(text, type);
  return sentAs(sentType, node);
}

function multipartBlock(parts: FormPart[], table: Table): BlockNode {
  const rows = table(parts.map(({ key, value }) => [key, value.replace(/\r\n?/g, '\n')]));
  for (const [index, { value: filePath, isFile }] of parts.entries()) {
    const cell = rows.content?.[index]?.content?.[1];
    if (!isFile || !cell) continue;
    const isExternal = /^([a-z]:)?[/\\]/i.test(filePath);
    const attrs = { filePath, filename: filePath.replace(/.*[/\\]/, ''), isExternal };
    cell.content = [{ type: 'paragraph', content: [{ type: 'fileLink', attrs }] }];
  }
  return { type: 'multipart-table', content: [rows] };
}
