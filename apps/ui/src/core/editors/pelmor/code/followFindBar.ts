import { setSearchQuery } from '@codemirror/search';
import type { Extension } from '@codemirror/state';
import { ViewPlugin } from '@codemirror/view';
import { useFindReplaceStore } from '../../../find-bar/useFindReplaceStore';
import { findSupport, queryOfBar } from '../../code/find';
import { findInText, isSameQuery, openQuery } from '../find/findInText';
import { setCodeFindHighlights } from './codeFindHighlights';

/** For a code editor outside documents and responses: it marks what the find bar looks for, and F3 goes there. */
export const followFindBar: Extension = [
  findSupport,
  ViewPlugin.define((view) => ({
    destroy: useFindReplaceStore.subscribe((now, before) => {
      const query = openQuery(now);
      if (isSameQuery(query, openQuery(before))) return;
      const ranges = query ? findInText(view.state.doc.toString(), query) : [];
      view.dispatch({
        effects: [setCodeFindHighlights.of({ ranges, currentIndex: -1 }), setSearchQuery.of(queryOfBar())],
      });
    }),
  })),
];
