import type { BlockNode } from '@pelmor/contract';

/** The block for a text of a content type, and the type that this block sends unless a header names another. */
export function textBodyBlock(body: string, type: string): { node: BlockNode; sentType: string } {
  const asText = (contentType: string) => ({
    node: { type: 'text_body', attrs: { body, contentType } },
    sentType: contentType,
  });
  if (/^multipart\/form-data/i.test(type)) return asText(type);
  if (/[/+]json\s*(;|$)/i.test(type) || /^\s*(\{\s*"|\[\s*[{"\d])/.test(body))
    return { node: { type: 'json_body', attrs: { body } }, sentType: 'application/json' };
  if (/[/+]xml\s*(;|$)/i.test(type))
    return { node: { type: 'xml_body', attrs: { body } }, sentType: 'application/xml' };
  return asText(/[/-]yaml\s*(;|$)/i.test(type) ? 'application/yaml' : 'text/plain');
}
