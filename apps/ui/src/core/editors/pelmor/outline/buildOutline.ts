/*
 * Turns a document into the plain data of its outline. Each section's top blocks go through
 * addBlock, which lists a block, reads it as the section's method or address, descends into it or
 * leaves it out, as its registered metadata says. Sections that end up with nothing are then
 * dropped.
 */
import type { Node } from '@tiptap/pm/model';
import { askPlugin } from '../../../../plugins/askPlugin';
import { getBlockOutlineMeta } from '../../../../plugins/blockRegistries';
import { sectionLabel, sectionsOf } from '../sections/sections';

export interface OutlineBlock {
  type: string;
  pos: number;
  preview?: string;
  rowCount?: number;
}

export interface OutlineSection {
  /** Its number in the editor, where sections without blocks count too. */
  sectionIndex: number;
  label: string;
  colorIndex: number;
  blocks: OutlineBlock[];
  methodText?: string;
  urlText?: string;
}

const PREVIEW_LENGTH = 36;

/**
 * A document title doesn't count, as addBlock leaves it out.
 */
export const hasContent = ({ methodText, urlText, blocks }: OutlineSection): boolean =>
  Boolean(methodText || urlText || blocks.length > 0);

function addBlock(section: OutlineSection, node: Node, pos: number): void {
  const { attrs } = node;
  const type = node.type.name;
  const meta = getBlockOutlineMeta(type);
  if (type === 'title' || meta?.skip) return;
  if (!meta) {
    // The blank keeps nested blocks apart: items `a` and `b` read `a b`. Of 40 characters the
    // first 36 are shown, with an ellipsis.
    const text = node.textBetween(0, node.content.size, ' ').trim();
    const preview = text.length > PREVIEW_LENGTH ? `${text.slice(0, PREVIEW_LENGTH)}…` : text;
    section.blocks.push({ type, pos, preview: preview || undefined });
  } else if (meta.asSectionField) {
    const found = meta.asSectionField(attrs, node.textContent.trim());
    // Such a block gets no row of its own. If two blocks fill the same field, the later one wins.
    if (found?.field === 'methodText' || found?.field === 'urlText') section[found.field] = found.value;
  } else if (meta.transparent) {
    node.forEach((child, offset) => {
      // A child starts after its parent's opening token: with the parent at 10 and a first child
      // of size 5, the second child is at 10 + 1 + 5 = 16.
      addBlock(section, child, pos + 1 + offset);
    });
  } else {
    const preview = meta.getPreview?.(attrs, node.textContent);
    section.blocks.push({
      type,
      pos,
      preview,
      rowCount: meta.getRowCount?.(attrs, node.childCount, node.textContent, node),
    });
  }
}

/** The sections that have something to list; the last one when none has. */
export function buildOutline(doc: Node): OutlineSection[] {
  const all = sectionsOf(doc).map((source) => {
    const { index: sectionIndex, colorIndex } = source;
    const section: OutlineSection = { sectionIndex, label: sectionLabel(source), colorIndex, blocks: [] };
    for (const { node, pos } of source.blocks)
      askPlugin(`The outline entry of "${node.type.name}"`, () => addBlock(section, node, pos));
    return section;
  });
  const listed = all.filter(hasContent);
  // The last section is kept so that the outline can say it is empty.
  return listed.length > 0 ? listed : all.slice(-1);
}
