import { type Extension, MapMode, Prec, StateField, type Transaction } from '@codemirror/state';
import { EditorView } from '@codemirror/view';

// Editors close brackets, quotes and tags by themselves. Whoever types the end all the same must not have it twice.

/** A key brings one letter, so a bracket at the end of more came by itself. */
function bracketsAddedBy({ changes, newDoc }: Transaction): number[] {
  const places: number[] = [];
  changes.iterChanges((_from, _to, start, end) => {
    if (end - start > 1 && /[)\]}]/.test(newDoc.sliceString(end - 1, end))) places.push(end - 1);
  });
  return places;
}

/** Where such brackets stand, the inner ones first, until the cursor is moved. */
const addedBrackets = StateField.define<readonly number[]>({
  create: () => [],
  update(places, transaction) {
    const isTyped = transaction.isUserEvent('input.type');
    if (!transaction.docChanged) return transaction.selection && !isTyped ? [] : places;
    const kept = places.flatMap((at) => transaction.changes.mapPos(at, 1, MapMode.TrackAfter) ?? []);
    return isTyped ? [...bracketsAddedBy(transaction), ...kept] : kept;
  },
});

/** Enter between two brackets moves the closing ones to another line, where `closeBrackets` doesn't look for them. */
const typeOverBracket = EditorView.inputHandler.of((view, from, to, letter) => {
  const { doc, selection } = view.state;
  const at = view.state.field(addedBrackets).find((place) => place >= to);
  if (at === undefined || from !== to || selection.ranges.length > 1) return false;
  if (doc.sliceString(from, at + 1).trim() !== letter) return false;
  const [line, bracketLine] = [doc.lineAt(from), doc.lineAt(at)];
  const isBlank = doc.sliceString(line.from, from).trim() === '';
  const changes = isBlank ? { from: line.from, to: bracketLine.from } : { from, to: at };
  const isSameLine = line.from === bracketLine.from;
  view.dispatch({
    ...(!isSameLine && { changes }),
    selection: { anchor: isSameLine ? at + 1 : at + 1 - (changes.to - changes.from) },
    scrollIntoView: true,
    userEvent: 'input.type',
  });
  return true;
});

/** At these letters, languages add the end of a tag or of a docstring, and would keep it beside the typed one. */
const leaveOpen = EditorView.inputHandler.of((view, from, to, letter, insert) => {
  const { doc } = view.state;
  const isThirdQuote =
    /^["']$/.test(letter) &&
    doc.sliceString(from - 2, from) === letter + letter &&
    doc.sliceString(to, to + 1) !== letter;
  if (letter !== '>' && letter !== '/' && !isThirdQuote) return false;
  view.dispatch(insert());
  return true;
});

export const asTyped: Extension = [addedBrackets, Prec.highest([typeOverBracket, leaveOpen])];
