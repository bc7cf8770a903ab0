import type { SlashCommand, SlashGroup } from '@pelmor/sdk/ui';
import type { Editor } from '@tiptap/core';
import { NodeSelection } from '@tiptap/pm/state';
import { insertSection } from '../sections/insertSection';

const heading = (level: 1 | 2 | 3): SlashCommand => ({
  name: `heading${level}`,
  label: `Heading ${level}`,
  slash: `/h${level}`,
  action: (editor) => editor.commands.setHeading({ level }),
});

function insertCodeBlock({ view }: Editor): void {
  const { tr, selection, schema } = view.state;
  const pos = selection.$from.before();
  const end = selection.$from.parent.childCount === 0 ? selection.$from.after() : pos;
  tr.replaceWith(pos, end, schema.node('codeBlock'));
  view.dispatch(tr.setSelection(NodeSelection.create(tr.doc, pos)).scrollIntoView());
}

export const slashCommandGroups: SlashGroup[] = [
  {
    name: 'format',
    title: 'Basic blocks',
    commands: [
      heading(1),
      heading(2),
      heading(3),
      {
        name: 'bulletList',
        label: 'Bullet List',
        slash: '/ul',
        action: (editor) => editor.commands.toggleBulletList(),
      },
      {
        name: 'numberedList',
        label: 'Numbered List',
        slash: '/ol',
        action: (editor) => editor.commands.toggleOrderedList(),
      },
      { name: 'codeBlock', label: 'Code Block', slash: '/code', action: insertCodeBlock },
      {
        name: 'table',
        label: 'Table',
        slash: '/table',
        action: (editor) => editor.commands.insertTable({ rows: 2, cols: 2 }),
      },
      {
        name: 'blockquote',
        label: 'Quote',
        slash: '/quote',
        action: (editor) => editor.commands.toggleBlockquote(),
      },
      {
        name: 'new-request',
        label: 'New Request',
        slash: '/new-request',
        aliases: ['separator'],
        action: (editor) => editor.view.dispatch(insertSection(editor.state.tr)),
      },
      {
        name: 'runtime-variables',
        label: 'Runtime Variables',
        slash: '/runtime-variables',
        aliases: ['capture'],
        action: (editor) => editor.commands.insertTable({ type: 'runtime-variables', rows: 1, cols: 3 }),
      },
    ],
  },
];
