import { Fragment } from '@tiptap/pm/model';
import { Selection, type Transaction } from '@tiptap/pm/state';
import { placeToType } from '../schema/placeToType';
import { pickSectionColorIndex } from './sectionColors';
import { generateSectionName } from './sectionNames';
import { collectSectionLabels, sectionAt, sectionsOf } from './sections';

/** Starts a section below the selection's block and puts the cursor into its `line`. Blocks without a section get one too. */
export function insertSection(tr: Transaction, line = tr.doc.type.schema.node('paragraph')): Transaction {
  const { doc, selection } = tr;
  const { schema } = doc.type;
  const separator = (colorIndex: number, label: string) =>
    schema.node('request-separator', { colorIndex, label });

  const sections = sectionsOf(doc);
  const current = sectionAt(doc, selection.from);
  const color = pickSectionColorIndex(current.colorIndex, sections[current.index + 1]?.colorIndex ?? -1);
  const label = generateSectionName(collectSectionLabels(doc));
  const isFirst = sections.length === 1;
  const { $from, to } = selection;
  const end = $from.depth > 0 ? $from.after(1) : to;
  const isEmpty = $from.depth === 1 && $from.parent.content.size === 0;
  const start = isEmpty ? $from.before(1) : end;
  const above = isEmpty && !isFirst ? [placeToType(schema)] : [];

  const added = Fragment.from([...above, separator(color, label)]);
  tr.replaceWith(start, end, added.addToEnd(line));
  tr.setSelection(Selection.near(tr.doc.resolve(start + added.size)));
  if (isFirst && start > 0)
    tr.insert(0, separator(pickSectionColorIndex(0, color), generateSectionName([label])));
  return tr.scrollIntoView();
}
