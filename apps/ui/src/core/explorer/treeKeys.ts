/*
 * Turns key presses on the file tree into changes of the explorer store and calls that open,
 * rename or move files. pressTreeKey tries the shortcuts and action keys first and leaves the rest
 * to targetOf, which works out a row index, by arithmetic or by the name being typed. goTo then
 * focuses that row and adjusts the selection. Focus, selection and cut paths live in the store,
 * the text typed so far in this module, and the anchor for ranges in the tree's own data.
 */
import type { TreeInstance } from '@headless-tree/core';
import type { FileTreeNode } from '@pelmor/contract';
import type { KeyboardEvent } from 'react';
import { matchesShortcut } from '../commands/keyboardShortcuts';
import { rememberPlace } from '../focus/rememberPlace';
import { isInside, parentFolder } from '../helpers/paths';
import { closeFolder, openFolder, toggleFolder } from './folders';
import { moveEntries } from './moveEntries';
import { startRenaming } from './naming';
import { openRow } from './openRow';
import { isTypingName, useExplorerStore } from './useExplorerStore';
import { indexOfRow } from './useTreeRows';

type Tree = TreeInstance<FileTreeNode>;

const TYPING_PAUSE_MS = 600;
/**
 * Shared by successive key presses; each letter renews the time, so the pause counts from the last
 * letter and not from the first.
 */
let typed = { text: '', at: 0 };

/** Goes to the next row whose name begins with what is being typed. */
function findByName(tree: Tree, letter: string, from: number): number | null {
  const isGoingOn = Date.now() - typed.at < TYPING_PAUSE_MS;
  typed = { text: (isGoingOn ? typed.text : '') + letter.toLowerCase(), at: Date.now() };
  const rows = tree.getItems();
  // A longer beginning may still fit the row that the first letter led to.
  const start = typed.text.length > 1 ? from : from + 1;
  for (let step = 0; step < rows.length; step += 1) {
    // Wraps past the end: with 5 rows and the focus on 3, a first letter tries 4, 0, 1, 2 and then
    // 3 itself.
    const index = (start + step) % rows.length;
    if (rows[index]?.getItemName().toLowerCase().startsWith(typed.text)) return index;
  }
  return null;
}

/** The row that a key goes to, by its place in the list; null for a key that goes nowhere. */
function targetOf(event: KeyboardEvent, tree: Tree, from: number, pageSize: number): number | null {
  const last = tree.getItems().length - 1;
  // Keeps a step inside the list: PageUp from row 2 with a page of 10 gives -8, so 0. With no
  // focused row, from is -1 and ArrowDown leads to row 0.
  const within = (index: number) => Math.max(0, Math.min(last, index));
  switch (event.key) {
    case 'ArrowDown':
      return within(from + 1);
    case 'ArrowUp':
      return within(from - 1);
    case 'Home':
      return 0;
    case 'End':
      return last;
    case 'PageDown':
      return within(from + pageSize);
    case 'PageUp':
      return within(from - pageSize);
  }
  // Named keys such as F5 have longer names, Space opens a row, and a letter with Ctrl, Meta or
  // Alt is left to others. Shift is allowed, for capitals.
  const isLetter =
    event.key.length === 1 && event.key !== ' ' && !event.ctrlKey && !event.metaKey && !event.altKey;
  return isLetter ? findByName(tree, event.key, from) : null;
}

export function focusRow(path: string): void {
  useExplorerStore.setState({ focused: path, scrollTo: path });
}

function goTo(event: KeyboardEvent, tree: Tree, index: number): void {
  const row = tree.getItems()[index];
  if (!row) return;
  focusRow(row.getId());
  // Ctrl or Meta moves the focus and leaves the selection as it is, so that Ctrl+Space can then
  // add single rows.
  const isMoveOnly = event.ctrlKey || event.metaKey;
  // The length check keeps Shift with a letter from choosing a range, since there it just types a
  // capital.
  if (event.shiftKey && event.key.length > 1) row.selectUpTo(isMoveOnly);
  else if (!isMoveOnly) selectOnly(tree, row.getId());
}

/** The row becomes the one from which a range is chosen. */
export function selectOnly(tree: Tree, path: string): void {
  // The selection is written straight to the store, so the tree's anchor for a later Shift range
  // must be set by hand.
  tree.getDataRef<{ selectUpToAnchorId?: string }>().current.selectUpToAnchorId = path;
  useExplorerStore.setState({ selected: [path] });
}

function paste(focused: FileTreeNode | undefined): void {
  const { cut, root } = useExplorerStore.getState();
  const target =
    focused?.type === 'folder' ? focused.path : focused ? parentFolder(focused.path) : root?.path;
  if (!target || cut.length === 0) return;
  // Emptied before the move starts, so a second paste during a long move finds nothing to do.
  useExplorerStore.setState({ cut: [] });
  void moveEntries(cut, target);
}

/** The explorer's keys: moving about, choosing, opening, renaming, and moving files with cut and paste. */
export function pressTreeKey(event: KeyboardEvent, tree: Tree, pageSize: number): void {
  const { focused: path, data, selected, expanded } = useExplorerStore.getState();
  if (isTypingName()) return;
  const rows = tree.getItems();
  const index = indexOfRow(tree, path);
  // A focused path whose row doesn't show counts as none, so F2 or an arrow can't act on a hidden
  // row.
  const focused = index < 0 ? undefined : data.entries.get(path ?? '');
  const isPlain = !event.ctrlKey && !event.metaKey && !event.altKey && !event.shiftKey;
  const handled = () => event.preventDefault();

  if (matchesShortcut('SelectAll', event)) {
    handled();
    useExplorerStore.setState({ selected: rows.map((row) => row.getId()) });
  } else if (matchesShortcut('Cut', event)) {
    handled();
    const chosen = selected.length > 0 ? selected : path ? [path] : [];
    // What lies inside another chosen folder goes with it.
    const isOutermost = (one: string) => !chosen.some((other) => other !== one && isInside(other, one));
    useExplorerStore.setState({ cut: chosen.filter(isOutermost) });
  } else if (matchesShortcut('Paste', event)) {
    handled();
    paste(focused);
  } else if (event.ctrlKey && event.code === 'Space') {
    handled();
    if (focused) rows[index]?.toggleSelect();
  } else if (isPlain && event.key === 'Escape') {
    useExplorerStore.setState({ cut: [] });
  } else if (isPlain && focused && event.key === 'F2') {
    handled();
    startRenaming(focused.path);
  } else if (isPlain && (event.key === 'Enter' || event.key === ' ')) {
    const chosen = focused ?? data.entries.get(selected[0] ?? '');
    if (!chosen) return;
    handled();
    if (chosen.type === 'folder') void toggleFolder(chosen.path);
    else void openRow(chosen.path, { place: rememberPlace(), isPreview: event.key === ' ' });
  } else if (isPlain && focused && event.key === 'ArrowRight') {
    handled();
    if (focused.type !== 'folder') return;
    // The first press opens the folder, the next one goes to its first child, which is the row
    // right below.
    if (!expanded.includes(focused.path)) void openFolder(focused.path);
    else if (data.folders.get(focused.path)?.length) goTo(event, tree, index + 1);
  } else if (isPlain && focused && event.key === 'ArrowLeft') {
    handled();
    const parent = indexOfRow(tree, parentFolder(focused.path));
    if (expanded.includes(focused.path)) closeFolder(focused.path);
    else if (parent >= 0) goTo(event, tree, parent);
  } else {
    const target = targetOf(event, tree, index, pageSize);
    // Unhandled keys keep what the browser does with them.
    if (target === null) return;
    handled();
    goTo(event, tree, target);
  }
}
