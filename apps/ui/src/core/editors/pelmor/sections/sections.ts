import type { Node } from '@tiptap/pm/model';
import type { Selection } from '@tiptap/pm/state';
import { toColorIndex } from './sectionColors';

/** The name of the blocks above the first separator. Renaming them puts a separator above them. */
export const FIRST_SECTION_LABEL = 'Request 1';
export const DEFAULT_SECTION_LABEL = 'New Request';

export interface Section {
  /** The number of separators up to and including its own. Responses are kept by it. */
  index: number;
  /** Null for section 0. */
  separator: Node | null;
  colorIndex: number;
  /** Where it starts and ends in the document, with its separator. */
  from: number;
  to: number;
  /** Its top-level blocks, without the separator. */
  blocks: { node: Node; pos: number }[];
}

export const isSeparator = (node: Node | null | undefined): boolean =>
  node?.type.name === 'request-separator';

export const isRequest = (node: Node): boolean => node.type.spec.singleton === 'request';

const known = new WeakMap<Node, readonly Section[]>();

/** A document's sections, by their index. Section 0 is always there, and empty when a separator comes first. */
export function sectionsOf(doc: Node): readonly Section[] {
  const found = known.get(doc);
  if (found) return found;
  let section: Section = { index: 0, separator: null, colorIndex: 0, from: 0, to: 0, blocks: [] };
  const sections = [section];
  doc.forEach((node, pos) => {
    if (isSeparator(node)) {
      const colorIndex = toColorIndex(node.attrs.colorIndex);
      section = { index: sections.length, separator: node, colorIndex, from: pos, to: pos, blocks: [] };
      sections.push(section);
    } else section.blocks.push({ node, pos });
    section.to = pos + node.nodeSize;
  });
  known.set(doc, sections);
  return sections;
}

/** The section around a position. The position of a separator belongs to the section that it starts. */
export function sectionAt(doc: Node, pos: number): Section {
  return sectionsOf(doc).reduce((found, section) => (section.from <= pos ? section : found));
}

/** The position of the cursor for `sectionAt`. What is typed between two sections belongs to the upper one. */
export const cursorPos = ({ from, empty }: Selection): number => (empty ? from - 1 : from);

export const sectionIndexAt = (doc: Node, pos: number): number => sectionAt(doc, pos).index;

/** The label that a separator was given; a file may hold a number there. */
export const separatorLabel = (separator: Node): string => String(separator.attrs.label ?? '');

/** The name under which a section is shown. */
export const sectionLabel = ({ separator }: Section): string =>
  separator ? separatorLabel(separator) || DEFAULT_SECTION_LABEL : FIRST_SECTION_LABEL;

/** What a response is stamped with. Section 0 and sections that don't exist give nothing. */
export function getSectionMeta(
  doc: Node | null | undefined,
  index: number,
): { sectionLabel?: string; sectionColorIndex?: number } {
  const section = doc && sectionsOf(doc)[index];
  if (!section?.separator) return {};
  const label = separatorLabel(section.separator);
  return { ...(label ? { sectionLabel: label } : {}), sectionColorIndex: section.colorIndex };
}

export const collectSectionLabels = (doc: Node): string[] =>
  sectionsOf(doc).flatMap(({ separator }) => (separator && separatorLabel(separator)) || []);
