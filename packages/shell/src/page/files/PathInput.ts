/*
 * Joins a text field to a list of completions. Typing runs offer, which asks the given function
 * and draws its answer; arrow keys mark one of the offers, and take or show writes a path into the
 * field. The marked offer is kept only in the ariaSelected of its element. close raises the same
 * counter as offer, so an answer that comes after closing is dropped.
 */
import { element } from '../surface/element';

/** A field for a path, which offers how the last part could go on. */
export class PathInput {
  readonly input: HTMLInputElement;
  readonly root: HTMLElement;
  private readonly offers = element('div', {
    className: 'completions',
    role: 'listbox',
    id: 'completions',
    ariaLabel: 'Completions',
  });
  private latest = 0;

  constructor(
    label: string,
    private readonly complete: (typed: string) => Promise<string[]>,
  ) {
    this.input = element('input', {
      ariaLabel: label,
      spellcheck: false,
      autocomplete: 'off',
      role: 'combobox',
    });
    this.input.setAttribute('aria-controls', 'completions');
    this.input.ariaExpanded = 'false';
    this.input.oninput = () => void this.offer();
    this.input.onblur = () => this.close();
    this.root = element('div', { className: 'typed' }, this.input, this.offers);
  }

  private async offer(): Promise<void> {
    this.latest += 1;
    const call = this.latest;
    const typed = this.input.value;
    const paths = typed ? await this.complete(typed).catch(() => []) : [];
    // Newer typing, close or a lost focus makes this answer useless; drawing it would open offers
    // nobody asked for.
    if (call !== this.latest || !this.input.matches(':focus')) return;
    this.offers.replaceChildren(
      ...paths.slice(0, 50).map((path) => {
        const option = element('div', { role: 'option', ariaSelected: 'false' }, path);
        // The press must not take the focus from the field.
        option.onpointerdown = (event) => {
          event.preventDefault();
          this.take(path);
        };
        return option;
      }),
    );
    this.input.ariaExpanded = String(paths.length > 0);
  }

  private take(path: string): void {
    this.input.value = path;
    this.input.setSelectionRange(path.length, path.length);
    // Setting the value by script fires no input event, so the next offers are asked for here; a
    // folder just taken goes on to its content.
    void this.offer();
  }

  show(path: string): void {
    this.input.value = path;
    this.close();
  }

  private close(): void {
    this.latest += 1;
    this.offers.replaceChildren();
    this.input.ariaExpanded = 'false';
  }

  /** True when the key was for the completions. */
  onKey(event: KeyboardEvent): boolean {
    const options = [...this.offers.children] as HTMLElement[];
    // Without offers no key is handled here, so Tab and Escape keep their usual effect.
    if (!this.input.matches(':focus') || options.length === 0) return false;
    const selected = options.findIndex((option) => option.ariaSelected === 'true');
    if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      const step = event.key === 'ArrowDown' ? 1 : -1;
      // selected is -1 while nothing is marked. Of 3 offers, Down then gives (-1 + 1 + 3) % 3 = 0;
      // Up needs its own case, as the same sum would give 1 and not the last offer.
      const next =
        selected < 0 && step < 0 ? options.length - 1 : (selected + step + options.length) % options.length;
      options.forEach((option, index) => {
        option.ariaSelected = String(index === next);
      });
      options[next]?.scrollIntoView({ block: 'nearest' });
    } else if (event.key === 'Tab' && !event.shiftKey) {
      // Without a mark, Tab takes the first offer.
      this.take(options[Math.max(0, selected)]?.textContent ?? '');
    } else if (event.key === 'Enter') {
      // What was chosen is also gone to, which is the chooser's part.
      this.show(options[selected]?.textContent ?? this.input.value);
      return false;
    } else if (event.key === 'Escape') this.close();
    else return false;
    event.preventDefault();
    // Keeps a handled key from listeners further out, so Escape closes the offers alone.
    event.stopPropagation();
    return true;
  }
}
