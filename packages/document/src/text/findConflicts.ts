/** What git writes into a file where a merge needs its user's decision. */
export interface Conflict {
  start: number;
  /** The end of the closing line. */
  end: number;
  /** Whether one side opens a block that it doesn't close, or the other way round. */
  changesBlock: boolean[];
}

function findMark(text: string, mark: string, from: number): { start: number; end: number } | undefined {
  const line = new RegExp(`^\\${mark}{7}(?: [^\\r\\n]*)?(?=\\r?\\n|(?![\\s\\S]))`, 'gm');
  line.lastIndex = from;
  const found = line.exec(text);
  return found ? { start: found.index, end: line.lastIndex } : undefined;
}

export function findConflicts(text: string): Conflict[] {
  const conflicts: Conflict[] = [];
  let at = text.indexOf('<<<<<<<');
  while (at >= 0) {
    const opening = findMark(text, '<', at);
    const middle = opening && findMark(text, '=', opening.end);
    const closing = middle && findMark(text, '>', middle.end);
    if (!closing) break;
    const sides = [text.slice(opening.end, middle.start), text.slice(middle.end, closing.start)];
    const changesBlock = sides.map((side) => (side.match(/^```/gm)?.length ?? 0) % 2 === 1);
    conflicts.push({ start: opening.start, end: closing.end, changesBlock });
    at = closing.end;
  }
  return conflicts;
}
