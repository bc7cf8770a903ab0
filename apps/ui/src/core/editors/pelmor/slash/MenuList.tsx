import { messageOf } from '@pelmor/contract';
import type { SlashCommand } from '@pelmor/sdk/ui';
import type { Editor, Range } from '@tiptap/core';
import { closeHistory } from '@tiptap/pm/history';
import { Fragment, type ReactNode } from 'react';
import { toast } from 'sonner';
import { useEditorEnhancementStore } from '../../../../plugins/useEditorEnhancementStore';
import { classes } from '../../../elements/classes';
import { menuClasses } from '../../../elements/menuClasses';
import { sectionAt } from '../sections/sections';
import type { SuggestionListProps } from '../suggestions/suggestionPlugin';
import { useSuggestionRows } from '../suggestions/useSuggestionRows';
import { findSlashCommands } from './findSlashCommands';
import { slashCommandGroups } from './slashCommandGroups';

async function runSlashCommand(editor: Editor, range: Range, command: SlashCommand): Promise<void> {
  editor.view.dispatch(editor.state.tr.delete(range.from, range.to));
  editor.view.dispatch(closeHistory(editor.state.tr));
  editor.view.focus();
  try {
    await command.action(editor);
  } catch (failure) {
    const description = messageOf(failure);
    toast.error(`"${command.label}" could not be inserted`, { description });
  }
}

/** The slash menu's list. */
export function MenuList({ editor, range, query, ref }: SuggestionListProps): ReactNode {
  const pluginGroups = useEditorEnhancementStore((store) => store.pelmorSlashGroups);
  const section = sectionAt(editor.state.doc, range.from);
  const entries = findSlashCommands([...slashCommandGroups, ...pluginGroups], query, section);
  const choose = (index: number) => {
    const entry = entries[index];
    if (entry?.isEnabled) void runSlashCommand(editor, range, entry.command);
    return Boolean(entry?.isEnabled);
  };
  // "/request" also finds "New Request", which stands above the command that was meant.
  const exact = entries.findIndex(({ isExact }) => isExact);
  const rowProperties = useSuggestionRows(ref, query, entries.length, choose, Math.max(exact, 0));

  if (entries.length === 0) return null;
  return (
    <div
      role="listbox"
      aria-label="Insert a block"
      className={classes(
        menuClasses.panel,
        'max-h-[40vh] w-96 max-w-[calc(100vw-16px)] scroll-pt-7 scroll-pb-1',
      )}
    >
      {entries.map(({ group, command, isEnabled }, index) => (
        <Fragment key={`${group.name}:${command.name}:${command.label}`}>
          {group !== entries[index - 1]?.group && (
            <div className="flex h-6 items-center px-2 text-xs text-text-muted not-first:mt-1">
              {group.title}
            </div>
          )}
          <div
            {...rowProperties(index)}
            aria-disabled={!isEnabled}
            data-disabled={isEnabled ? undefined : ''}
            className={classes(menuClasses.row, isEnabled && 'hover:bg-hover')}
          >
            <span className="truncate">{command.label}</span>
            <span className="ml-auto font-mono text-sm text-text-muted">{command.slash}</span>
          </div>
        </Fragment>
      ))}
    </div>
  );
}
