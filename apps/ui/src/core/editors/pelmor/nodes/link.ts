/*
 * Adapts the link mark: typed markdown links become marks, and clicks open the address through the
 * bridge instead of navigating the page. Only `href` and `title` are read from HTML, and what is
 * rendered gets its `rel` here.
 */
import { InputRule, mergeAttributes } from '@tiptap/core';
import { Link } from '@tiptap/extension-link';
import { Plugin } from '@tiptap/pm/state';
import { bridge } from '../../../bridge';
import { coreAttributes } from '../schema/coreAttributes';

/**
 * `[docs](a.com)` gives the text `docs` and the address `a.com`. The lookbehind keeps a blank
 * before the bracket out of the match, so that replacing the match doesn't swallow it.
 */
const MARKDOWN_LINK = /(?<=^|\s)\[([^\]]+)\]\(([^\s)]+)\)$/;

export const link = Link.extend({
  inclusive: false,
  // A web page's classes and targets would keep the paragraph from being saved as markdown.
  addAttributes: () =>
    coreAttributes('link', {
      href: { parseHTML: (element) => element.getAttribute('href') },
      target: { rendered: false, parseHTML: () => null },
      rel: { rendered: false, parseHTML: () => null },
      class: { rendered: false, parseHTML: () => null },
      title: { parseHTML: (element) => element.getAttribute('title') },
    }),
  renderHTML(properties) {
    // The `rel` attribute is not rendered from the mark, so it has to be added before the parent
    // builds the tag.
    const HTMLAttributes = mergeAttributes(properties.HTMLAttributes, { rel: 'noopener noreferrer' });
    return this.parent?.({ ...properties, HTMLAttributes }) ?? ['a', 0];
  },
  addInputRules() {
    return [
      new InputRule({
        find: MARKDOWN_LINK,
        handler: ({ state: { tr, schema }, range, match: [, text = '', href] }) => {
          tr.replaceWith(range.from, range.to, schema.text(text, [this.type.create({ href })]));
          // What is typed next stays outside the link.
          tr.removeStoredMark(this.type);
        },
      }),
    ];
  },
  addProseMirrorPlugins() {
    const open = new Plugin({
      props: {
        handleDOMEvents: {
          click: (_view, event) => {
            // The click may land on an element inside the link, such as bold text.
            const address = (event.target as Element).closest('a')?.getAttribute('href');
            if (typeof address !== 'string') return false;
            event.preventDefault();
            // Whoever drags over a link wants to select it.
            if (address && document.getSelection()?.isCollapsed) bridge.openExternal(address);
            // The click counts as handled even when nothing is opened, as with an empty address or
            // a selection.
            return true;
          },
        },
      },
    });
    // Plugins are asked in order, so this one sees a click before those of the parent.
    return [open, ...(this.parent?.() ?? [])];
  },
}).configure({
  openOnClick: false,
  linkOnPaste: false,
  // Many a field or file has a name that could be a host's: `user.id`, `main.py`.
  shouldAutoLink: (text) => /^(?:[a-z][a-z\d+.-]*:\/\/|mailto:|www\.)/i.test(text),
  HTMLAttributes: { target: '_blank', rel: null },
});
