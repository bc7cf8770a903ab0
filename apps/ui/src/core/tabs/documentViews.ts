import type { TabContent } from '@pelmor/contract';
import type { ComponentType, ReactNode } from 'react';

export interface DocumentEditorProps {
  document: TabContent;
  panelId: string;
  isActive: boolean;
}

export interface DocumentEditorType {
  /** Without it, the editor takes every document that no other accepts. */
  accepts?: (document: TabContent) => boolean;
  Editor: ComponentType<DocumentEditorProps>;
  /** Long work on a text that was read anew, before the editor gets it. The tab before stays until then. */
  prepare?: (document: TabContent) => Promise<void> | undefined;
}

/** A hook: the preview of the document that shows, beside its text or in its place; null for none. */
export type DocumentPreview = (
  document: TabContent | null,
) => { mode: 'split' | 'preview'; pane: ReactNode } | null;

/** Filled by the features, before the first paint. */
export const documentViews: { editors: DocumentEditorType[]; usePreview: DocumentPreview } = {
  editors: [],
  usePreview: () => null,
};

export function editorFor(document: TabContent): DocumentEditorType | undefined {
  const { editors } = documentViews;
  return editors.find(({ accepts }) => accepts?.(document)) ?? editors.find(({ accepts }) => !accepts);
}
