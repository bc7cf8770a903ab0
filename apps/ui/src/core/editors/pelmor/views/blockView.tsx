import type { BlockBody, BlockViewOptions, BlockViewProps } from '@pelmor/sdk/ui';
import type { NodeViewRenderer, NodeViewRendererProps } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import type { Decoration, NodeView, ViewMutationRecord } from '@tiptap/pm/view';
import { ReactRenderer } from '@tiptap/react';
import type { ComponentType, ReactNode } from 'react';
import { ErrorBoundary } from '../../../elements/ErrorBoundary';
import { drawAtOnce } from './DrawnEditor';
import { whenNearViewport } from './whenNearViewport';

export type { BlockBody, BlockViewProps };

export const CONTROLS = 'button, input, select, textarea, a, [role="button"], [tabindex], .cm-editor';
/** For changes of the content, so that a key waits for no React part. */
const REDRAW_DELAY_MS = 150;
const views = new WeakMap<globalThis.Node, BlockView>();

function Guarded({
  Part,
  ...properties
}: BlockViewProps & { Part: ComponentType<BlockViewProps> }): ReactNode {
  return (
    <ErrorBoundary resetKey={properties.node}>
      <Part {...properties} />
    </ErrorBoundary>
  );
}

class BlockView implements NodeView {
  readonly dom = document.createElement('div');
  readonly contentDOM: HTMLElement | null = null;
  private readonly properties: BlockViewProps;
  private readonly body: BlockBody | undefined;
  /** The boxes that React has yet to draw into. */
  private boxes: [HTMLElement, ComponentType<BlockViewProps>][] = [];
  private readonly renderers: ReactRenderer[] = [];
  private redrawTimer: ReturnType<typeof setTimeout> | undefined;
  private notice: HTMLElement | undefined;
  private stopWaiting: (() => void) | null;

  constructor(options: BlockViewOptions, { editor, node, getPos, decorations }: NodeViewRendererProps) {
    const { Header, Body, bodyHeight = 0, createBody, className = '', framed = true } = options;
    this.properties = {
      editor,
      node,
      getPos,
      updateAttributes: (attributes) => this.setAttributes(attributes),
    };
    this.dom.className = `${framed ? 'pelmor-block' : ''} ${className}`.trim();
    this.dom.dataset.type = node.type.name;
    if (Header) this.boxes.push([this.addBox('pelmor-block-header'), Header]);
    if (!node.isLeaf) {
      this.contentDOM = this.dom.appendChild(document.createElement('div'));
      this.contentDOM.className = 'pelmor-block-content';
    }
    this.body = createBody?.(this.properties);
    if (this.body) this.addBox('pelmor-block-body').append(this.body.dom);
    if (Body) {
      const box = this.addBox('pelmor-block-body');
      box.style.height = `${typeof bodyHeight === 'number' ? bodyHeight : bodyHeight(node)}px`;
      this.boxes.push([box, Body]);
    }
    this.showAttributes(node);
    this.showNotice(decorations);
    views.set(this.dom, this);
    const hasLateParts = this.body || this.boxes.length > 0;
    this.stopWaiting = hasLateParts ? whenNearViewport(this.dom, () => this.draw()) : null;
  }

  private addBox(className: string): HTMLElement {
    const box = this.dom.appendChild(document.createElement('div'));
    box.className = className;
    box.contentEditable = 'false';
    return box;
  }

  private showAttributes({ attrs }: Node): void {
    if (attrs.uid) this.dom.dataset.uid = attrs.uid;
    this.dom.toggleAttribute('data-imported', Boolean(attrs.importedFrom));
    if (attrs.importedFrom) this.contentDOM?.setAttribute('contenteditable', 'false');
    else this.contentDOM?.removeAttribute('contenteditable');
  }

  private showNotice(decorations: readonly Decoration[]): void {
    const text: string = decorations.find(({ spec }) => spec.notice)?.spec.notice ?? '';
    if (text === (this.notice?.textContent ?? '')) return;
    this.notice ??= this.addBox('pelmor-block-notice');
    this.notice.textContent = text;
  }

  private setAttributes(attributes: Record<string, unknown>): void {
    const { editor, getPos } = this.properties;
    const pos = getPos();
    if (pos === undefined || editor.isDestroyed) return;
    const { tr } = editor.state;
    for (const [name, value] of Object.entries(attributes)) tr.setNodeAttribute(pos, name, value);
    editor.view.dispatch(tr);
  }

  get isDrawn(): boolean {
    return this.stopWaiting === null;
  }

  draw(): void {
    if (!this.stopWaiting) return;
    this.stopWaiting();
    this.stopWaiting = null;
    this.body?.near?.();
    for (const [box, Part] of this.boxes) {
      const props = { ...this.properties, Part };
      const renderer = new ReactRenderer(Guarded, { editor: props.editor, props });
      this.renderers.push(renderer);
      box.append(renderer.element);
      // React draws in a microtask; a box without a height until then could move the scroll place.
      if (box.style.height) requestAnimationFrame(() => box.style.removeProperty('height'));
    }
    this.boxes = [];
  }

  update(node: Node, decorations: readonly Decoration[]): boolean {
    this.showNotice(decorations);
    const before = this.properties.node;
    if (node === before) return true;
    // The view of one block would bring its state, such as the cursor of a code editor, to another.
    const isOther = node.attrs.uid !== before.attrs.uid && node.attrs.uid && before.attrs.uid;
    if (node.type !== before.type || isOther) return false;
    this.properties.node = node;
    if (node.attrs !== before.attrs) this.showAttributes(node);
    this.body?.update?.(node);
    clearTimeout(this.redrawTimer);
    if (node.attrs !== before.attrs) this.redraw();
    else this.redrawTimer = setTimeout(() => this.redraw(), REDRAW_DELAY_MS);
    return true;
  }

  private redraw(): void {
    for (const renderer of this.renderers) renderer.updateProps({ node: this.properties.node });
  }

  private isInContent(target: EventTarget | null): boolean {
    return target instanceof globalThis.Node && Boolean(this.contentDOM?.contains(target));
  }

  stopEvent({ target, type }: Event): boolean {
    // The text that is selected in code is dragged, and not the whole block.
    if (type === 'dragstart' && (target as globalThis.Node).parentElement?.closest('.cm-editor')) return true;
    if (this.isInContent(target) || !(target instanceof Element)) return false;
    const control = target.closest(CONTROLS);
    if (control && this.dom.contains(control)) return !type.startsWith('drag') && type !== 'drop';
    return false;
  }

  ignoreMutation({ type, target }: ViewMutationRecord): boolean {
    if (type === 'selection') return target !== this.dom && !this.isInContent(target);
    if (type === 'attributes' && target === this.contentDOM) return true;
    // The browser may take the whole content out when its text is deleted.
    if (target === this.dom && type === 'childList') return !this.contentDOM;
    return !this.isInContent(target);
  }

  destroy(): void {
    this.stopWaiting?.();
    this.stopWaiting = null;
    clearTimeout(this.redrawTimer);
    this.body?.destroy?.();
    for (const renderer of this.renderers) renderer.destroy();
  }
}

/**
 * The node view of a block, for `addNodeView`. It is plain DOM with a `contentDOM` that never moves; its React parts
 * are drawn when it comes near the viewport, which is what lets a document of 500 blocks open at once.
 */
export const blockView =
  (options: BlockViewOptions): NodeViewRenderer =>
  (properties) =>
    new BlockView(options, properties);

/** Draws a far block and those inside it at once, for whoever is about to put the focus there. */
export function drawBlockNow(dom: globalThis.Node | null): void {
  if (!(dom instanceof Element)) return;
  const undrawn = [dom, ...dom.querySelectorAll('[data-type]')].flatMap((element) => {
    const view = views.get(element);
    return view && !view.isDrawn ? view : [];
  });
  if (undrawn.length === 0) return;
  drawAtOnce(() => {
    for (const view of undrawn) view.draw();
  });
}
