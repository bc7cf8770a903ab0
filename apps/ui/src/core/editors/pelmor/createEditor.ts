import { type AnyExtension, Editor, type Storage } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { EditorState, type Selection } from '@tiptap/pm/state';
import { type DropBroken, guardUpdates } from './guardUpdates';
import './document.css';

interface EditorOptions {
  extensions: AnyExtension[];
  editable: boolean;
  attributes: Record<string, string>;
  storage: Pick<Storage, 'tabId' | 'panelId' | 'source' | 'saveIds'>;
  dropBroken?: DropBroken;
}

/** An editor that is still empty: `EditorContent` draws all blocks anew when it mounts, so they come after that. */
export function createEditor(options: EditorOptions): Editor {
  const { extensions, editable, attributes, storage, dropBroken } = options;
  return new Editor({
    extensions,
    editable,
    injectCSS: false,
    // It compares the documents after every key, for an event that nothing hears.
    enableCoreExtensions: { delete: false },
    editorProps: {
      attributes: { ...attributes, class: `pelmor-document ${attributes.class}` },
      // Whoever types at the lower end sees the rest of the row, and a bit of what follows.
      scrollThreshold: { top: 0, right: 0, bottom: 32, left: 0 },
      scrollMargin: { top: 5, right: 5, bottom: 48, left: 5 },
    },
    onBeforeCreate: ({ editor }) => {
      Object.assign(editor.storage, storage, { instanceId: crypto.randomUUID() });
      // The framework gathers the attributes of all types anew for each type that has a view: 40 ms at every opening.
      const { extensionManager } = editor;
      Object.defineProperty(extensionManager, 'attributes', { value: extensionManager.attributes });
      if (dropBroken) guardUpdates(editor, dropBroken);
    },
  });
}

/** Starts an editor afresh on a document. That is no edit and no undo step. */
export function loadDocument({ view }: Editor, doc: Node, selection?: Selection): void {
  view.updateState(EditorState.create({ doc, selection, plugins: view.state.plugins }));
  view.dispatch(view.state.tr.setMeta('fromFile', true).setMeta('addToHistory', false));
}
