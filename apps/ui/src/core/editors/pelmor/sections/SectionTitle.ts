import { NodeSelection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { scrollerOf } from '../views/scrollerOf';
import { getSeparatorColor } from './sectionColors';
import { cursorPos, isSeparator, sectionAt } from './sections';
import './sections.css';

const titles = new WeakMap<Node, SectionTitle>();

/** The row that names a section: a rule, the label, and a rule. The label is renamed in place. */
export class SectionTitle {
  readonly dom = document.createElement('div');
  private readonly label = document.createElement('span');

  constructor(
    private readonly view: EditorView,
    /** What an empty box stands for. */
    private readonly defaultLabel: string,
    /** Where its separator is, or will be once it has a name of its own. */
    private readonly getPos: () => number | undefined,
    private readonly rename: (label: string) => void,
  ) {
    this.dom.className = 'section-title';
    this.dom.contentEditable = 'false';
    this.label.title = 'Double-click to rename';
    this.label.addEventListener('dblclick', (event) => {
      event.stopPropagation();
      this.edit();
    });
    this.dom.append(this.label);
    titles.set(this.dom, this);
  }

  show(label: string, colorIndex: number): void {
    this.label.textContent = label;
    this.dom.style.setProperty('--section-color', getSeparatorColor(colorIndex));
  }

  /** Afterwards the title is selected, or whoever typed in `returnTo` goes on there. */
  edit(returnTo?: HTMLElement): void {
    if (!this.view.editable || !this.label.isConnected) return;
    const current = this.label.textContent;
    const scroller = scrollerOf(this.view);
    const place = scroller?.scrollTop ?? 0;
    const input = document.createElement('input');
    input.value = current === this.defaultLabel ? '' : current;
    input.placeholder = this.defaultLabel;
    input.ariaLabel = 'Section name';
    input.dataset.commitsOnBlur = '';

    // Taking the box away blurs it, which must not keep what Escape has dropped.
    const editing = new AbortController();
    const end = (keeps: boolean) => {
      editing.abort();
      input.replaceWith(this.label);
      const label = input.value.trim() || this.defaultLabel;
      if (keeps && label !== current) this.rename(label);
    };
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
      event.preventDefault();
      event.stopPropagation();
      end(event.key === 'Enter');
      (returnTo ?? this.view).focus({ preventScroll: true });
      // The box may have come into view from afar.
      if (returnTo) scroller?.scrollTo(0, place);
      else this.select();
    };
    const onBlur = ({ relatedTarget }: FocusEvent) => {
      end(true);
      if (!relatedTarget && !returnTo) this.select();
      // The user has gone to another window, and comes back to go on typing.
      if (!document.hasFocus()) this.view.focus();
    };
    input.addEventListener('keydown', onKeyDown, { signal: editing.signal });
    input.addEventListener('blur', onBlur, { signal: editing.signal });
    this.label.replaceWith(input);
    input.focus();
    input.select();
  }

  /** What is typed next comes below the title. The browser would put it into the nearest text, or an address. */
  private select(): void {
    const { doc, tr } = this.view.state;
    const pos = this.getPos();
    if (pos !== undefined && isSeparator(doc.nodeAt(pos)))
      this.view.dispatch(tr.setSelection(NodeSelection.create(doc, pos)));
  }
}

/** Renames the section that the cursor is in. False while the document has only one, whose name isn't shown. */
export function renameSection(view: EditorView): boolean {
  const { doc, selection } = view.state;
  const { separator, from } = sectionAt(doc, cursorPos(selection));
  const dom = separator ? view.nodeDOM(from) : view.dom.querySelector(':scope > .section-title');
  const title = dom && titles.get(dom);
  const isSelected = selection instanceof NodeSelection && isSeparator(selection.node);
  title?.edit(isSelected ? undefined : (document.activeElement as HTMLElement));
  return Boolean(title);
}
