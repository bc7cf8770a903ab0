import { type Mark, markInputRule, markPasteRule, mergeAttributes, Node } from '@tiptap/core';
import { Bold } from '@tiptap/extension-bold';
import { Italic } from '@tiptap/extension-italic';
import { BulletList, OrderedList } from '@tiptap/extension-list';
import { Paragraph } from '@tiptap/extension-paragraph';
import { Strike } from '@tiptap/extension-strike';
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

/** As in markdown, a sign with a blank on its inner side is no emphasis: `SELECT * FROM a WHERE b * c`. */
function emphasis(mark: Mark, ...signs: string[]): Mark {
  const find = (sign: string, end: string, flags?: string) => {
    const letter = sign[0];
    const signs = `[${letter}]{${sign.length}}`;
    return new RegExp(`(?:^|\\s)(${signs}(?!\\s)([^${letter}]*[^${letter}\\s])${signs})${end}`, flags);
  };
  return mark.extend({
    addInputRules() {
      return signs.map((sign) => markInputRule({ find: find(sign, '$'), type: this.type }));
    },
    addPasteRules() {
      // `__init__` comes out of a program.
      const pasted = signs.filter((sign) => sign !== '__');
      return pasted.map((sign) => markPasteRule({ find: find(sign, '(?!\\w)', 'g'), type: this.type }));
    },
  });
}

/** What markdown has, without code and links. */
export const prose = [
  paragraph,
  StarterKit.configure({
    paragraph: false,
    bulletList: false,
    orderedList: false,
    bold: false,
    italic: false,
    strike: false,
    code: false,
    codeBlock: false,
    link: false,
    underline: false,
    gapcursor: false,
    trailingNode: false,
    dropcursor: { width: 4, color: false, class: 'rounded bg-syntax-markup' },
  }),
  emphasis(Bold, '**', '__'),
  emphasis(Italic, '*', '_'),
  emphasis(Strike, '~~'),
  bulletList,
  orderedList,
  image,
];
