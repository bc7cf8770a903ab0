import * as core from '@tiptap/core';
import * as changeset from '@tiptap/pm/changeset';
import * as commands from '@tiptap/pm/commands';
import * as dropcursor from '@tiptap/pm/dropcursor';
import * as gapcursor from '@tiptap/pm/gapcursor';
import * as history from '@tiptap/pm/history';
import * as inputrules from '@tiptap/pm/inputrules';
import * as keymap from '@tiptap/pm/keymap';

import * as model from '@tiptap/pm/model';
import * as schemaList from '@tiptap/pm/schema-list';
import * as state from '@tiptap/pm/state';
import * as tables from '@tiptap/pm/tables';
import * as transform from '@tiptap/pm/transform';
import * as view from '@tiptap/pm/view';
import * as react from '@tiptap/react';
import * as markdown from 'prosemirror-markdown';

/** The editor framework as plugin bundles import it: one copy for the page and all of them. */
export const editorFramework = {
  core,
  react,
  pm: {
    changeset,
    commands,
    dropcursor,
    gapcursor,
    history,
    inputrules,
    keymap,
    markdown,
    model,
    schemaList,
    state,
    tables,
    transform,
    view,
  },
};
