import { lookUp } from '../readers/values';
import { fakerNames } from './fakerNames';

/** Times of the sending, by the names of the variables that a pre-request script gives them. */
export const clocks: Record<string, string> = {
  timestamp: 'Math.floor(Date.now() / 1000)',
  milliseconds: 'Date.now()',
  isoTimestamp: 'new Date().toISOString()',
};

const known = new Set(Object.values(fakerNames));

/** What makes up the value of `$randomCity` here. */
export const fakerName = (name: string): string | undefined =>
  name.includes('.') ? name : lookUp(fakerNames, name.toLowerCase().replace(/^\$?(random)?/, ''));

const argumentsOf = (rest: string): string[] =>
  Array.from(rest.matchAll(/(["'])(.*?)\1/g), ([, , text = '']) => text);

/** The name of the value that a tag makes up, as in a reference; nothing for a tag that does something else. */
export function madeUpBy(tag: string, rest: string): string {
  const [first = '', ...others] = argumentsOf(rest);
  if (tag === 'uuid') return tag;
  if (tag === 'now')
    return lookUp({ unix: 'timestamp', millis: 'milliseconds', custom: '' }, first) ?? 'isoTimestamp';
  if (tag !== 'faker') return '';
  // A group's tag may list the choices of other groups besides.
  const names = others.map((name) => `${first}.${name}`);
  return names.findLast((name) => known.has(name)) ?? ((names.length === 1 && names[0]) || first);
}

function fieldOf(text: string): string {
  const [, encoded = ''] = /^b64::(.*)::46b$/.exec(text) ?? [];
  try {
    return atob(encoded) || text;
  } catch {
    return text;
  }
}

/** What to do about `reference`, which stands for a tag without a counterpart. */
export function adviceFor(
  reference: string,
  kind: string,
  rest: string,
  titleOf: (id: string) => string | undefined,
): string {
  if (kind !== 'response') {
    const advice = kind.startsWith('random')
      ? 'Write another made-up value instead, such as {{$faker.lorem.word}}.'
      : 'Set it in a pre-request script, or replace it.';
    return `${reference} stands for "${kind}", which has no counterpart. ${advice}`;
  }
  const [, id = '', field = ''] = argumentsOf(rest);
  const value = field ? `"${fieldOf(field)}" in a response` : 'a response';
  const request = titleOf(id);
  const place = request ? `in the request "${request}"` : 'where it is received';
  return `${reference} stands for ${value}. Capture it ${place}, and write its {{process.name}} instead.`;
}
