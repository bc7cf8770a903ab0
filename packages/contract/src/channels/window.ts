import { message, pushed, request } from '../channel';
import type { ClosingDraft, UnsavedSaveAck } from '../records/windowState';

export const windowChannels = {
  'mainwindow:minimize': request<() => void>(),
  'mainwindow:maximize': request<() => void>(),
  'mainwindow:isMaximized': request<() => boolean | undefined>(),
  'mainwindow:close': request<() => void>(),
  'mainwindow:closeAndDeleteState': request<() => void>(),
  'window:changed': pushed(),
  'state:ready': pushed(),
  'handle-login': pushed<[link: string]>(),
};

/** Titles of a page's unsaved tabs, and what became of saving them. Each reply channel ends with the request's id. */
export const unsavedChannels = {
  'files:queryUnsavedTabs': pushed<[requestId: string]>(),
  'files:saveUnsavedForPaths':
    pushed<
      [requestId: string, paths: string[], options: { includeUntitled?: boolean; closing?: ClosingDraft }]
    >(),
};
export const unsavedReplyPrefixes = {
  /** Null in either is a sign of life from a page that still waits for its saves. */
  'files:unsavedTabsReply:': message<[titles: string[] | null]>(),
  'files:unsavedSavedAck:': message<[result: UnsavedSaveAck | null]>(),
};
