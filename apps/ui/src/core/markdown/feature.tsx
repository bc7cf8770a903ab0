/*
 * Supplies a document's preview pane together with its view mode, or null when there is nothing to
 * preview.
 */
import type { TabContent } from '@pelmor/contract';
import type { Feature } from '../feature/Feature';
import { MarkdownPreviewPane } from './MarkdownPreviewPane';
import { useMarkdownPreview } from './markdownPreview';

function usePreview(document: TabContent | null) {
  // Called before the early return, because hooks must run in the same order at each render.
  const preview = useMarkdownPreview(document);
  if (!document || !preview) return null;
  const { mode, Preview } = preview;
  // The key gives each tab a fresh pane, and only `split` makes it scroll with the text.
  const pane = (
    <MarkdownPreviewPane
      key={document.tabId}
      document={document}
      Preview={Preview}
      follows={mode === 'split'}
    />
  );
  return { mode, pane };
}

export const markdownFeature = { usePreview } satisfies Feature;
