import { stringify } from 'yaml';

// A line that a reader of the document would take for the end of the block or of its fence.
const endsBlock = /^(?: {0,3}(?:```|~~~)|---$)/m;
// The serialiser drops a blank from a text of nothing but blanks and line breaks.
const onlyWhiteSpace = /\|\d?\+\n[ \t]*\n/;
// Paths are rewritten line by line when files move.
const holdsPath = /^\s*(?:- )?(?:originalFile|filePath): /m;

const style = {
  aliasDuplicateObjects: false,
  blockQuote: 'literal',
  // Line breaks written as line breaks inside quotes lose blanks next to them.
  doubleQuotedMinMultiLineLength: Number.MAX_SAFE_INTEGER,
} as const;

/** Writes a block's YAML, ending with a line break, so that no line of it can end its fence. */
export function writeYaml(value: unknown): string {
  const text = stringify(value, style);
  if (endsBlock.test(text) || onlyWhiteSpace.test(text)) {
    return stringify(value, { ...style, blockQuote: false, singleQuote: false, lineWidth: 0 });
  }
  return holdsPath.test(text) ? stringify(value, { ...style, lineWidth: 0 }) : text;
}
