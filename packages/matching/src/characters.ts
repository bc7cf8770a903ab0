// Names in projects are abbreviated by their words: these tell where one begins. Only ASCII letters have a case.

export const isDigit = (character: string | undefined): boolean =>
  character !== undefined && character >= '0' && character <= '9';
export const isUpperCase = (character: string | undefined): boolean =>
  character !== undefined && character >= 'A' && character <= 'Z';
export const isLowerCase = (character: string | undefined): boolean =>
  character !== undefined && character >= 'a' && character <= 'z';
export const isLetter = (character: string | undefined): boolean =>
  isUpperCase(character) || isLowerCase(character);
export const isAlphanumeric = (character: string | undefined): boolean =>
  isLetter(character) || isDigit(character);

export const toUpperCase = (character: string): string =>
  isLowerCase(character) ? character.toUpperCase() : character;
export const toLowerCase = (character: string): string =>
  isUpperCase(character) ? character.toLowerCase() : character;

export const isWordSeparatorChar = (character: string | undefined): boolean =>
  character !== undefined && ' \t\n\r_-:+.'.includes(character);
export const isWildcardChar = (character: string | undefined): boolean =>
  character === ' ' || character === '*';

/** Whether a word begins here: "XMLParser" has its words at X and P, "my_file2" at m, f and 2. */
export function isWordStart(text: string, position: number): boolean {
  const character = text[position];
  const before = text[position - 1];
  if (isUpperCase(character)) return !isUpperCase(before) || isLowerCase(text[position + 1]);
  if (isDigit(character)) return true;
  return isLowerCase(character) && !isAlphanumeric(before);
}

/** The position just after the word that begins here. */
export function nextWordBoundary(text: string, position: number): number {
  const runOf = (belongs: (character: string | undefined) => boolean) => {
    let end = position;
    while (belongs(text[end])) end += 1;
    return end;
  };
  if (!isAlphanumeric(text[position])) return position + 1;
  if (isDigit(text[position])) return runOf(isDigit);
  const capitals = runOf(isUpperCase);
  // The last capital of a run begins the next word, as in "XMLParser".
  if (capitals > position + 1) return isLetter(text[capitals]) ? capitals - 1 : capitals;
  let end = position + 1;
  while (isLetter(text[end]) && !isWordStart(text, end)) end += 1;
  return end;
}
