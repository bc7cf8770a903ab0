import {
  type Document,
  isCollection,
  isMap,
  isNode,
  isPair,
  isScalar,
  isSeq,
  LineCounter,
  type Node,
  parseDocument,
  type YAMLMap,
} from 'yaml';

type Comment = string | null | undefined;

function join(...comments: Comment[]): Comment {
  const found = comments.filter((comment) => comment != null);
  return found.length > 0 ? found.join('\n') : undefined;
}

/**
 * Carries a file's comments over to the document that takes its place. As in a text editor, one on a line of its own
 * stays when the variable below it is removed, and one beside a variable goes with it.
 */
export function carryComments(text: string, after: Document): void {
  const before = parseWithComments(text);
  const first = isMap(before.contents) ? before.contents.items[0]?.key : undefined;
  // What stands apart above the first environment is about the file.
  const [, header, own] = /^(.*)\n\n(.*)$/s.exec((isNode(first) && first.commentBefore) || '') ?? [];
  if (isNode(first) && own !== undefined) first.commentBefore = own;
  after.commentBefore = join(before.commentBefore, header) ?? null;
  after.comment = join(carry(before.contents, after.contents), before.comment) ?? null;
}

/** Gives back the comments that belong above the value. */
function carry(before: unknown, after: unknown): Comment {
  if (isMap(before) && isMap(after) && after.items.length > 0) {
    const places = placesIn(before, after);
    let above = before.commentBefore;
    for (const [index, { key, value }] of before.items.entries()) {
      const next = after.items[places.get(index) ?? -1];
      above = join(above, linesIn(key), next ? carry(value, next.value) : linesIn(value));
      if (!isNode(next?.key) || above == null) continue;
      next.key.commentBefore = above;
      next.key.spaceBefore = next !== after.items[0] && isNode(key) && key.spaceBefore;
      above = undefined;
    }
    after.comment = join(above, before.comment);
    return undefined;
  }
  if (isSeq(before) && isSeq(after) && before.items.length === after.items.length) {
    for (const [index, item] of after.items.entries())
      if (isNode(item)) item.commentBefore = carry(before.items[index], item);
    after.comment = before.comment;
    return before.commentBefore;
  }
  if (isScalar(before) && isScalar(after)) after.comment = before.comment;
  return linesIn(before);
}

/** The comments that have a line of their own. */
function linesIn(part: unknown): Comment {
  if (isPair(part)) return join(linesIn(part.key), linesIn(part.value));
  if (!isCollection(part)) return isNode(part) ? part.commentBefore : undefined;
  return join(part.commentBefore, ...part.items.map(linesIn), part.comment);
}

/** Where a map's entries are in its later version. A new name in the place of one that is gone is its new name. */
function placesIn(before: YAMLMap, after: YAMLMap): Map<number, number> {
  const places = new Map<number, number>();
  const [earlier, names] = [namesIn(before), namesIn(after)];
  const indexes = new Map(earlier.map((name, index) => [name, index]));
  const kept = new Set(names);
  let last = -1;
  for (const [index, name] of names.entries()) {
    const next = earlier[last + 1];
    const isRenamed = next !== undefined && !kept.has(next);
    const place = indexes.get(name) ?? (isRenamed ? last + 1 : undefined);
    if (place === undefined) continue;
    last = place;
    places.set(place, index);
  }
  return places;
}

const namesIn = (map: YAMLMap): string[] =>
  map.items.map(({ key }) =>
    isScalar(key) && typeof key.value !== 'string' ? (key.source ?? '') : String(key),
  );

/** Below deeper comments, the parser takes those above an entry for the end of the entry before it. */
function parseWithComments(text: string): Document {
  const lines = text.split(/\r?\n/);
  const lineCounter = new LineCounter();

  function countAbove(key: Node): number {
    const { line, col } = lineCounter.linePos(key.range?.[0] ?? 0);
    let count = 0;
    for (let index = line - 2; /^\s*(#|$)/.test(lines[index] ?? '-'); index--) {
      const place = lines[index]?.indexOf('#') ?? -1;
      if (place >= 0 && place !== col - 1) break;
      if (place >= 0) count++;
    }
    return count;
  }

  function putBack(map: YAMLMap): void {
    let previous: unknown;
    for (const { key, value } of map.items) {
      const count = isNode(key) && isMap(previous) && !key.commentBefore ? countAbove(key) : 0;
      for (let part = previous; count > 0 && isMap(part); part = part.items.at(-1)?.value) {
        if (!part.comment || !isNode(key)) continue;
        const comments = part.comment.split('\n');
        let start = comments.length;
        for (let found = 0; found < count && start > 0; start--) if (comments[start - 1]) found++;
        key.commentBefore = comments.slice(start).join('\n');
        key.spaceBefore = comments[start - 1] === '';
        part.comment = comments.slice(0, start).join('\n').trimEnd() || undefined;
        break;
      }
      if (isMap(value)) putBack(value);
      previous = value;
    }
  }

  const document = parseDocument(text, { merge: true, prettyErrors: false, lineCounter });
  if (isMap(document.contents)) putBack(document.contents);
  return document;
}
