import { InputRule, Node } from '@tiptap/core';
import { NodeSelection } from '@tiptap/pm/state';
import { codeBlockView } from '../code/codeBlockView';
import { isTableOfCode } from '../paste/pastedTexts';
import { coreAttributes } from '../schema/coreAttributes';

const FENCE = /^(?:`{3,}|~{3,})([a-z]*)\s$/i;
const WITHOUT_FENCES = new Set(['heading', 'tableCell', 'tableHeader']);

function languageOf(element: HTMLElement): string {
  const classes = `${element.className} ${element.querySelector('code')?.className ?? ''}`;
  return element.dataset.language ?? /language-(\S+)/.exec(classes)?.[1] ?? 'plaintext';
}

const LINE = /^(?:DIV|P|LI|TR)$/;

/** Web pages end the lines of their code with `<br>`, with an element for each line, or with a line feed. */
function codeOf(element: HTMLElement): string {
  const codes = element.querySelectorAll('code');
  let text = '';
  const endLine = (from = 0) => {
    if (text.length === from || !text.endsWith('\n')) text += '\n';
  };
  const read = (node: ChildNode): void => {
    if (node instanceof Text) text += node.data;
    else if (node instanceof HTMLBRElement) text += '\n';
    else if (node instanceof HTMLElement) {
      const isLine = LINE.test(node.nodeName) || node.style.display === 'block';
      if (isLine && text) endLine();
      const from = text.length;
      node.childNodes.forEach(read);
      if (isLine) endLine(from);
    }
  };
  // Beside the code may stand a button that copies it; other pages have an element for each line.
  (codes.length === 1 ? codes[0] : element)?.childNodes.forEach(read);
  return text.replace(/\n$/, '');
}

/** A leaf: its code stands in the attribute `body`. */
export const codeBlock = Node.create({
  name: 'codeBlock',
  group: 'block',
  atom: true,
  addAttributes: () =>
    coreAttributes('codeBlock', {
      language: { parseHTML: languageOf, renderHTML: ({ language }) => ({ 'data-language': language }) },
      body: { rendered: false, parseHTML: codeOf },
      meta: { rendered: false, parseHTML: () => null },
    }),
  parseHTML: () => [
    { tag: 'pre', preserveWhitespace: 'full' },
    {
      tag: 'table',
      priority: 60,
      preserveWhitespace: 'full',
      getAttrs: (table) => (isTableOfCode(table as HTMLTableElement) ? null : false),
    },
  ],
  renderHTML: ({ node: { attrs }, HTMLAttributes }) => [
    'pre',
    { ...HTMLAttributes, class: 'code-block' },
    ['code', attrs.language ? { class: `language-${attrs.language}` } : {}, String(attrs.body ?? '')],
  ],
  renderText: ({ node }) => String(node.attrs.body ?? ''),
  addNodeView: () => codeBlockView,
  addInputRules() {
    return [
      new InputRule({
        find: FENCE,
        handler: ({ state: { tr }, range, match: [, language] }) => {
          const $from = tr.doc.resolve(range.from);
          for (let depth = $from.depth; depth > 0; depth--) {
            if (WITHOUT_FENCES.has($from.node(depth).type.name)) return null;
          }
          // What stood after the cursor becomes the code, or it would be lost.
          const body = tr.doc.textBetween(range.to, $from.end());
          const block = this.type.create({ language: language || 'plaintext', body });
          const at = $from.index(-1);
          const fits = $from.node(-1).canReplaceWith(at, at + 1, this.type);
          // A list item begins with a paragraph.
          if (fits) tr.replaceWith($from.before(), $from.after(), block);
          else tr.insert($from.after(), block).delete($from.start(), $from.end());
          tr.setSelection(NodeSelection.create(tr.doc, fits ? $from.before() : $from.start() + 1));
        },
      }),
    ];
  },
});
