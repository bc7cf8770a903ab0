// Names in projects are abbreviated by their words: these tell where one begins. Only ASCII letters have a case.
// They take character codes, since thousands of paths are looked at for every key that is typed; past the end of
// a text the code is NaN, which is nothing.

const SMALL_TO_CAPITAL = 32;

export const isDigit = (code: number): boolean => code >= 48 && code <= 57;
export const isUpperCase = (code: number): boolean => code >= 65 && code <= 90;
export const isLowerCase = (code: number): boolean => code >= 97 && code <= 122;
export const isLetter = (code: number): boolean => isUpperCase(code) || isLowerCase(code);
export const isAlphanumeric = (code: number): boolean => isLetter(code) || isDigit(code);

export const toUpperCase = (code: number): number => (isLowerCase(code) ? code - SMALL_TO_CAPITAL : code);
export const toLowerCase = (code: number): number => (isUpperCase(code) ? code + SMALL_TO_CAPITAL : code);

const separators = new Set([...' \t\n\r_-:+.'].map((character) => character.charCodeAt(0)));
export const isWordSeparatorChar = (code: number): boolean => separators.has(code);
/** A space or "*". */
export const isWildcardChar = (code: number): boolean => code === 32 || code === 42;

/** Whether a word begins here: "XMLParser" has its words at X and P, "my_file2" at m, f and 2. */
export function isWordStart(text: string, position: number): boolean {
  const code = text.charCodeAt(position);
  if (isDigit(code)) return true;
  if (isLowerCase(code)) return !isAlphanumeric(text.charCodeAt(position - 1));
  if (!isUpperCase(code)) return false;
  return !isUpperCase(text.charCodeAt(position - 1)) || isLowerCase(text.charCodeAt(position + 1));
}

function endOfRun(text: string, from: number, belongs: (code: number) => boolean): number {
  let end = from;
  while (belongs(text.charCodeAt(end))) end += 1;
  return end;
}

/** The position just after the word that begins here. */
export function nextWordBoundary(text: string, position: number): number {
  const code = text.charCodeAt(position);
  if (!isAlphanumeric(code)) return position + 1;
  if (isDigit(code)) return endOfRun(text, position, isDigit);
  const capitals = endOfRun(text, position, isUpperCase);
  // The last capital of a run begins the next word, as in "XMLParser".
  if (capitals > position + 1) return isLetter(text.charCodeAt(capitals)) ? capitals - 1 : capitals;
  let end = position + 1;
  while (isLetter(text.charCodeAt(end)) && !isWordStart(text, end)) end += 1;
  return end;
}
