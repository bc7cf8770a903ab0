import { isBlankText } from '../text/isBlankText';
import { type ConflictHunk, linesOfHunk, parseConflictMarkers } from './parseConflictMarkers';

/** Lines that begin and end outside a block on both sides. */
interface Stretch {
  written: string[];
  current: string[];
  incoming: string[];
  hunks: ConflictHunk[];
}

/** The fence of the block that is open after a line. */
function fenceAfter(fence: string | undefined, line: string): string | undefined {
  if (fence) return line.trim() === fence ? undefined : fence;
  return /^(`{3,})pelm\s*$/.exec(line)?.[1];
}

function stretchesOf(text: string): Stretch[] {
  const stretches: Stretch[] = [];
  let ours: string | undefined;
  let theirs: string | undefined;
  const add = (written: string[], current: string[], incoming: string[], hunks: ConflictHunk[]) => {
    const open = ours || theirs ? stretches.at(-1) : undefined;
    if (!open) stretches.push({ written, current: [...current], incoming: [...incoming], hunks });
    for (const line of written) open?.written.push(line);
    for (const line of current) open?.current.push(line);
    for (const line of incoming) open?.incoming.push(line);
    open?.hunks.push(...hunks);
    ours = current.reduce(fenceAfter, ours);
    theirs = incoming.reduce(fenceAfter, theirs);
  };
  for (const segment of parseConflictMarkers(text)) {
    if (segment.kind === 'text') for (const line of segment.lines) add([line], [line], [line], []);
    else add(linesOfHunk(segment.hunk), segment.hunk.current, segment.hunk.incoming, [segment.hunk]);
  }
  return stretches;
}

export const uidsOf = (lines: string[]): string[] =>
  lines.flatMap((line) => /^\s*uid: (\S+)/.exec(line)?.[1] ?? []);

/** Whether the sides have no block in common, and so are no two versions of one. */
function areUnrelated({ current, incoming, hunks }: Stretch): boolean {
  const ours = new Set(uidsOf(current));
  return (
    hunks.length > 0 && hunks.every(({ base }) => !base) && !uidsOf(incoming).some((uid) => ours.has(uid))
  );
}

function writeRun(run: Stretch[]): string[] {
  const all = (side: 'written' | 'current' | 'incoming') => run.flatMap((stretch) => stretch[side]);
  const [current, incoming, first] = [all('current'), all('incoming'), run[0]?.hunks[0]];
  const bothAdd = uidsOf(current).length > 0 && uidsOf(incoming).length > 0;
  return first && bothAdd ? linesOfHunk({ ...first, current, incoming }) : all('written');
}

/**
 * Where two people have added blocks at one place, git takes the lines that all blocks have for common, and weaves the
 * two into each other. This makes one hunk of whole blocks of them, so that both can be kept. Either side stays as it is.
 */
export function joinAddedBlocks(text: string): string {
  const written: string[][] = [];
  let run: Stretch[] = [];
  let blanks: Stretch[] = [];
  const endRun = () => {
    written.push(writeRun(run), ...blanks.map((blank) => blank.written));
    [run, blanks] = [[], []];
  };
  for (const stretch of stretchesOf(text)) {
    if (areUnrelated(stretch)) run.push(...blanks.splice(0), stretch);
    else if (run.length > 0 && stretch.written.every(isBlankText)) blanks.push(stretch);
    else {
      endRun();
      written.push(stretch.written);
    }
  }
  endRun();
  return written.flat().join('\n');
}
