import { Extension } from '@tiptap/core';
import { Plugin } from '@tiptap/pm/state';

/**
 * At each commit anywhere on the page, React walks through the focused element to note its selection, if that says
 * `contentEditable === 'true'`: milliseconds in a long document, for a selection that the editor keeps itself. The
 * browser goes by the attribute, which stays.
 */
export const hideSelectionFromReact = Extension.create({
  name: 'hideSelectionFromReact',
  addProseMirrorPlugins: () => [
    new Plugin({
      view({ dom }) {
        Object.defineProperty(dom, 'contentEditable', {
          value: 'inherit',
          configurable: true,
          writable: true,
        });
        return {};
      },
    }),
  ],
});
