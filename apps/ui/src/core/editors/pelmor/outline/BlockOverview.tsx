/*
 * Lists the sections of a document with their blocks, and scrolls the editor to whatever is
 * clicked. The data and the folding state come from useOutline; clicks leave as window events, so
 * the outline needs no hold on the editor's view. A document with separators gets a foldable row
 * for each listed section, while one without them shows its blocks directly, below a row for the
 * request if it has a method or an address.
 */
import type { Editor } from '@tiptap/core';
import { ChevronDown, ChevronRight, ListTree } from 'lucide-react';
import type { ReactNode } from 'react';
import { getSectionColor } from '../sections/sectionColors';
import { hasContent, type OutlineSection } from './buildOutline';
import { OutlineBlockRow } from './OutlineBlockRow';
import { useOutline } from './useOutline';

/**
 * Six hex digits are needed, because the badge appends two for its opacity: `#888888` becomes
 * `#88888825`.
 */
const FIRST_SECTION_COLOR = '#888888';

/**
 * Takes the section's number in the editor, not its place in the list. The two differ as soon as
 * an empty section is left out.
 */
const scrollToSection = (sectionIndex: number) =>
  window.dispatchEvent(new CustomEvent('pelmor:scroll-to-section', { detail: { sectionIndex } }));

interface SectionRowProps {
  section: OutlineSection;
  /** Absent where the document is one section, which doesn't fold. */
  fold?: { isExpanded: boolean; toggle(): void };
}

function SectionRow({ section, fold }: SectionRowProps): ReactNode {
  const { sectionIndex, colorIndex, methodText, urlText, label } = section;
  const color = sectionIndex === 0 ? FIRST_SECTION_COLOR : getSectionColor(colorIndex);
  // An empty section has nothing to fold: it shows no chevron, and a click on it only scrolls.
  const folds = hasContent(section) ? fold : undefined;
  const Chevron = folds?.isExpanded ? ChevronDown : ChevronRight;
  return (
    <button
      type="button"
      aria-expanded={folds?.isExpanded}
      className="flex h-7 w-full items-center gap-1.5 px-2 text-left hover:bg-hover"
      onClick={() => {
        scrollToSection(sectionIndex);
        folds?.toggle();
      }}
    >
      {fold && <span className="h-3.5 w-0.75 shrink-0 rounded-full" style={{ background: color }} />}
      {methodText && (
        <span
          className="max-w-20 shrink-0 truncate rounded-[3px] px-1 font-mono text-2xs font-bold"
          // The section's colour alone is too pale for text on a light theme.
          style={{ color: `color-mix(in srgb, ${color} 45%, var(--fg-primary))`, background: `${color}25` }}
        >
          {methodText}
        </span>
      )}
      <span className="flex-1 truncate font-medium">{urlText || (fold && label)}</span>
      {folds && <Chevron size={14} className="shrink-0 text-text-muted" />}
    </button>
  );
}

/** The outline of the active document. */
export function BlockOverview({ editor }: { editor: Editor }): ReactNode {
  const { sections, expanded, toggle } = useOutline(editor);
  // Looks at the numbers and not at the length of the list: if only the third section has content,
  // the list holds one entry with index 2, and the document still has separators.
  const hasSeparators = sections.some(({ sectionIndex }) => sectionIndex > 0);
  return (
    <>
      <div className="flex h-7 shrink-0 items-center gap-1.5 border-b border-border px-2 text-xs text-text-muted">
        <ListTree size={14} />
        <span className="font-semibold tracking-[.06em] uppercase">Outline</span>
        {hasSeparators && (
          <span className="ml-auto">
            {sections.length} {sections.length === 1 ? 'section' : 'sections'}
          </span>
        )}
      </div>
      <div className="min-h-0 flex-1 overflow-y-auto py-1">
        {sections.map((section, index) => {
          // Folding goes by the place in the list, as in useOutline. Without separators there is
          // no way to unfold, so the blocks are always shown.
          const isExpanded = !hasSeparators || expanded.has(index);
          return (
            <div key={section.sectionIndex}>
              {hasSeparators && (
                <SectionRow section={section} fold={{ isExpanded, toggle: () => toggle(index) }} />
              )}
              {!hasSeparators && (section.methodText || section.urlText) && <SectionRow section={section} />}
              {isExpanded &&
                // biome-ignore lint/suspicious/noArrayIndexKey: positions change with every key, and rows have no state
                section.blocks.map((block, place) => <OutlineBlockRow key={place} {...block} />)}
              {!hasContent(section) && <div className="py-0.75 pl-5 text-text-muted">Empty</div>}
            </div>
          );
        })}
      </div>
    </>
  );
}
