/**
 * The time that the browser takes to draw a letter with its accents, or a word in some scripts, grows with the square
 * of its length: 300 KB would freeze the window for minutes. The alphabets left out here do no harm.
 */
const SLOW_WORDS = /[^\s!-\u02ff\u0370-\u058f\u3000-\u9fff\uac00-\ud7ff]+/g;
const LONGEST_SLOW_WORD = 2000;

export const holdsSlowWord = (text: string): boolean =>
  text.match(SLOW_WORDS)?.some(({ length }) => length > LONGEST_SLOW_WORD) ?? false;
