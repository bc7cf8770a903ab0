import { InputRule, type Mark, markInputRule, markPasteRule, mergeAttributes, Node } from '@tiptap/core';
import { Bold } from '@tiptap/extension-bold';
import { Italic } from '@tiptap/extension-italic';
import { BulletList, OrderedList } from '@tiptap/extension-list';
import { Paragraph } from '@tiptap/extension-paragraph';
import { Strike } from '@tiptap/extension-strike';
import type { MarkType, NodeType } from '@tiptap/pm/model';
import type { EditorView } from '@tiptap/pm/view';
import { StarterKit } from '@tiptap/starter-kit';
import { coreAttributes } from '../schema/coreAttributes';

const paragraph = Paragraph.extend({
  // Otherwise the first key typed in a paragraph turns its line ends into something else.
  whitespace: 'pre',
  parseHTML: () => [{ tag: 'p', preserveWhitespace: false }],
});

const tight = { rendered: false, parseHTML: (list: HTMLElement) => !list.querySelector(':scope > li > p') };

/** Tab begins a list of the same kind; its first mark says whether it is to be another one. */
const otherListRule = (find: RegExp, type: NodeType) =>
  new InputRule({
    find,
    handler({ state: { tr }, range: { from, to } }) {
      const $from = tr.doc.resolve(from);
      const list = $from.depth > 3 ? $from.node(-2) : undefined;
      if (!/^(?:bullet|ordered)List$/.test(list?.type.name ?? '') || list?.type === type) return null;
      if (list?.childCount !== 1 || $from.index(-1) > 0) return null;
      tr.delete(from, to).setNodeMarkup($from.before(-2), type);
    },
  });

const bulletList = BulletList.extend({
  addAttributes: () => coreAttributes('bulletList', { tight }),
  addInputRules() {
    return [...(this.parent?.() ?? []), otherListRule(/^[-+*]\s$/, this.type)];
  },
});

const orderedList = OrderedList.extend({
  addAttributes: () => coreAttributes('orderedList', { tight }),
  addInputRules() {
    return [...(this.parent?.() ?? []), otherListRule(/^1\.\s$/, this.type)];
  },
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

// As in markdown, a sign with a blank on its inner side is no emphasis: `SELECT * FROM a WHERE b * c`. Nor are wildcards
// and operators: `Accept: */*`, `SELECT *, count(*)`, `*.js,*.ts`.
function between(sign: string, end: string, flags = 'u'): RegExp {
  const letter = sign[0];
  const signs = `[${letter}]{${sign.length}}`;
  const start = `(?![\\s,;:)=])(?=[^${letter}]*[\\p{L}\\p{N}])`;
  const text = `[^${letter}]*[^${letter}\\s,;(=/]`;
  return new RegExp(`(?:^|\\s)(${signs}${start}(${text})${signs})${end}`, flags);
}

/** Underscores belong to names too: in `_id and user_name`, only the next letter shows that nothing ends there. */
const underscoreRule = (sign: string, type: MarkType, view: () => EditorView) =>
  new InputRule({
    find: between(sign, '[^\\p{L}\\p{N}_]$'),
    handler({ state: { tr }, range, match: [typed, signed = ''] }) {
      // A name of a program: `__init__`.
      if (/^__\w+$/.test(signed)) return null;
      const from = range.from + typed.indexOf(signed);
      const to = from + signed.length;
      tr.delete(to - sign.length, to).delete(from, from + sign.length);
      tr.addMark(from, to - 2 * sign.length, type.create()).removeStoredMark(type);
      if (!typed.endsWith('\n')) return;
      // Enter is still to make its paragraph.
      view().dispatch(tr);
      return null;
    },
  });

function emphasis(mark: Mark, sign: string, underscores?: string): Mark {
  return mark.extend({
    addInputRules() {
      const rule = markInputRule({ find: between(sign, '$'), type: this.type });
      return underscores ? [rule, underscoreRule(underscores, this.type, () => this.editor.view)] : [rule];
    },
    // Pasted underscores come out of programs: `__init__`.
    addPasteRules() {
      return [markPasteRule({ find: between(sign, '', 'gu'), type: this.type })];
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
