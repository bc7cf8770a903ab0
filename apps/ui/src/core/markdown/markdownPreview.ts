import type { TabContent } from '@pelmor/contract';
import { type ComponentType, useSyncExternalStore } from 'react';
import type { StoreApi } from 'zustand';
import { rootLogger } from '../log/Logger';

export type MarkdownViewMode = 'edit' | 'split' | 'preview';

/** What a plugin offers under "md-preview". */
interface MarkdownPreviewHelper {
  Preview: ComponentType<{ tab: TabContent }>;
  useMdViewStore: StoreApi<{ viewMode: MarkdownViewMode }>;
}

declare global {
  interface Window {
    /** What plugins offer each other and the page, by plugin id. */
    __pelmorHelpers__?: { 'md-preview'?: MarkdownPreviewHelper; [pluginId: string]: unknown };
  }
}

export const getMarkdownPreviewHelper = (): MarkdownPreviewHelper | undefined =>
  window.__pelmorHelpers__?.['md-preview'];

const listen = (changed: () => void) =>
  getMarkdownPreviewHelper()?.useMdViewStore.subscribe(changed) ?? (() => {});

function readMode(): MarkdownViewMode {
  try {
    return getMarkdownPreviewHelper()?.useMdViewStore.getState().viewMode ?? 'edit';
  } catch (failure) {
    rootLogger.warn('The markdown preview is unavailable, so the text is shown', failure);
    return 'edit';
  }
}

/** The preview for a document, and how it is shown; none for other files or without the plugin. */
export function useMarkdownPreview(document: TabContent | null) {
  const mode = useSyncExternalStore(listen, readMode);
  const Preview = getMarkdownPreviewHelper()?.Preview;
  if (!Preview || mode === 'edit' || !document?.title.toLowerCase().endsWith('.md')) return null;
  return { Preview, mode };
}
