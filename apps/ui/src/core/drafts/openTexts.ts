import { nextTask } from '../helpers/nextTask';
import { textPieces } from './textPieces';
import { useEditorStore } from './useEditorStore';

// Each tab with a text has two: the one that its file held when the page last read or wrote it, and, while the two
// differ, the draft in `useEditorStore`. An editor may be a moment ahead of its draft, so whoever needs to know what
// was typed asks `draftOf`.

export interface ShownText {
  text: string;
  /** Other bytes can't be written back, so their text can't be changed. */
  isUtf8: boolean;
}

export const NOT_UTF8 = "This file isn't UTF-8 text. It can be read here, but not changed.";

/** What an editor does for the text that it shows. */
export interface TextEditor {
  /** Brings what was typed last into the draft. */
  keepDraft: () => void;
  /** Shows what the file holds now. The text before it can be had back with undo. */
  show: (shown: ShownText) => void;
  /** Stored with the draft's crash copy, and given back by `restoredCursors`. */
  cursor?: () => number;
}

const editors = new Map<string, TextEditor>();

/** For the editor of a tab, when it is made; gives back what to call when it goes. */
export function registerTextEditor(tabId: string, editor: TextEditor): () => void {
  editors.set(tabId, editor);
  return () => {
    editor.keepDraft();
    if (editors.get(tabId) === editor) editors.delete(tabId);
    // The next editor of the tab brings the text along.
    if (useEditorStore.getState().unsaved[tabId] === undefined) loaded.delete(tabId);
  };
}

export const textEditorOf = (tabId: string): TextEditor | undefined => editors.get(tabId);

/** What the user typed and hasn't saved, to the last key. */
export function draftOf(tabId: string): string | undefined {
  editors.get(tabId)?.keepDraft();
  return useEditorStore.getState().unsaved[tabId];
}

interface LoadedText {
  /** Null until a draft that came without it has been compared with its file. */
  text: string | null;
  /** A draft that outlived its page knows only this of the text that it was made from. */
  hash: string | null;
}
const loaded = new Map<string, LoadedText>();

/** `hash` is that of the file's bytes, when they aren't this text's. */
export const setLoadedText = (tabId: string, text: string | null, hash: string | null = null): void => {
  loaded.set(tabId, { text, hash });
};

/** Whether anything is known of the text that a tab's draft was made from. */
export const hasLoadedText = (tabId: string): boolean => loaded.has(tabId);

/** The text that a tab's new editor begins with: its draft, or else `content`, which its file holds. */
export function beginText<Content extends string | null>(
  tabId: string,
  source: string | null,
  content: Content,
): string | Content {
  const draft = useEditorStore.getState().unsaved[tabId];
  // A draft goes on resting on the text that it was made from.
  if (draft === undefined ? content !== null : !loaded.has(tabId)) {
    // What a document without a file holds is a draft, even if it was kept for it.
    setLoadedText(tabId, source === null ? '' : content);
  }
  return draft ?? content;
}

export const loadedText = (tabId: string): string | undefined => loaded.get(tabId)?.text ?? undefined;

export async function loadedHash(tabId: string): Promise<string | undefined> {
  const found = loaded.get(tabId);
  if (typeof found?.text === 'string') found.hash ??= await hashOf(found.text);
  return found?.hash ?? undefined;
}

/** As the core hashes files. */
export async function hashOf(text: string): Promise<string> {
  const encoder = new TextEncoder();
  const parts: Uint8Array[] = [];
  for (const piece of textPieces(text)) {
    parts.push(encoder.encode(piece.text));
    if (!piece.isLast) await nextTask();
  }
  const bytes = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let length = 0;
  for (const part of parts) {
    bytes.set(part, length);
    length += part.length;
  }
  const digest = await crypto.subtle.digest('SHA-256', bytes);
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('');
}

/** Takes over an editor's text: a draft, unless it is what the file holds. */
export function keepText(tabId: string, text: string): void {
  // Its tab has closed.
  if (!loaded.has(tabId)) return;
  const { unsaved, setUnsaved, clearUnsaved } = useEditorStore.getState();
  if (text !== loadedText(tabId)) setUnsaved(tabId, text);
  else if (unsaved[tabId] !== undefined) clearUnsaved(tabId);
}

/** By tab id: where the cursor stood in a draft that outlived its page. */
export const restoredCursors = new Map<string, number>();

const forgetListeners = new Set<(tabId: string) => void>();

/** For editors that keep something by tab id: the tab has closed. */
export function onTextForgotten(listener: (tabId: string) => void): () => void {
  forgetListeners.add(listener);
  return () => forgetListeners.delete(listener);
}

/** For a tab that has closed. */
export function forgetText(tabId: string): void {
  loaded.delete(tabId);
  restoredCursors.delete(tabId);
  for (const listener of forgetListeners) listener(tabId);
  const { clearUnsaved, clearScrollPosition } = useEditorStore.getState();
  clearUnsaved(tabId);
  clearScrollPosition(tabId);
}
