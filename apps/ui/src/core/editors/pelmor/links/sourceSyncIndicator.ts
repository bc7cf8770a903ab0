/*
 * Puts a small marker into each top-level block that a linkedBlock in the same document names by
 * uid. The set of markers is the plugin's state: it is built from the whole document at the start
 * and after every change to it, and the view reads it from there. A click on a marker refreshes
 * the cached link sources.
 */
import { Extension } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { Plugin, PluginKey } from '@tiptap/pm/state';
import { Decoration, DecorationSet } from '@tiptap/pm/view';
import { cacheKeys } from '../../../cache/cacheKeys';
import { refresh } from '../../../cache/refresh';

const key = new PluginKey<DecorationSet>('sourceSync');
const FLASH_MS = 600;

function createIndicator(uid: string, count: number): HTMLElement {
  const indicator = document.createElement('div');
  indicator.className = 'source-sync-indicator';
  indicator.title = 'This document also links to this block. Click to load the links again.';
  Object.assign(indicator.dataset, { blockUid: uid, consumerCount: String(count) });
  indicator.addEventListener('click', () => {
    // The flash runs for its fixed time, whether or not the refresh has finished by then.
    void refresh(cacheKeys.linkedBlock());
    indicator.classList.add('source-sync-active');
    setTimeout(() => indicator.classList.remove('source-sync-active'), FLASH_MS);
  });
  return indicator;
}

/** Links and the blocks that they name stand at the top level, so no key has to walk deeper. */
function decorate(doc: Node): DecorationSet {
  const files = new Map<string, Set<string>>();
  doc.forEach(({ type, attrs: { blockUid, originalFile } }) => {
    if (type.name !== 'linkedBlock' || !blockUid) return;
    const known = files.get(blockUid) ?? new Set();
    // Counts distinct files, not links: two links from "/x.pelm" and one from "/y.pelm" give 2. A
    // link without a file leaves the set empty, and the block still gets a marker with count 0.
    files.set(blockUid, originalFile ? known.add(originalFile) : known);
  });
  if (files.size === 0) return DecorationSet.empty;
  const indicators: Decoration[] = [];
  doc.forEach(({ attrs: { uid }, isLeaf }, pos) => {
    const count = files.get(uid)?.size;
    if (count === undefined) return;
    // The key lets the view keep the marker's element until the uid or count changes. stopEvent
    // keeps the editor from handling clicks on it.
    const options = { side: -1, key: `source-sync-${uid}-${count}`, stopEvent: () => true };
    // Position pos + 1 lies inside the block, before its content; a leaf has no inside.
    if (!isLeaf) indicators.push(Decoration.widget(pos + 1, () => createIndicator(uid, count), options));
  });
  return DecorationSet.create(doc, indicators);
}

/** Marks the blocks that links of the same document point at. */
export const sourceSyncIndicator = Extension.create({
  name: 'sourceSyncIndicator',
  addProseMirrorPlugins: () => [
    new Plugin({
      key,
      state: {
        init: (_config, { doc }) => decorate(doc),
        apply: ({ docChanged, doc }, decorations) => (docChanged ? decorate(doc) : decorations),
      },
      props: { decorations: (state) => key.getState(state) },
    }),
  ],
});
