/** A longer line is shown in parts, or without colours and folds, where it would take long. */
export const LONGEST_LINE = 20_000;

/** In changes of the alphabet. */
const MOST_WORK = 5000;
const WORK_OF_LETTER = 1 / 25;
const WORK_FAR_FROM_BLANK = 2;
/** Thai has blanks only between phrases. */
const LONGEST_PHRASE = 300;

const [LATIN, EAST_ASIAN, EMOJI] = [0, 1, 2];

/** The signs of prose are in the alphabet around them, but brackets change the direction of Hebrew. */
function alphabetOf(code: number): number {
  if (code < 0x300 || code >> 8 === 0x1e || (code >= 0x2010 && code < 0x2028)) return LATIN;
  if (code >= 0x2e80 && code < 0xd800) return EAST_ASIAN;
  return code >= 0xd800 && code < 0xe000 ? EMOJI : code >> 8;
}

/** Accents, joiners and variants belong to the letter before them. */
const isMark = (code: number): boolean =>
  (code >= 0x300 && code < 0x370) || code === 0x200c || code === 0x200d || code >> 4 === 0xfe0;

/**
 * Whether laying out a text takes the browser longer than `most` changes of the alphabet. That time grows with the square
 * of the changes of direction and of the length of words, and with the changes of alphabet. Latin letters alone take hardly
 * any.
 */
export function hasMoreWork(text: string, most: number): boolean {
  if (text.length <= most / WORK_FAR_FROM_BLANK) return false;
  let [last, phraseLength, work] = [LATIN, 0, 0];
  for (let index = 0; index < text.length && work <= most; index += 1) {
    const code = text.charCodeAt(index);
    const alphabet = alphabetOf(code);
    const isBlank = code <= 0x20;
    if (isBlank || alphabet === EAST_ASIAN) phraseLength = 0;
    else if (alphabet !== LATIN) phraseLength += 1;
    if (alphabet !== LATIN) work += phraseLength > LONGEST_PHRASE ? WORK_FAR_FROM_BLANK : WORK_OF_LETTER;
    if (isBlank || isMark(code)) continue;
    if (alphabet !== last) work += 1;
    last = alphabet;
  }
  return work > most;
}

/** Whether the window would stand still while this paragraph is laid out, as it is again for every letter typed. */
export const isSlowToDraw = (paragraph: string): boolean => hasMoreWork(paragraph, MOST_WORK);

export const hasSlowLine = (text: string): boolean =>
  text.split('\n').some((line) => line.length > LONGEST_LINE || isSlowToDraw(line));

const LONGEST_NOTE = 2000;

/** For what is read at a glance, as the subject of a commit: a stranger's text may be endless, and slow to draw. */
export const shorten = (text: string, longest = LONGEST_NOTE): string =>
  text.length > longest ? `${text.slice(0, longest).replace(/[\ud800-\udbff]$/, '')}…` : text;

const CONTROL =
  '[^\\P{Cc}\\t]|[\\xad\\u061c\\u200b\\u200e\\u200f\\u2028-\\u202e\\u2066-\\u2069\\ufeff\\ufff9-\\ufffc]';
/**
 * What a code editor marks: the invisible characters, and the accents beyond the twentieth of a letter, which take long to
 * draw. Each mark is an element, so of many in a row the first ten.
 */
export const markedCharacters = new RegExp(
  `(?<!(?:(?:${CONTROL}).{0,40}?){10})(?:${CONTROL})|(?<=\\p{M}{20})\\p{M}+`,
  'gu',
);
