/*
 * Picks one of the media types that a request body offers and turns its example into a form, a
 * multipart form, a file to be chosen or a text. JSON comes before the others; without it the
 * first type offered is taken.
 */
import type { Body, Row } from '../../Collection';
import { at, entriesOf, type Fields, fieldsOf, listOf, textOf } from '../values';
import { formStyleRows } from './parameterStyles';
import { exampleOf } from './samples';

const isJson = (type: string) => /[/+]json\b|^\*\/\*/.test(type);

const isBinary = (schema: unknown): boolean =>
  [schema, at(schema, 'items')].some(
    (one) => at(one, 'format') === 'binary' || at(one, 'type') === 'file' || at(one, 'contentMediaType'),
  );

function formBody(media: Fields, kind: 'form' | 'multipart'): Body {
  // A file field may be declared in a part of `allOf` and not in the schema itself.
  const schemas = [media.schema, ...listOf(at(media.schema, 'allOf'))];
  const rows = entriesOf(exampleOf(media)).flatMap(([key, value]): Row[] => {
    const isOff = at(media.optional, key) === true;
    if (kind === 'multipart' && schemas.some((schema) => isBinary(at(schema, 'properties', key))))
      return [{ key, value: '', isFile: true, isOff }];
    const encoding = fieldsOf(at(media.encoding, key));
    // Without a style, a record is one part, of JSON.
    const isParts = kind === 'multipart' && encoding.style === undefined && encoding.explode === undefined;
    // As parts, a list gives one row for each item: `tag` with a and b makes two rows named `tag`.
    const fields = isParts
      ? [value].flat().map((item) => ({ key, value: textOf(item) }))
      : formStyleRows(key, value, encoding);
    return fields.map((row) => ({ ...row, isOff }));
  });
  return { kind, rows };
}

export function readRequestBody(requestBody: unknown): Body | undefined {
  const offered = entriesOf(at(requestBody, 'content'));
  const [type, given] = offered.find(([name]) => isJson(name)) ?? offered[0] ?? [];
  if (type === undefined) return undefined;
  const media = fieldsOf(given);
  if (type.startsWith('application/x-www-form-urlencoded')) return formBody(media, 'form');
  if (type.startsWith('multipart/form-data')) return formBody(media, 'multipart');
  const contentType = !type.includes('*') ? type : isJson(type) ? 'application/json' : '';
  if (!isJson(type) && (isBinary(media.schema) || /^(image|audio|video)\/|octet-stream|pdf|zip/.test(type)))
    return { kind: 'file', path: '', contentType };
  const example = exampleOf(media, /[/+]xml\b/.test(type) ? 'xml' : 'json') ?? (isJson(type) ? {} : '');
  // Descriptions often give JSON as a text.
  const isWritten = typeof example === 'string' && (!isJson(type) || /^\s*[[{"]/.test(example));
  // For JSON, the example text `{"a":1}` stays as it is, while `hello` is stringified and so gets
  // its quotes.
  return { kind: 'text', text: textOf(isWritten ? example : JSON.stringify(example, null, 2)), contentType };
}
