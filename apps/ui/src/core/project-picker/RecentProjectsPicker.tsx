/*
 * Lists the recent projects in a picker, where one can be searched for, opened or removed, or
 * another folder browsed for. The typed text and the highlighted path are local state, and the
 * rows are derived from them and the cached project list on each render. Choosing and browsing
 * close the overlay before they start their work, while removing leaves it open and refreshes the
 * list.
 */
import { defaultFilter } from 'cmdk';
import { Folder, FolderOpen, X } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh } from '../cache/refresh';
import { runNamed } from '../commands/commands';
import { shortcutLabel } from '../commands/keyboardShortcuts';
import { IconButton } from '../elements/Button';
import { closeOverlay } from '../elements/lateOverlay';
import { Picker, PickerAction, PickerRow, ToggleHint } from '../elements/Picker';
import { showFailure } from '../elements/showFailure';
import { fileName } from '../helpers/paths';
import { removeRecentProject, switchActiveProject, useProjects } from '../project/useProjects';

function choose(path: string): void {
  closeOverlay();
  switchActiveProject(path).catch(showFailure(`Couldn't open ${fileName(path)}`));
}

function browse(): void {
  closeOverlay();
  runNamed('openFolder');
}

/**
 * The failure handler is the second argument of then, so it reports a failed removal but not a
 * failed refresh.
 */
const remove = (path: string) =>
  removeRecentProject(path).then(
    () => refresh(cacheKeys.projects()),
    showFailure(`Couldn't remove ${fileName(path)} from the list`),
  );

export default function RecentProjectsPicker(): ReactNode {
  const [text, setText] = useState('');
  const [highlighted, setHighlighted] = useState('');
  const { data, error } = useProjects();
  // The cached list shows at once, and this brings it up to date each time the picker is mounted.
  useEffect(() => void refresh(cacheKeys.projects()), []);
  // Without a text every path scores 0, and as sorting is stable, the list keeps the order in
  // which it came.
  const scoreOf = (path: string) => (text ? defaultFilter(fileName(path), text) : 0);
  // Only the folder name is matched, not the rest of the path. The filter also makes a new array,
  // so the sort doesn't reorder the cached one.
  const shown = (data?.projects ?? [])
    .filter((path) => fileName(path).toLowerCase().includes(text.toLowerCase()))
    .sort((one, other) => scoreOf(other) - scoreOf(one));
  // This is -1 when the highlighted path has been filtered out or nothing is highlighted, and then
  // there is no remove button.
  const place = shown.indexOf(highlighted);
  return (
    <Picker
      icon={<FolderOpen size={14} className="shrink-0" />}
      title="Recent Projects"
      subtitle="Open a recent project or browse for a new one"
      placeholder="Search recent projects..."
      text={text}
      onText={setText}
      highlight={{ value: highlighted, onValueChange: setHighlighted }}
      besideField={
        // Shown in the highlighted row, but not part of it: screen readers reach nothing inside an option.
        place >= 0 && (
          <IconButton
            label={`Remove ${fileName(highlighted)} from the list`}
            title="Remove from the list"
            className="absolute [position-anchor:--remove-project] [position-area:center]"
            onClick={() => {
              // The highlight moves on before the row goes: to the next row, else to the one
              // before, else to none. With rows A, B and C, removing C highlights B. The line
              // below still sees the old path, as the state changes only with the next render.
              setHighlighted(shown[place + 1] ?? shown[place - 1] ?? '');
              void remove(highlighted);
            }}
          >
            <X size={14} />
          </IconButton>
        )
      }
      empty={error?.message ?? (data && 'No matches')}
      footer={
        <>
          <PickerAction icon={<FolderOpen size={12} />} onClick={browse}>
            Browse...
          </PickerAction>
          <span>Use ↑↓ to navigate • Enter to select</span>
          <ToggleHint keys={shortcutLabel('ToggleRecentProjectsSelector')} />
        </>
      }
      onClose={closeOverlay}
    >
      {shown.map((path) => (
        <PickerRow
          key={path}
          value={path}
          icon={<Folder size={14} />}
          label={fileName(path)}
          hint={<span title={path}>{path}</span>}
          isCurrent={path === data?.activeProject}
          onSelect={() => choose(path)}
        >
          <span className="h-px w-6 shrink-0 group-data-[selected=true]:[anchor-name:--remove-project]" />
        </PickerRow>
      ))}
    </Picker>
  );
}
