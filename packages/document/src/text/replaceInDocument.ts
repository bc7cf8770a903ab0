import { isMapping } from '../blocks/isMapping';
import { splitBlock } from '../blocks/readBlock';
import { readYaml } from '../yaml/readYaml';
import { writeYaml } from '../yaml/writeYaml';
import { findPelmFences, type PelmFence } from './findPelmFences';
import { findBodyStart } from './frontMatter';

/** A place in a text, and what takes it. */
export interface TextEdit {
  start: number;
  end: number;
  text: string;
}

// Around a place, so that it can be found again in what the YAML says.
const [OPEN, CLOSE] = ['\uE0F2', '\uE0F3'];
const marks = new RegExp(`${OPEN}(\\d+)${OPEN}([^${CLOSE}]*)${CLOSE}`, 'g');
const withoutMarks = (text: string) => text.replace(marks, '$2');

/** Names of blocks and of their parts, which other texts refer to. */
const isName = (key: string): boolean => key === 'type' || /^uid$|Uid$/.test(key);

const same = (one: unknown, other: unknown): boolean => JSON.stringify(one) === JSON.stringify(other);

class Mismatch extends Error {}

/** Applies the edits that lie inside this YAML. Gives back undefined for one that would change more than a text. */
class YamlEditor {
  private readonly applied = new Set<number>();

  constructor(
    private readonly yaml: string,
    private readonly edits: readonly TextEdit[],
  ) {}

  private change(change: (edit: TextEdit, index: number) => string, chosen: readonly number[]): string {
    let [result, from] = ['', 0];
    for (const index of chosen) {
      const edit = this.edits[index] as TextEdit;
      result += this.yaml.slice(from, edit.start) + change(edit, index);
      from = edit.end;
    }
    return result + this.yaml.slice(from);
  }

  /** The value with its marked places replaced; `before` is the same value without marks. */
  private replaceIn(before: unknown, marked: unknown, key: string): unknown {
    if (Array.isArray(marked)) {
      if (!Array.isArray(before) || before.length !== marked.length) throw new Mismatch();
      return marked.map((item, index) => this.replaceIn(before[index], item, key));
    }
    if (isMapping(marked)) {
      const entries = Object.entries(marked).map(([name, value]) => [withoutMarks(name), value] as const);
      if (
        !isMapping(before) ||
        !same(
          Object.keys(before),
          entries.map(([name]) => name),
        )
      )
        throw new Mismatch();
      return Object.fromEntries(
        entries.map(([name, value]) => [name, this.replaceIn(before[name], value, name)]),
      );
    }
    if (typeof marked !== 'string' || !marked.includes(OPEN)) {
      if (!same(before, marked)) throw new Mismatch();
      return before;
    }
    const isText = typeof before === 'string';
    const plain = withoutMarks(marked);
    if (!same(before, isText ? plain : readYaml(plain))) throw new Mismatch();
    if (isName(key)) return before;
    const changed = marked.replace(marks, (_, index: string) => {
      this.applied.add(Number(index));
      return this.edits[Number(index)]?.text ?? '';
    });
    return isText ? changed : readYaml(changed);
  }

  private attempt(before: unknown, chosen: readonly number[]): unknown {
    this.applied.clear();
    const mark = ({ start, end }: TextEdit, index: number) =>
      OPEN + index + OPEN + this.yaml.slice(start, end) + CLOSE;
    try {
      return this.replaceIn(before, readYaml(this.change(mark, chosen)), '');
    } catch {
      return undefined;
    }
  }

  apply(): { yaml: string; applied: ReadonlySet<number> } {
    const before = readYaml(this.yaml);
    const all = [...this.edits.keys()];
    // One that lies on the YAML's own signs spoils the reading of the others.
    const after =
      this.attempt(before, all) ??
      this.attempt(
        before,
        all.filter((index) => this.attempt(before, [index]) !== undefined),
      );
    if (after === undefined || this.applied.size === 0) return { yaml: this.yaml, applied: new Set() };
    const written = this.change(
      ({ text }) => text,
      all.filter((index) => this.applied.has(index)),
    );
    return { yaml: says(written, after) ? written : writeYaml(after), applied: this.applied };
  }
}

function says(yaml: string, value: unknown): boolean {
  try {
    // No line of it may end the block.
    return !/^(?:---|```)/m.test(yaml) && same(readYaml(yaml), value);
  } catch {
    return false;
  }
}

/** Where a block's YAML stands in the document. Throws where it can't be read. */
function locateYaml(
  text: string,
  { start, end, body, isConflict }: PelmFence,
): { start: number; end: number } {
  const line = text.slice(0, start).split('\n').length;
  if (isConflict) throw new Error(`It has merge conflicts, from line ${line}.`);
  const bodyStart = text.indexOf(body, text.indexOf('\n', start));
  try {
    const { yaml } = splitBlock(body);
    readYaml(yaml);
    const from = text.indexOf(yaml, text.indexOf('---', bodyStart) + 3);
    if (bodyStart >= 0 && from >= 0 && from + yaml.length <= end)
      return { start: from, end: from + yaml.length };
  } catch {
    // Told below.
  }
  throw new Error(`The block at line ${line} can't be read.`);
}

/**
 * Replaces places of a document's file. Its prose and values stand in YAML, where a "#" or a ": " would mean something
 * else: such a text is written anew. What isn't text stays, such as the types of blocks; `isReplaced` tells for each edit.
 * Throws where the document would say something else than the old texts with their replacements.
 */
export function replaceInDocument(
  original: string,
  given: readonly TextEdit[],
): { text: string; isReplaced: boolean[] } {
  const hasReturns = original.includes('\r\n') && !/(?<!\r)\n/.test(original);
  const text = hasReturns ? original.replaceAll('\r\n', '\n') : original;
  let [read, returns] = [0, 0];
  const place = (offset: number) => {
    for (; read < offset; read++) if (original[read] === '\r' && original[read + 1] === '\n') returns += 1;
    return offset - returns;
  };
  const edits = given.map((edit) => ({
    start: hasReturns ? place(edit.start) : edit.start,
    end: hasReturns ? place(edit.end) : edit.end,
    text: edit.text.replaceAll('\r\n', '\n'),
  }));

  const isReplaced = edits.map(() => true);
  const fences = findPelmFences(text);
  const bodyStart = findBodyStart(text);
  const pieces: string[] = [];
  let [from, next] = [0, 0];
  const copyUntil = (end: number) => {
    for (; next < edits.length && (edits[next]?.start ?? 0) < end; next++) {
      const edit = edits[next] as TextEdit;
      if (edit.end > end) throw new Error('A match goes beyond the edge of a block.');
      pieces.push(text.slice(from, edit.start), edit.text);
      from = edit.end;
    }
    pieces.push(text.slice(from, end));
    from = end;
  };
  for (const fence of fences) {
    copyUntil(fence.start);
    const count = edits.slice(next).findIndex(({ start }) => start >= fence.end);
    const inside = edits.slice(next, count < 0 ? undefined : next + count);
    if (inside.length > 0) {
      const { start, end } = locateYaml(text, fence);
      const isIn = (edit: TextEdit) => edit.start >= start && edit.end <= end;
      const own = inside
        .filter(isIn)
        .map((edit) => ({ ...edit, start: edit.start - start, end: edit.end - start }));
      const { yaml, applied } = new YamlEditor(text.slice(start, end), own).apply();
      let index = 0;
      for (const edit of inside) isReplaced[next++] = isIn(edit) && applied.has(index++);
      pieces.push(text.slice(from, start), yaml);
      from = end;
    }
    pieces.push(text.slice(from, fence.end));
    from = fence.end;
  }
  copyUntil(Number.POSITIVE_INFINITY);

  const changed = pieces.join('');
  const isWhole =
    findPelmFences(changed).length === fences.length &&
    (edits.every(({ start }) => start >= bodyStart) || findBodyStart(changed) > 0 === bodyStart > 0);
  if (!isWhole) throw new Error('The replacement would change where its blocks begin and end.');
  return { text: hasReturns ? changed.replaceAll('\n', '\r\n') : changed, isReplaced };
}
