import { Compartment } from '@codemirror/state';
import type { EditorView } from '@codemirror/view';
import { createStore } from 'zustand';
import { extensionOf, languageForFile } from './languages';
import { lintExtensionsForLanguage } from './lint';

const SHOWN_MS = 900;

/** Colours and lint of one editor. They cost time with the length of the text, so large files wait to be asked. */
export class FileHighlighting {
  readonly status = createStore<{ isOffered: boolean; isApplying: boolean }>()(() => ({
    isOffered: false,
    isApplying: false,
  }));
  private readonly slot = new Compartment();
  readonly extension = this.slot.of([]);
  private isOn = false;

  constructor(private source: string | null) {}

  offer(): void {
    if (!this.isOn && languageForFile(this.source ?? '')) this.status.setState({ isOffered: true });
  }

  /** Its file has another name now. */
  async follow(view: EditorView, source: string | null): Promise<void> {
    this.source = source;
    if (this.isOn) await this.apply(view);
  }

  /** As `apply`, telling what takes so long. */
  async applyToLargeFile(view: EditorView): Promise<void> {
    this.status.setState({ isOffered: false, isApplying: true });
    setTimeout(() => this.status.setState({ isApplying: false }), SHOWN_MS);
    await this.apply(view);
  }

  async apply(view: EditorView): Promise<void> {
    this.isOn = true;
    const { source } = this;
    const language = languageForFile(source ?? '');
    const support = await language?.load();
    // Renamed or closed while the language was loading.
    if (source !== this.source || !view.dom.isConnected) return;
    view.dispatch({
      effects: this.slot.reconfigure([support ?? [], lintExtensionsForLanguage(extensionOf(source ?? ''))]),
    });
  }
}
