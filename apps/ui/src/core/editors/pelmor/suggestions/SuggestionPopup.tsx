import { autoUpdate, computePosition, flip, type Middleware, offset, shift } from '@floating-ui/dom';
import { QueryClientProvider } from '@tanstack/react-query';
import type { EditorView } from '@tiptap/pm/view';
import { createRef, type ReactNode, type Ref, useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { getQueryClient } from '../../../cache/queryClient';
import { ErrorBoundary } from '../../../elements/ErrorBoundary';
import { useActiveTab } from '../../../tabs/usePanelTabs';
import { closeSuggestions, type OpenSuggestion, openSuggestions } from './openSuggestions';

/** How a list hears the keys that are typed in the editor. */
export interface SuggestionKeys {
  /** Answers whether the list used the key; the editor gets it otherwise. */
  onKeyDown(event: KeyboardEvent): boolean;
}

const BELOW_OR_ABOVE = [offset(4), flip({ padding: 8 }), shift({ padding: 8 })];

function CloseOnTabChange(): ReactNode {
  const tabId = useActiveTab('main')?.id;
  const [openedIn] = useState(tabId);
  useEffect(() => {
    if (tabId !== openedIn) closeSuggestions();
  }, [tabId, openedIn]);
  return null;
}

/**
 * The floating box of every suggestion list. It stands on the page's body, since blocks clip what overflows them. The
 * focus stays in the editor, whose keys reach the list before any extension.
 */
export class SuggestionPopup implements OpenSuggestion {
  private readonly element = document.createElement('div');
  private readonly root = createRoot(this.element);
  private readonly keys = createRef<SuggestionKeys>();
  private readonly listeners = new AbortController();
  private readonly stopFollowing: () => void;
  private readonly anchor;
  private position = 0;

  constructor(
    view: EditorView,
    /** Asks the owner to end the suggestion, which then calls `destroy`. */
    readonly close: () => void,
    private readonly onEscape: () => void,
    private readonly middleware: Middleware[] = BELOW_OR_ABOVE,
  ) {
    this.element.className = 'suggestion-popup fixed top-0 left-0 z-50 w-max';
    document.body.append(this.element);
    this.anchor = {
      contextElement: view.dom,
      getBoundingClientRect: () => {
        const { left, top, bottom } = view.coordsAtPos(Math.min(this.position, view.state.doc.content.size));
        return new DOMRect(left, top, 0, bottom - top);
      },
    };
    this.stopFollowing = autoUpdate(this.anchor, this.element, () => void this.place(), {
      layoutShift: false,
    });

    const { signal } = this.listeners;
    this.element.addEventListener('mousedown', (event) => event.preventDefault(), { signal });
    view.dom.addEventListener('blur', close, { signal });
    window.addEventListener('keydown', (event) => this.takeKey(event, view), { signal, capture: true });
    openSuggestions.add(this);
  }

  private isVisible(): boolean {
    return this.element.hasChildNodes();
  }

  /** Draws at once: the next key must meet the list of what has been typed. */
  show(position: number, draw: (ref: Ref<SuggestionKeys>) => ReactNode): void {
    this.position = position;
    flushSync(() =>
      this.root.render(
        <QueryClientProvider client={getQueryClient()}>
          <CloseOnTabChange />
          <ErrorBoundary fallback={null}>{draw(this.keys)}</ErrorBoundary>
        </QueryClientProvider>,
      ),
    );
    void this.place();
  }

  destroy(): void {
    openSuggestions.delete(this);
    this.listeners.abort();
    this.stopFollowing();
    this.element.remove();
    // A list may end itself from an effect, where React can't unmount.
    queueMicrotask(() => this.root.unmount());
  }

  private takeKey(event: KeyboardEvent, view: EditorView): void {
    if (event.isComposing || !this.isVisible()) return;
    if (event.key === 'Escape') this.onEscape();
    else if (event.target !== view.dom || !this.keys.current?.onKeyDown(event)) return;
    event.preventDefault();
    event.stopPropagation();
  }

  private async place(): Promise<void> {
    if (!this.isVisible()) return;
    const { x, y } = await computePosition(this.anchor, this.element, {
      strategy: 'fixed',
      placement: 'bottom-start',
      middleware: this.middleware,
    });
    this.element.style.translate = `${Math.round(x)}px ${Math.round(y)}px`;
  }
}
