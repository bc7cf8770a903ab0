import type { EditorState, PluginView } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { getSectionBandColor } from './sectionColors';
import { type Section, sectionsOf } from './sections';

const haveSameShape = (one: readonly Section[], other: readonly Section[]): boolean =>
  one.length === other.length &&
  one.every(
    ({ separator, blocks }, index) =>
      separator === other[index]?.separator && blocks.length === other[index].blocks.length,
  );

/** The coloured strips beside the sections. Measuring them for every key would cost more than the key itself. */
export class SectionBands implements PluginView {
  private readonly overlay = document.createElement('div');
  private readonly observer = new ResizeObserver(() => this.draw());

  constructor(private readonly view: EditorView) {
    this.overlay.className = 'relative';
    this.observer.observe(view.dom);
  }

  update({ state, dom }: EditorView, before: EditorState): void {
    if (haveSameShape(sectionsOf(before.doc), sectionsOf(state.doc))) return;
    // Watching anew calls back once, when the browser has laid the page out anyway.
    this.observer.unobserve(dom);
    this.observer.observe(dom);
  }

  destroy(): void {
    this.observer.disconnect();
    this.overlay.remove();
  }

  private draw(): void {
    const { view, overlay } = this;
    if (overlay.nextSibling !== view.dom) view.dom.before(overlay);
    const sections = sectionsOf(view.state.doc);
    const origin = overlay.getBoundingClientRect().top;
    const bands = sections.flatMap(({ separator, from, blocks, colorIndex }) => {
      if (sections.length === 1 || (!separator && blocks.length === 0)) return [];
      const first = separator ? view.nodeDOM(from) : view.dom.firstElementChild;
      const last = view.nodeDOM(blocks.at(-1)?.pos ?? from);
      if (!(first instanceof Element && last instanceof Element)) return [];
      const { top } = first.getBoundingClientRect();
      const band = document.createElement('div');
      band.className = 'section-indicator-overlay';
      band.style.top = `${top - origin}px`;
      band.style.height = `${last.getBoundingClientRect().bottom - top}px`;
      band.style.background = getSectionBandColor(colorIndex);
      return band;
    });
    overlay.replaceChildren(...bands);
  }
}
