import type { TextPiece } from '@pelmor/contract';
import type { IpcEvent } from '@pelmor/shell';

const arriving = new WeakMap<IpcEvent['page'], Map<string, string[]>>();

/** Long texts come from a page in pieces. The last one gives the whole text, the others nothing. */
export function gatherPieces(
  { page }: IpcEvent,
  name: string,
  text: string,
  { isFirst, isLast }: TextPiece,
): string | null {
  const texts = arriving.get(page) ?? new Map<string, string[]>();
  arriving.set(page, texts);
  if (isFirst) texts.set(name, []);
  const pieces = texts.get(name);
  if (!pieces) throw new Error('The beginning of the text is missing, so it was not saved. Save it again.');
  pieces.push(text);
  if (!isLast) return null;
  texts.delete(name);
  return pieces.join('');
}
