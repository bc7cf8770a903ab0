import { Extension } from '@tiptap/core';

/** Mod+Enter sends a request. Where there is none to send, it must not break the line. */
export const swallowModEnter = Extension.create({
  name: 'swallowModEnter',
  addKeyboardShortcuts: () => ({ 'Mod-Enter': () => true }),
});
