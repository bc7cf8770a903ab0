/*
 * Draws the entries of a folder as rows of a list box and keeps track of which are selected. show
 * sorts and draws them; clicks, arrow keys and typed letters then end in moveTo or toggle, which
 * change the selection, the active row and the anchor. Both finish with refresh, which copies that
 * state to the rows and reports it through onSelect. Entry i is drawn as child i of root with the
 * id file-i, and its row is found again by that place.
 */
import type { FolderEntry } from '../../wire';
import { element, icon } from '../surface/element';
import { icons } from './icons';

/** More than anybody reads; the path field leads to the rest. */
const MOST = 2000;

/**
 * Counts in thousands: 1500 has a logarithm of about 3.2, so power is 1 and the text "1.5 kB";
 * 25000 gives "25 kB". Sizes below 1000 skip the logarithm, which is -Infinity for 0, and the last
 * unit caps power at 4.
 */
function showSize(bytes: number): string {
  const units = ['B', 'kB', 'MB', 'GB', 'TB'];
  const power = bytes < 1000 ? 0 : Math.min(4, Math.floor(Math.log10(bytes) / 3));
  const scaled = bytes / 1000 ** power;
  return `${scaled.toFixed(power > 0 && scaled < 10 ? 1 : 0)} ${units[power]}`;
}

/** An option too, since a list box holds nothing else. */
const drawNote = (text: string) =>
  element('div', { className: 'note', role: 'option', ariaDisabled: 'true' }, text);

interface FolderListOptions {
  /**
   * When false, Shift no longer extends, and a click with Ctrl or Cmd selects just that row.
   */
  multiple: boolean;
  /** A double click or Enter. */
  onOpen(entry: FolderEntry): void;
  /**
   * Called after each change of the selection, and by show with an empty array.
   */
  onSelect(selected: FolderEntry[]): void;
}

/** The content of one folder, with a selection that keys and clicks change alike. */
export class FolderList {
  readonly root = element('div', { className: 'list', role: 'listbox', tabIndex: 0, ariaLabel: 'Files' });
  // Made with the list: the first of each costs every page that loads more than the rest of this script.
  private readonly byName = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });
  private readonly dates = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' });
  private entries: FolderEntry[] = [];
  private readonly selection = new Set<FolderEntry>();
  /**
   * The row that keys start from. It need not be selected: show leaves it at 0 with nothing
   * selected, and toggle may have just deselected it.
   */
  private active = 0;
  /**
   * The fixed end of a range; Shift moves the active row while this one stays.
   */
  private anchor = 0;
  private typed = '';
  private typedAt = 0;

  constructor(private readonly options: FolderListOptions) {
    this.root.ariaMultiSelectable = String(options.multiple);
  }

  get selected(): FolderEntry[] {
    // Filtering the entries gives the order of the rows, not the order of the clicks.
    return this.entries.filter((entry) => this.selection.has(entry));
  }

  show(entries: FolderEntry[]): void {
    // The subtraction is 1 when only the right entry is a folder, which puts folders first. Names
    // compare numerically, so "a2" comes before "a10".
    const order = (left: FolderEntry, right: FolderEntry) =>
      Number(right.isFolder) - Number(left.isFolder) || this.byName.compare(left.name, right.name);
    // Sorts a copy, as the array is the caller's, and cuts only afterwards, so that the first
    // names are the ones kept. Of 2300 entries 2000 are drawn, and the note counts 300 more.
    this.entries = [...entries].sort(order).slice(0, MOST);
    this.selection.clear();
    this.active = 0;
    this.anchor = 0;
    const rows = this.entries.map((entry, index) => this.drawRow(entry, index));
    const rest = entries.length - this.entries.length;
    if (rest > 0) rows.push(drawNote(`${rest} more. Type a path to reach them.`));
    if (rows.length === 0) rows.push(drawNote('Nothing to choose in here.'));
    this.root.replaceChildren(...rows);
    this.root.removeAttribute('aria-activedescendant');
    this.root.scrollTop = 0;
    this.options.onSelect(this.selected);
  }

  selectByName(name: string): void {
    const index = this.entries.findIndex((entry) => entry.name === name);
    if (index >= 0) this.moveTo(index, false);
  }

  private drawRow(entry: FolderEntry, index: number): HTMLElement {
    const row = element(
      'div',
      {
        className: entry.isFolder ? 'row folder' : 'row',
        id: `file-${index}`,
        role: 'option',
        ariaSelected: 'false',
        title: entry.name,
      },
      icon(entry.isFolder ? icons.folder : icons.file),
      element('span', {}, entry.name),
      // A large folder is listed without sizes and dates.
      element('span', { className: 'more' }, entry.isFolder || !entry.modified ? '' : showSize(entry.size)),
      element('span', { className: 'more' }, entry.modified ? this.dates.format(entry.modified) : ''),
    );
    row.onclick = (event) => {
      if (this.options.multiple && (event.ctrlKey || event.metaKey)) this.toggle(index);
      else this.moveTo(index, event.shiftKey);
    };
    row.ondblclick = () => this.options.onOpen(entry);
    return row;
  }

  private toggle(index: number): void {
    const entry = this.entries[index];
    if (!entry) return;
    // delete returns false for an entry that was not selected, and only then is it added.
    if (!this.selection.delete(entry)) this.selection.add(entry);
    this.active = index;
    this.anchor = index;
    this.refresh();
  }

  private moveTo(index: number, extends_: boolean): void {
    // Clamping also handles the infinite steps: among 10 entries End becomes 9 and Home 0. In an
    // empty folder the result is 0 and the slice below selects nothing.
    const next = Math.max(0, Math.min(index, this.entries.length - 1));
    if (!extends_ || !this.options.multiple) this.anchor = next;
    this.active = next;
    this.selection.clear();
    // The anchor may lie below the new row: anchor 5 and next 2 select rows 2 to 5, both ends
    // included.
    const [from, to] = [Math.min(this.anchor, next), Math.max(this.anchor, next)];
    for (const entry of this.entries.slice(from, to + 1)) this.selection.add(entry);
    this.refresh();
    this.root.children[next]?.scrollIntoView({ block: 'nearest' });
  }

  private refresh(): void {
    this.entries.forEach((entry, index) => {
      const row = this.root.children[index] as HTMLElement;
      row.ariaSelected = String(this.selection.has(entry));
      row.classList.toggle('active', index === this.active);
    });
    this.root.setAttribute('aria-activedescendant', `file-${this.active}`);
    this.options.onSelect(this.selected);
  }

  /** True when the key was for the list. */
  onKey(event: KeyboardEvent): boolean {
    if (!this.root.matches(':focus')) return false;
    // A height of 260 gives 10 - 1 = 9 steps; a very low list still moves by one.
    const page = Math.max(1, Math.floor(this.root.clientHeight / 26) - 1);
    const steps: Record<string, number> = {
      ArrowDown: 1,
      ArrowUp: -1,
      PageDown: page,
      PageUp: -page,
      Home: -Infinity,
      End: Infinity,
    };
    const step = steps[event.key];
    // Enter opens the active row even before anything is selected. With several rows selected it
    // returns false, which leaves the key to the caller.
    const entry = this.entries[this.active];
    if (step !== undefined) {
      // With nothing selected yet, the first arrow key selects the active row itself instead of
      // skipping it.
      const isFirst = this.selection.size === 0 && Math.abs(step) === 1;
      this.moveTo(isFirst ? this.active : this.active + step, event.shiftKey);
    } else if (event.key === 'Enter' && entry && this.selection.size <= 1) this.options.onOpen(entry);
    else if (event.key === ' ' && this.options.multiple) this.toggle(this.active);
    else if (
      event.key.length === 1 &&
      event.key !== ' ' &&
      !event.ctrlKey &&
      !event.metaKey &&
      !event.altKey
    ) {
      this.findByTyping(event.key);
    } else return false;
    event.preventDefault();
    return true;
  }

  private findByTyping(letter: string): void {
    const now = performance.now();
    // Letters less than 800 ms apart add up to one beginning; after a longer pause the search
    // starts afresh.
    this.typed = now - this.typedAt < 800 ? this.typed + letter.toLowerCase() : letter.toLowerCase();
    this.typedAt = now;
    // A single letter looks behind the active row, so repeating it slowly walks through the
    // matches. Further letters include the active row, which stays while it still fits.
    const from = this.typed.length > 1 ? this.active : this.active + 1;
    // Goes round once: with 5 entries and from 3 the order is 3, 4, 0, 1, 2.
    const inTurn = [...this.entries.keys()].map((index) => (from + index) % this.entries.length);
    const found = inTurn.find((index) => this.entries[index]?.name.toLowerCase().startsWith(this.typed));
    if (found !== undefined) this.moveTo(found, false);
  }
}
