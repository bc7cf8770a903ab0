import { bytesOf } from '../authentication/base64';
import { joinPlaces, type Place } from './hidePlaces';
import { isReadable } from './secretFields';
import { escapedWord, unescapeText } from './unescapeText';

/** Short values, such as "true", would be found everywhere in a report. */
export const canBeFound = (secret: string): boolean => !/^(.{0,4}|false)$/s.test(secret.trim());

/** Finds the given values, also where they are escaped or in base64. */
export function finderOf(secrets: readonly string[]): (text: string) => Place[] {
  let known: Secret[] | undefined;
  return (text) => {
    // Most results have no text to mask.
    known ??= linesOf(secrets).flatMap(describeForms);
    const places = known.flatMap(({ value, start }) => findPlaces(text, value, start));
    const hidesWords = text.search(escapedWord) >= 0;
    const escaped = known.filter(({ words }) => hidesWords || words?.every((word) => text.includes(word)));
    const areas = escaped.length > 0 ? surroundingsOf(escaped, text) : [];
    for (const [begin, end] of areas)
      for (const { text: plain, placeOf } of unescapeText(text.slice(begin, end)))
        for (const secret of escaped) {
          secret.forms ??= formsOf(secret.value);
          for (const form of secret.forms)
            for (const [from, to] of findPlaces(plain, form, form.slice(0, secret.start.length)))
              places.push([begin + placeOf(from), begin + placeOf(to)]);
        }
    return places;
  };
}

/** Scripts and servers write the lines of a key in many ways. */
const linesOf = (secrets: readonly string[]) =>
  [...new Set(secrets.flatMap((secret) => secret.trim().split(/\s*\n\s*/)))].filter(canBeFound);

/** Its letters depend on how many bytes stand before it. Those that it shares with its neighbours are left out. */
function inBase64(secret: string): Secret[] {
  const values = [bytesOf(secret), secret]
    .filter((bytes) => !/[^\0-\xff]/.test(bytes))
    .flatMap((bytes) =>
      [0, 1, 2].map((before) => btoa(' '.repeat(before) + bytes).slice(before && before + 1)),
    )
    .map((encoded) => encoded.replace(/.=+$/, ''))
    .flatMap((value) => [value, value.replaceAll('+', '-').replaceAll('/', '_')]);
  // Only whole: the keys and certificates of all the world begin alike.
  return [...new Set(values)].map((value) => ({ ...describeSecret(value), start: value }));
}

interface Secret {
  value: string;
  /** By which it is known, also where a message cuts it short. */
  start: string;
  /** The longest of its start, if it holds anything that may be escaped. */
  words?: string[];
  /** As it stands in unescaped texts. */
  forms?: string[];
}

/** Each result of a run is masked with the same secrets. */
const described = new Map<string, Secret[]>();

function describeForms(secret: string): Secret[] {
  const known = described.get(secret) ?? [describeSecret(secret), ...inBase64(secret)];
  if (described.size === 1000) described.clear();
  described.set(secret, known);
  return known;
}

function describeSecret(value: string): Secret {
  // The messages of assertions cut long texts. The first letters of a token are found nowhere else, nor is a long beginning.
  const isToken = value.length >= 20 && !/[^\w+/=.~-]/.test(value) && !isReadable(value.slice(0, 12));
  const start = value.slice(0, isToken ? 12 : 1000);
  if (!/\W/.test(value)) return { value, start };
  const words = start.split(/\W+/).sort((left, right) => right.length - left.length);
  return { value, start, words: words.slice(0, 9) };
}

/** Where secrets may stand escaped: by a word of theirs, or where words are. To unescape all of a text takes a second for 10 MB. */
function surroundingsOf(secrets: Secret[], text: string): Place[] {
  // As many as a letter has in JSON, three levels deep: `\\\\\\\u00fc`
  const most = 12 * Math.max(...secrets.map(({ value }) => value.length));
  const longest = new Set(secrets.flatMap(({ words = [] }) => words.slice(0, 1)));
  const places: Place[] = [];
  for (const sign of [escapedWord, ...[...longest].map((word) => new RegExp(word, 'g'))]) {
    sign.lastIndex = 0;
    for (let match = sign.exec(text); match; match = sign.exec(text)) {
      places.push([Math.max(0, match.index - most), match.index + 2 * most]);
      sign.lastIndex = match.index + most;
    }
  }
  return joinPlaces(places);
}

/** As it stands in an unescaped text: a form has "+" for a space, and the secret may itself hold what looks escaped. */
function formsOf(secret: string): string[] {
  // SQL and CSV double quotes.
  const doubled = ["'", '"'].map((quote) => secret.replaceAll(quote, quote + quote));
  const forms = [secret, secret.normalize('NFD'), ...doubled]
    // Addresses and Python show bytes one by one: `b'M\xc3\xbcller'`
    .flatMap((form) => [form, bytesOf(form)])
    // A backslash at the end is lost before the quote that follows.
    .flatMap((form) => [form, unescapeText(JSON.stringify(form).slice(1, -1))[0].text.replace(/\\$/, '')])
    .flatMap((form) => [form, form.replaceAll(' ', '+')]);
  // One or two letters would be found everywhere.
  return [...new Set(forms)].filter((form) => form.trim().length > 2);
}

const restOfToken = /[\w+/=.~-]*/y;

/** Of a secret that is cut short: all of a token, of others what agrees. */
function endOfCut(text: string, secret: string, from: number): number {
  restOfToken.lastIndex = from;
  restOfToken.test(text);
  let length = 0;
  while (length < secret.length && text[from + length] === secret[length]) length += 1;
  return Math.max(restOfToken.lastIndex, from + length);
}

function findPlaces(text: string, secret: string, start: string): Place[] {
  const places: Place[] = [];
  for (let from = text.indexOf(start); from >= 0; ) {
    const to = text.startsWith(secret, from) ? from + secret.length : endOfCut(text, secret, from);
    places.push([from, to]);
    from = text.indexOf(start, to);
  }
  return places;
}
