import { mergeAttributes, Node } from '@tiptap/core';
import { BulletList, OrderedList } from '@tiptap/extension-list';
import { Paragraph } from '@tiptap/extension-paragraph';
import { StarterKit } from '@tiptap/starter-kit';
import { coreAttributes } from '../schema/coreAttributes';

const paragraph = Paragraph.extend({
  // Otherwise the first key typed in a paragraph turns its line ends into something else.
  whitespace: 'pre',
  parseHTML: () => [{ tag: 'p', preserveWhitespace: false }],
});

const tight = { rendered: false, parseHTML: (list: HTMLElement) => !list.querySelector(':scope > li > p') };

const bulletList = BulletList.extend({ addAttributes: () => coreAttributes('bulletList', { tight }) });

const orderedList = OrderedList.extend({
  addAttributes: () => coreAttributes('orderedList', { tight }),
});

const asText = (name: string) => ({ parseHTML: (element: HTMLElement) => element.getAttribute(name) });

/** Shown by its name: loading it would tell a stranger's server that the document was opened. */
const image = Node.create({
  name: 'image',
  group: 'inline',
  inline: true,
  draggable: true,
  addAttributes: () =>
    coreAttributes('image', { src: asText('src'), alt: asText('alt'), title: asText('title') }),
  parseHTML: () => [{ tag: 'img[src]' }],
  renderHTML: ({ HTMLAttributes }) => ['img', mergeAttributes(HTMLAttributes)],
  addNodeView:
    () =>
    ({ node: { attrs } }) => {
      const dom = document.createElement('span');
      dom.className = 'pelmor-image';
      dom.textContent = attrs.alt || attrs.src || 'image';
      dom.title = attrs.title || attrs.src || '';
      return { dom };
    },
});

/** What markdown has, without code and links. */
export const prose = [
  paragraph,
  StarterKit.configure({
    paragraph: false,
    bulletList: false,
    orderedList: false,
    code: false,
    codeBlock: false,
    link: false,
    underline: false,
    gapcursor: false,
    trailingNode: false,
    dropcursor: { width: 4, color: false, class: 'rounded bg-syntax-markup' },
  }),
  bulletList,
  orderedList,
  image,
];
