import { Scalar, type ScalarTag, Schema, stringify } from 'yaml';
import { stringifyString } from 'yaml/util';
import { readYaml } from './readYaml';

const textTag = 'tag:yaml.org,2002:str';

/** Whether a text that takes several lines reads back, and no line of it can be taken for the end of the fence. */
function isSound(written: string, value: string, indent: string): boolean {
  if (indent.length < 4 && /\n {0,3}```/.test(written)) return false;
  if (!value.includes('\n') || (written.startsWith('|') && value.trim() !== '')) return true;
  // The serialiser loses blanks next to some line breaks of a text.
  return (readYaml(`text: ${written.replaceAll(`\n${indent}`, '\n  ')}`) as { text: unknown }).text === value;
}

/** Texts as the serialiser writes them, but for those that would not come back: they become one escaped line. */
const textStyle: ScalarTag = {
  identify: (value) => typeof value === 'string',
  default: true,
  tag: textTag,
  resolve: (value) => value,
  stringify(item, context, onComment, onChompKeep) {
    const value = item.value as string;
    const own = Object.assign({ actualString: true }, context);
    if (isPath(item)) own.options = { ...own.options, lineWidth: 0 };
    const written = stringifyString(item as Scalar, own, onComment, onChompKeep);
    const isReadable = !/[\uFFFE\uFFFF]/.test(value);
    if (isReadable && (!written.includes('\n') || isSound(written, value, context.indent))) return written;
    own.options = { ...own.options, lineWidth: 0, doubleQuotedMinMultiLineLength: Number.MAX_SAFE_INTEGER };
    return stringifyString(Object.assign(new Scalar(value), { type: Scalar.QUOTE_DOUBLE }), own);
  },
};

const schema = new Schema({
  customTags: (tags) => tags.map((tag) => (typeof tag === 'object' && tag.tag === textTag ? textStyle : tag)),
});
export type BlockQuote = 'literal' | 'folded';
const options = { aliasDuplicateObjects: false, schema };

// Paths are rewritten line by line when files move.
const holdsPath = /(?:originalFile|filePath): /;

function markPath(key: unknown, value: unknown): unknown {
  const isPath = typeof value === 'string' && (key === 'originalFile' || key === 'filePath');
  return isPath ? Object.assign(new Scalar(value), { type: Scalar.PLAIN }) : value;
}

function isPath(item: { type?: unknown }): boolean {
  return item.type === Scalar.PLAIN;
}

/**
 * Writes a block's YAML, ending with a line break, so that no line of it can end its fence. Texts of several lines are folded
 * when one of them is long, unless `blockQuote` says how.
 */
export function writeYaml(value: unknown, blockQuote?: BlockQuote): string {
  const own = blockQuote ? { ...options, blockQuote } : options;
  const text = stringify(value, own);
  return holdsPath.test(text) ? stringify(value, markPath, own) : text;
}
