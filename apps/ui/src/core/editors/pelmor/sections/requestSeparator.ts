import { Node, type NodeViewRendererProps } from '@tiptap/core';
import type { Node as DocumentNode } from '@tiptap/pm/model';
import type { NodeView } from '@tiptap/pm/view';
import { coreAttributes } from '../schema/coreAttributes';
import { renameSection, SectionTitle } from './SectionTitle';
import { DEFAULT_SECTION_LABEL, separatorLabel } from './sections';

class RequestSeparatorView extends SectionTitle implements NodeView {
  constructor({ view, node, getPos }: NodeViewRendererProps) {
    super(view, DEFAULT_SECTION_LABEL, getPos, (label) => {
      const pos = getPos();
      if (pos !== undefined) view.dispatch(view.state.tr.setNodeAttribute(pos, 'label', label));
    });
    this.dom.dataset.type = node.type.name;
    this.update(node);
  }

  update(node: DocumentNode): boolean {
    if (node.type.name !== this.dom.dataset.type) return false;
    this.show(separatorLabel(node) || DEFAULT_SECTION_LABEL, node.attrs.colorIndex);
    return true;
  }

  stopEvent({ target }: Event): boolean {
    return target instanceof HTMLInputElement;
  }

  ignoreMutation(): boolean {
    return true;
  }
}

/** Starts a request section. */
export const requestSeparator = Node.create({
  name: 'request-separator',
  group: 'block',
  atom: true,
  draggable: true,
  selectable: true,
  addAttributes: () =>
    coreAttributes('request-separator', { label: { parseHTML: (element) => element.getAttribute('label') } }),
  parseHTML: () => [{ tag: 'div[data-type="request-separator"]' }],
  renderHTML: ({ HTMLAttributes }) => ['div', { ...HTMLAttributes, 'data-type': 'request-separator' }],
  addNodeView: () => (properties) => new RequestSeparatorView(properties),
  addKeyboardShortcuts: () => ({
    F2: ({ editor: { view } }) => renameSection(view),
  }),
});
