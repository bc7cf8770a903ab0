import type { ExtensionRecord } from './extension';
import type { ReadableUnion } from './readableUnion';
import type { PanelTab } from './windowState';

interface ContentOf<Type> {
  type: Type;
  tabId: string;
  title: string;
}

export interface UntitledContent extends ContentOf<'document'> {
  content: string;
  /** Whether the text comes from an automatic save. */
  isAutosaved: boolean;
}

/** The place of a piece in a long text. */
export interface TextPiece {
  isFirst: boolean;
  isLast: boolean;
}

/** What the kept copy of a file's draft knows beside its text. */
export interface DraftOrigin {
  /** Of the file's text that the draft was made from. */
  loadedHash?: string;
  cursor?: number;
}

/** What was typed into a tab before it came to this window. */
export interface ArrivedDraft extends DraftOrigin {
  tabId: string;
  text: string;
}

/** Without text, a file is binary (`unsupported`), too large to open whole (`streamable`), or unreadable. */
export interface FileContent extends ContentOf<'document'> {
  source: string;
  content: string | null;
  unsupported?: true;
  streamable?: true;
  fullSize?: number;
  /** The bytes are no UTF-8, so the text can't be turned back into them. */
  notUtf8?: true;
  /** Why there is no text. */
  problem?: string;
}

export interface ExtensionDetailsContent extends ContentOf<'extensionDetails'> {
  content: string;
  extensionData: ExtensionRecord;
  extensionId: string;
}

export interface CustomContent extends ContentOf<'custom'> {
  content: string;
  extensionId: string;
  customTabKey?: string;
}

/** What a tab shows. */
export type TabContent = ReadableUnion<
  | ContentOf<'welcome' | 'changelog' | 'guide' | 'projectSetup' | 'logs' | 'environmentEditor'>
  | UntitledContent
  | FileContent
  | (ContentOf<'terminal'> & { source: string | null })
  | (ContentOf<'settings'> & { content: 'settings' })
  | ExtensionDetailsContent
  | CustomContent
  | (ContentOf<'diff' | 'conflict'> & { source: string | null; meta?: PanelTab['meta'] })
>;
