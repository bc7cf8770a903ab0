import { Extension } from '@tiptap/core';

const SET_BY_DIALOGS = new Set<string | null>(['aria-hidden', 'data-aria-hidden', 'inert']);

interface ViewInternals {
  domObserver: { registerMutation(mutation: MutationRecord, added: Node[]): unknown };
}

/** A dialog marks the page behind it as hidden, block by block. The editor would read each of them anew as an edit. */
export const ignoreOverlayAttributes = Extension.create({
  name: 'ignoreOverlayAttributes',
  onCreate({ editor }) {
    const { domObserver } = editor.view as unknown as ViewInternals;
    const register = domObserver.registerMutation.bind(domObserver);
    domObserver.registerMutation = (mutation, added) =>
      SET_BY_DIALOGS.has(mutation.attributeName) ? null : register(mutation, added);
  },
});
