import { EditorState, type Extension, type Text } from '@codemirror/state';
import { EditorView } from '@codemirror/view';

interface ViewOptions {
  parent: Element;
  doc: Text;
  extensions: Extension;
  /** The same for views whose extensions do the same. */
  kind: string;
}

export interface OpenView {
  view: EditorView;
  close(): void;
}

const spares = new WeakMap<Element, { view: EditorView; kind: string }>();

/** The browser keeps the editor that had the focus last, and with it a text of up to 50 MB. */
function destroy(view: EditorView): void {
  view.setState(EditorState.create());
  view.destroy();
}

function takeSpare(parent: Element, kind?: string): EditorView | undefined {
  const spare = spares.get(parent);
  spares.delete(parent);
  if (spare?.kind === kind) return spare?.view;
  if (spare) destroy(spare.view);
  return undefined;
}

/**
 * A new editor lays the page out twice, which is half the time of showing a small response. So one that was closed in
 * the same commit takes the new text, unless the user has scrolled, folded, selected or searched in it.
 */
export function openView({ parent, doc, extensions, kind }: ViewOptions): OpenView {
  const spare = takeSpare(parent, kind);
  spare?.dispatch({
    changes: { from: 0, to: spare.state.doc.length, insert: doc },
    selection: { anchor: 0 },
  });
  const view = spare ?? new EditorView({ parent, doc, extensions });
  const untouched = view.state;
  let hasScrolled = false;
  const noteScroll = () => {
    hasScrolled = true;
  };
  view.scrollDOM.addEventListener('scroll', noteScroll);
  return {
    view,
    close() {
      view.scrollDOM.removeEventListener('scroll', noteScroll);
      if (hasScrolled || view.state !== untouched) return destroy(view);
      spares.set(parent, { view, kind });
      queueMicrotask(() => takeSpare(parent));
    },
  };
}
