/*
 * Decides whether a typed pattern abbreviates a candidate text, returns the matched runs and rates
 * them. `match` filters cheaply, then searches by recursion: `matchWildcards` picks a place,
 * `matchInsideFragment` settles how much of the run there to take, and the rest of the pattern
 * goes back through `matchWildcards` or `matchAfter`. Runs are collected as the recursion returns,
 * so the last comes first until `match` reverses them. The failures remembered on the way belong
 * to one text and are cleared for the next. `matchingDegree` walks the finished runs again and
 * needs them in text order.
 */
import {
  isAlphanumeric,
  isDigit,
  isLetter,
  isLowerCase,
  isUpperCase,
  isWildcardChar,
  isWordSeparatorChar,
  isWordStart,
  nextWordBoundary,
  toLowerCase,
  toUpperCase,
} from './characters';

/**
 * MATCH_CASE wants equal characters. The other two ignore case when comparing, but FIRST_LETTER
 * also wants the pattern's first letter to agree in case with the text's first character.
 */
export const MatchingMode = { IGNORE_CASE: 0, FIRST_LETTER: 1, MATCH_CASE: 2 } as const;
export type MatchingMode = (typeof MatchingMode)[keyof typeof MatchingMode];

/** A run of matched characters, its end not included. */
export interface MatchFragment {
  startOffset: number;
  endOffset: number;
}

/**
 * Also the factor in the keys of `myDeadEnds`: a searched pattern has indexes below 100, so text
 * position 3 and pattern position 7 give 307 and no other pair does. Longer patterns never reach
 * that search.
 */
export const MAX_PATTERN_LENGTH = 100;

/** Lists are built from the end of the text backwards; runs that touch become one. */
export function appendMatchFragment(list: MatchFragment[], start: number, length: number): MatchFragment[] {
  const nearest = list.at(-1);
  // With 5 to 8 in the list, a run of 2 from 3 ends at 5 and turns the entry into 3 to 8. The list
  // is changed in place.
  if (nearest && nearest.startOffset === start + length) nearest.startOffset = start;
  else list.push({ startOffset: start, endOffset: start + length });
  return list;
}

/**
 * Tells whether a text matches what somebody typed for it the way names are abbreviated: by the beginnings of
 * words, by humps, with wildcards. Made once a pattern and used for every candidate.
 */
export class FuzzyPatternMatcher {
  private readonly myPattern: string;
  /**
   * With a dot in the pattern, a gap may not pass over a dot in the text unless the pattern has
   * just named one.
   */
  private readonly myHasDots: boolean;
  /**
   * Capitals then mark the humps on purpose: a small letter only continues its word, and a capital
   * doesn't match a small letter in the middle of one.
   */
  private readonly myMixedCase: boolean;
  private readonly myHasSeparators: boolean;
  /** Both forms of every character, for searching. */
  private readonly myForms: [lower: string, upper: string][];
  /** The same of every character that is no wildcard. */
  private readonly myMeaningfulCharacters: [lower: string, upper: string][];
  /** Where the search has failed in this text. Tried again from every side, a repetitive name would take minutes. */
  private readonly myDeadEnds = new Set<number>();

  constructor(
    pattern: string,
    private readonly myMatchingMode: MatchingMode = MatchingMode.IGNORE_CASE,
    private readonly myHardSeparators = '',
  ) {
    // 'foo* ' becomes 'foo', so that its last space doesn't ask for a space in the text.
    this.myPattern = pattern.endsWith('* ') ? pattern.slice(0, -2) : pattern;
    // Code units, not whole characters, so that pattern and text are both counted the way string
    // offsets are.
    const codes = Array.from({ length: this.myPattern.length }, (_, at) => this.myPattern.charCodeAt(at));
    const first = codes.findIndex((code) => !isWildcardChar(code));
    this.myHasDots = this.myPattern.includes('.');
    // A capital in the first meaningful place doesn't count: 'fooBar' is mixed, 'Foo' is not.
    this.myMixedCase = codes.some(isLowerCase) && codes.slice(first + 1).some(isUpperCase);
    // Without a meaningful character `first` is -1, and `slice(-1)` would test the last wildcard.
    this.myHasSeparators = first >= 0 && codes.slice(first).some(isWordSeparatorChar);
    this.myForms = codes.map((code) => [
      String.fromCharCode(toLowerCase(code)),
      String.fromCharCode(toUpperCase(code)),
    ]);
    this.myMeaningfulCharacters = this.myForms.filter((_, at) => !isWildcardChar(codes[at] ?? 0));
  }

  get pattern(): string {
    return this.myPattern;
  }

  matches(text: string): boolean {
    return this.match(text) !== null;
  }

  /** The matched runs, for highlighting; an empty list matches with nothing to show, null does not match. */
  match(text: string): MatchFragment[] | null {
    // Every meaningful character uses up one of the text's own.
    if (text.length < this.myMeaningfulCharacters.length) return null;
    if (this.myPattern.length > MAX_PATTERN_LENGTH) return this.matchBySubstring(text);
    if (!this.hasMeaningfulCharsInOrder(text)) return null;
    // The keys hold positions only, so failures kept from another text would refuse good matches
    // here.
    this.myDeadEnds.clear();
    return this.matchWildcards(text, 0, 0)?.reverse() ?? null;
  }

  /** How well a text matches, higher is better; the fragments are those that `match` gave for it. */
  matchingDegree(text: string, startMatch: boolean, fragments: MatchFragment[]): number {
    const [first] = fragments;
    const last = fragments.at(-1);
    // Nothing matched visibly, as with a pattern of wildcards alone, rates 0.
    if (!first || !last) return 0;
    // The 1000 for starting at a word is meant to outweigh the small terms. 'foo' on 'foo' with
    // `startMatch` gives 1000 + 150 - 1 + 2 + 1 + 1 = 1153.
    const isAtWord = first.startOffset === 0 || this.beginsWord(text, first.startOffset);
    const before = text.slice(0, first.startOffset);
    const hasSeparatorBefore = [...this.myHardSeparators].some((separator) => before.includes(separator));
    return (
      (isAtWord ? 1000 : 0) +
      this.scoreCharacters(text, startMatch, fragments) -
      fragments.length +
      (hasSeparatorBefore ? 0 : 2) +
      (first.startOffset === 0 ? 1 : 0) +
      (last.endOffset === text.length ? 1 : 0)
    );
  }

  /**
   * Of two word starts side by side, only the first counts.
   */
  private beginsWord = (text: string, position: number): boolean =>
    isWordStart(text, position) && !isWordStart(text, position - 1);

  /**
   * One pass forward: `word` is the next word start not yet passed and `patternAt` the last
   * pattern character used, so neither goes back while the runs are in order.
   */
  private scoreCharacters(text: string, startMatch: boolean, fragments: MatchFragment[]): number {
    let score = 0;
    let skippedWords = 0;
    let word = 0;
    let patternAt = -1;
    let humpUpper = false;
    for (const [index, { startOffset, endOffset }] of fragments.entries()) {
      for (let at = startOffset; at < endOffset; at += 1) {
        // Only the first character after a gap counts the words jumped over; words before the
        // first run cost nothing.
        const afterGap = index > 0 && at === startOffset;
        let isWordStartHere = false;
        while (word <= at) {
          if (word === at) isWordStartHere = true;
          else if (afterGap) skippedWords += 1;
          // A digit is a word of its own here, so jumping over '12' costs two words.
          word = isDigit(text.charCodeAt(word)) ? word + 1 : nextWordBoundary(text, word);
        }
        const character = text.charCodeAt(at);
        patternAt = this.nextInPattern(character, patternAt + 1);
        if (patternAt < 0) break;
        const wanted = this.myPattern.charCodeAt(patternAt);
        // Set at a word's start and kept for its other letters, whose case is then judged more
        // strictly.
        if (isWordStartHere) humpUpper = character === wanted && isUpperCase(wanted);
        score += charMatchScore({ wanted, character, at, afterGap, isWordStartHere, humpUpper, startMatch });
      }
    }
    return score - 10 * skippedWords;
  }

  private nextInPattern(character: number, from: number): number {
    const wanted = toLowerCase(character);
    for (let at = from; at < this.myPattern.length; at += 1) {
      if (toLowerCase(this.myPattern.charCodeAt(at)) === wanted) return at;
    }
    return -1;
  }

  /** Where a text holds one of a character's two forms. */
  private indexOfEither(text: string, [lower, upper]: [lower: string, upper: string], from: number): number {
    const first = text.indexOf(lower, from);
    if (lower === upper) return first;
    const second = text.indexOf(upper, from);
    // With one form missing its -1 loses to the other's place: -1 and 5 give 5, while 2 and 5 give
    // 2.
    return first < 0 || second < 0 ? Math.max(first, second) : Math.min(first, second);
  }

  private occurrence(text: string, patternAt: number, from: number): number {
    const forms = this.myForms[patternAt];
    return forms ? this.indexOfEither(text, forms, from) : -1;
  }

  /** A cheap look before the search: most candidates end here. */
  private hasMeaningfulCharsInOrder(text: string): boolean {
    // Taking the earliest place each time leaves the most text for the rest, so a failure here
    // rules out a match.
    let position = 0;
    for (const forms of this.myMeaningfulCharacters) {
      if (position >= text.length) return false;
      const found = this.indexOfEither(text, forms, position);
      if (found < 0) return false;
      position = found + 1;
    }
    return true;
  }

  private matchBySubstring(text: string): MatchFragment[] | null {
    // Only a wildcard in front lets the match begin later than the text's first character.
    const lastStart = this.isWildcard(0) ? text.length - this.myMeaningfulCharacters.length : 0;
    for (let start = 0; start <= lastStart; start += 1) {
      const length = this.meaningfulCharsMatchAt(text, start);
      if (length > 0) return [{ startOffset: start, endOffset: start + length }];
    }
    return null;
  }

  /**
   * Gives the length of text covered, or 0. Wildcard characters in the text are stepped over but
   * counted, so the run can be longer than the characters it matches. Either case is accepted in
   * every mode.
   */
  private meaningfulCharsMatchAt(text: string, start: number): number {
    let at = start;
    let matched = 0;
    while (at < text.length && matched < this.myMeaningfulCharacters.length) {
      const character = text[at] ?? '';
      if (this.myMeaningfulCharacters[matched]?.includes(character)) matched += 1;
      else if (!isWildcardChar(text.charCodeAt(at))) return 0;
      at += 1;
    }
    return matched === this.myMeaningfulCharacters.length ? at - start : 0;
  }

  private isWildcard = (at: number): boolean => isWildcardChar(this.myPattern.charCodeAt(at));

  private matchWildcards(text: string, patternAt: number, textAt: number): MatchFragment[] | null {
    // `improveCamelHumps` passes -1 on when it found no later word.
    if (textAt < 0) return null;
    // Without a wildcard the pattern has to go on exactly here. That holds for the start, too:
    // 'bar' fails on 'fooBar' because 'b' is compared with 'f', while '*bar' may look further.
    if (!this.isWildcard(patternAt)) {
      return patternAt >= this.myPattern.length ? [] : this.matchFragment(text, patternAt, textAt);
    }
    let next = patternAt;
    // Several wildcards in a row act as one, but the last of them decides whether the next
    // character may lie inside a word.
    while (this.isWildcard(next)) next += 1;
    if (next < this.myPattern.length) {
      const start = this.findNextPatternCharOccurrence(text, textAt, next);
      return this.matchSkippingWords(text, next, start, true);
    }
    // A space at the end asks for the end of a word, unless it follows a capital or a digit.
    const beforeLast = this.myPattern.charCodeAt(this.myPattern.length - 2);
    const wantsSpace = this.myPattern.endsWith(' ') && !isUpperCase(beforeLast) && !isDigit(beforeLast);
    if (!wantsSpace || textAt === text.length) return [];
    const space = text.indexOf(' ', textAt);
    return space < 0 ? null : [{ startOffset: space, endOffset: space + 1 }];
  }

  /**
   * Tries one place after another, from left to right, until the rest of the pattern fits behind
   * one of them. A `start` of -1 means there is no place and gives null.
   */
  private matchSkippingWords(
    text: string,
    patternAt: number,
    start: number,
    allowSpecial: boolean,
  ): MatchFragment[] | null {
    // A later place is tried only if its run is longer than those that failed, or if it ends the
    // text and the pattern ends with a space.
    let longest = 0;
    for (let at = start; at >= 0; ) {
      const length = this.seemsLikeFragmentStart(text, patternAt, at)
        ? this.maxMatchingFragment(text, patternAt, at)
        : 0;
      const endsText = at + length === text.length && this.myPattern.endsWith(' ');
      if (length > longest || (endsText && length > 0)) {
        // A run inside a word can fail just for being under three characters, so it must not shut
        // out a shorter one at a word's start.
        if (!this.isMiddleMatch(text, patternAt, at)) longest = length;
        const found = this.matchInsideFragment(text, patternAt, at, length);
        if (found) return found;
      }
      const next = this.findNextPatternCharOccurrence(text, at + 1, patternAt);
      at = allowSpecial ? next : this.checkForSpecialChars(text, at + 1, next, patternAt);
    }
    return null;
  }

  private findNextPatternCharOccurrence(text: string, from: number, patternAt: number): number {
    // After a star, or for a separator itself, any place will do; other characters go through the
    // search for word starts.
    const mayBeAnywhere =
      this.myPattern[patternAt - 1] === '*' || isWordSeparatorChar(this.myPattern.charCodeAt(patternAt));
    return mayBeAnywhere
      ? this.occurrence(text, patternAt, from)
      : this.indexOfWordStart(text, patternAt, from);
  }

  private indexOfWordStart(text: string, patternAt: number, from: number): number {
    const wanted = this.myPattern.charCodeAt(patternAt);
    const followsSeparator = isWordSeparatorChar(this.myPattern.charCodeAt(patternAt - 1));
    // In 'gBar' the 'a' belongs to the word that 'B' began and can't open another one.
    if (from >= text.length || (this.myMixedCase && isLowerCase(wanted) && !followsSeparator)) return -1;
    // Other characters begin no word, so their first occurrence is taken.
    const needsWord = isAlphanumeric(wanted);
    let at = this.occurrence(text, patternAt, from);
    while (at >= 0 && needsWord && !isWordStart(text, at)) at = this.occurrence(text, patternAt, at + 1);
    return at;
  }

  /** Refuses an occurrence that lies behind a separator which the pattern doesn't name. */
  private checkForSpecialChars(text: string, from: number, found: number, patternAt: number): number {
    if (found < 0) return -1;
    // With '/' as a hard separator, 'ab' doesn't match 'a/b': the gap between the two letters
    // holds the '/'.
    const between = text.slice(from, found);
    if (
      !this.myHasSeparators &&
      !this.myMixedCase &&
      [...this.myHardSeparators].some((separator) => between.includes(separator))
    ) {
      return -1;
    }
    if (this.myHasDots && this.myPattern[patternAt - 1] !== '.' && between.includes('.')) return -1;
    return found;
  }

  private seemsLikeFragmentStart(text: string, patternAt: number, at: number): boolean {
    // At a word's start a small letter may still stand for the capital; in the middle of a word it
    // suggests a chance match.
    const isCapitalOverSmall =
      isUpperCase(this.myPattern.charCodeAt(patternAt)) &&
      !isUpperCase(text.charCodeAt(at)) &&
      !isWordStart(text, at);
    return !(isCapitalOverSmall && (this.myMixedCase || this.myMatchingMode === MatchingMode.MATCH_CASE));
  }

  /** Nothing equals what lies past an end: its code is NaN. */
  private isEqual(wanted: number, character: number): boolean {
    if (wanted === character) return true;
    return this.myMatchingMode !== MatchingMode.MATCH_CASE && toLowerCase(wanted) === toLowerCase(character);
  }

  private maxMatchingFragment(text: string, patternAt: number, textAt: number): number {
    if (!this.isFirstCharMatching(text, textAt, patternAt)) return 0;
    let length = 1;
    while (this.isEqual(this.myPattern.charCodeAt(patternAt + length), text.charCodeAt(textAt + length)))
      length += 1;
    const wanted = this.myPattern.charCodeAt(patternAt + length);
    // A number must not match in part: 'v12' on 'v13' agrees for two characters, but then '2'
    // meets '3' in the middle of a number and the whole run is refused.
    const cutsNumber =
      isDigit(wanted) &&
      isDigit(this.myPattern.charCodeAt(patternAt + length - 1)) &&
      isDigit(text.charCodeAt(textAt + length));
    return cutsNumber ? 0 : length;
  }

  private isFirstCharMatching(text: string, textAt: number, patternAt: number): boolean {
    const wanted = this.myPattern.charCodeAt(patternAt);
    if (!this.isEqual(wanted, text.charCodeAt(textAt))) return false;
    // The first meaningful character, with at most one wildcard before it.
    const isFirst = patternAt === 0 || (patternAt === 1 && this.isWildcard(0));
    if (this.myMatchingMode !== MatchingMode.FIRST_LETTER || !isFirst || !isLetter(wanted)) return true;
    return isUpperCase(wanted) === isUpperCase(text.charCodeAt(0));
  }

  private matchFragment(text: string, patternAt: number, textAt: number): MatchFragment[] | null {
    const length = this.maxMatchingFragment(text, patternAt, textAt);
    return length === 0 ? null : this.matchInsideFragment(text, patternAt, textAt, length);
  }

  /**
   * True for a run that a star let begin inside a word, where short matches are mostly accidental.
   * A single character between two wildcards is exempt.
   */
  private isMiddleMatch(text: string, patternAt: number, textAt: number): boolean {
    const character = text.charCodeAt(textAt);
    return (
      this.myPattern[patternAt - 1] === '*' &&
      !this.isWildcard(patternAt + 1) &&
      isAlphanumeric(character) &&
      !isWordStart(text, textAt)
    );
  }

  private matchInsideFragment(
    text: string,
    patternAt: number,
    textAt: number,
    length: number,
  ): MatchFragment[] | null {
    const place = textAt * MAX_PATTERN_LENGTH + patternAt;
    // Length and least size follow from the two positions, so a failure here holds whichever way
    // the search came. Only failures are kept, because lists of runs are changed as they grow.
    if (this.myDeadEnds.has(place)) return null;
    const least = this.isMiddleMatch(text, patternAt, textAt) ? 3 : 1;
    const found =
      this.improveCamelHumps(text, patternAt, textAt, length, least) ??
      this.findLongestMatchingPrefix(text, patternAt, textAt, length, least);
    if (!found) this.myDeadEnds.add(place);
    return found;
  }

  /** A capital that matched a small letter rather means a later word. */
  private improveCamelHumps(
    text: string,
    patternAt: number,
    textAt: number,
    length: number,
    least: number,
  ): MatchFragment[] | null {
    // 'aB' on 'abxBar' first agrees on 'ab'. The capital met a small 'b', so the run is cut to 'a'
    // and 'B' goes to the hump at 3, giving 0 to 1 and 3 to 4.
    for (let taken = least; taken < length; taken += 1) {
      const wanted = this.myPattern.charCodeAt(patternAt + taken);
      if (!isUpperCase(wanted) || wanted === text.charCodeAt(textAt + taken)) continue;
      const hump = this.indexOfWordStart(text, patternAt + taken, textAt + taken);
      const rest = this.matchWildcards(text, patternAt + taken, hump);
      if (rest) return appendMatchFragment(rest, textAt, taken);
    }
    return null;
  }

  private findLongestMatchingPrefix(
    text: string,
    patternAt: number,
    textAt: number,
    length: number,
    least: number,
  ): MatchFragment[] | null {
    // The run uses up the pattern. `least` isn't asked here, so '*ar' matches 'bar' with two
    // characters.
    if (patternAt + length >= this.myPattern.length) {
      return [{ startOffset: textAt, endOffset: textAt + length }];
    }
    // The longest piece is tried first, then shorter ones, so that a later word can take the
    // characters given back. Pieces below `least` are allowed only right before a wildcard.
    for (
      let taken = length;
      taken >= least || (taken > 0 && this.isWildcard(patternAt + taken));
      taken -= 1
    ) {
      const rest = this.isWildcard(patternAt + taken)
        ? this.matchWildcards(text, patternAt + taken, textAt + taken)
        : this.matchAfter(text, patternAt + taken, textAt + taken);
      if (rest) return appendMatchFragment(rest, textAt, taken);
    }
    return null;
  }

  private matchAfter(text: string, patternAt: number, textAt: number): MatchFragment[] | null {
    // The character at `textAt` is passed over: it either failed to match or would rebuild the
    // longer run that was just given up. The check below still starts at it, since it may be a
    // separator.
    const next = this.findNextPatternCharOccurrence(text, textAt + 1, patternAt);
    const allowed = this.checkForSpecialChars(text, textAt, next, patternAt);
    return allowed < 0 ? null : this.matchSkippingWords(text, patternAt, allowed, false);
  }
}

/**
 * One matched pair: `wanted` is the pattern's character code, `character` the text's, and `at` the
 * offset in the text.
 */
interface MatchedCharacter {
  wanted: number;
  character: number;
  at: number;
  afterGap: boolean;
  isWordStartHere: boolean;
  humpUpper: boolean;
  startMatch: boolean;
}

export function charMatchScore(matched: MatchedCharacter): number {
  const { wanted, character, isWordStartHere } = matched;
  // A small letter that jumps to a new word is a weak hint: on 'fooBar', the 'b' of 'fb' costs 10
  // where the 'B' of 'fB' earns 50.
  if (matched.afterGap && isWordStartHere && isLowerCase(wanted)) return -10;
  if (wanted === character) {
    // Comes before the test for the start, so an exact capital at offset 0 earns 50, not 150.
    if (isUpperCase(wanted)) return 50;
    if (matched.at === 0 && matched.startMatch) return 150;
    return isWordStartHere ? 1 : 0;
  }
  // Only the case differs here. That costs 1 at a word's start, or for a small pattern letter in a
  // word whose capital was matched exactly.
  return isWordStartHere || (isLowerCase(wanted) && matched.humpUpper) ? -1 : 0;
}
