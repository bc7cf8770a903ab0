/*
 * Turns a parameter's example value into what is sent, by its `style` and `explode`: rows for a
 * query, a cookie or a form, one text for a header, and a piece of the address for a path. Whether
 * a list or a record explodes decides if its parts share one value or stand apart.
 */
import type { Row } from '../../Collection';
import { type Fields, isFields, lookUp, textOf } from '../values';

const delimiters: Record<string, string> = { spaceDelimited: ' ', pipeDelimited: '|', tabDelimited: '\t' };

/**
 * Unless stated, `form` explodes and other styles don't, so the list 1, 2 becomes two rows in a
 * query but `1,2` in a header.
 */
const explodes = ({ explode }: Fields, style: string) =>
  explode === undefined ? style === 'form' : explode === true;

/** A list's items, or a record's names and values. */
function partsOf(value: unknown, isExploded: boolean): string[] {
  if (!isFields(value)) return [value].flat().map(textOf);
  return Object.entries(value).flatMap(([key, inner]) =>
    isExploded ? `${key}=${textOf(inner)}` : [key, textOf(inner)],
  );
}

/** For a query, a cookie and a form's field. */
export function formStyleRows(key: string, value: unknown, parameter: Fields): Row[] {
  const style = textOf(parameter.style) || 'form';
  // With the key `filter`, the record {a: {b: 1}} goes through `filter[a]` to the row
  // `filter[a][b]` with the value 1.
  if (style === 'deepObject' && isFields(value))
    return Object.entries(value).flatMap(([name, inner]) =>
      formStyleRows(`${key}[${name}]`, inner, parameter),
    );
  if (!explodes(parameter, style))
    return [{ key, value: partsOf(value, false).join(lookUp(delimiters, style) ?? ',') }];
  if (isFields(value))
    return Object.entries(value).map(([name, inner]) => ({ key: name, value: textOf(inner) }));
  return partsOf(value, false).map((item) => ({ key, value: item }));
}

export const headerValue = (value: unknown, parameter: Fields): string =>
  partsOf(value, explodes(parameter, 'simple')).join(',');

/** A row would encode the style's punctuation. So that stands in the address, around a `{name}` for each value. */
export function pathTemplate(name: string, value: unknown, parameter: Fields, rows: Row[]): string {
  // The list 3, 4 for `id` gives the rows `id` and `id.2` and the places `{id}` and `{id.2}`. The
  // exploded matrix style makes `;id={id};id={id.2}` of them.
  const place = (key: string, inner: unknown) => {
    rows.push({ key, value: textOf(inner) });
    return `{${key}}`;
  };
  // A record's keys can end up in the address itself, so they are encoded here, while the keys of
  // the rows stay as they are.
  const places = isFields(value)
    ? Object.fromEntries(
        Object.entries(value).map(([key, inner]) => [
          encodeURIComponent(key),
          place(`${name}.${key}`, inner),
        ]),
      )
    : [value].flat().map((item, index) => place(index ? `${name}.${index + 1}` : name, item));
  const isExploded = explodes(parameter, 'simple');
  const parts = partsOf(places, isExploded);
  if (parameter.style === 'label') return `.${parts.join(isExploded ? '.' : ',')}`;
  if (parameter.style !== 'matrix') return parts.join(',');
  if (!isExploded) return `;${name}=${parts.join(',')}`;
  return parts.map((part) => (isFields(value) ? `;${part}` : `;${name}=${part}`)).join('');
}
