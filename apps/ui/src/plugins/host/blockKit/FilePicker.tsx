/*
 * Draws the row for a chosen file, with its name, size and warnings, and the buttons that choose
 * or remove it. The path comes in as a property and goes back through onChange, where null stands
 * for no file. FileFacts looks the path up through a cached query; while that is pending or
 * switched off, only the icon and the name show.
 */
import { formatBytes } from '@pelmor/engine';
import type { FilePickerProps } from '@pelmor/sdk/ui';
import { useQuery } from '@tanstack/react-query';
import { type ReactNode, useRef } from 'react';
import { bridge } from '../../../core/bridge';
import { cacheKeys } from '../../../core/cache/cacheKeys';
import { chooseFile } from '../../../core/editors/pelmor/links/chooseFile';
import { Button } from '../../../core/elements/Button';
import { FileIcon } from '../../../core/elements/FileIcon';
import { showFailure } from '../../../core/elements/showFailure';
import { fileName, isInside } from '../../../core/helpers/paths';
import { useActiveProject } from '../../../core/project/useAppState';

/** Looks where the sender does: "/data/body.bin" may be meant from the project's folder on. */
async function findFile(project: string | null, path: string) {
  // An absolute path is tried as it stands and then below the project, while "body.bin" is tried
  // only below the project. Without a project a relative path has no place to look in and counts
  // as not found.
  const places = /^([\\/]|[a-z]:)/i.test(path) ? [await bridge.utils.pathJoin(path)] : [];
  if (project) places.push(await bridge.utils.pathJoin(project, path));
  for (const place of places) {
    const size = await bridge.ipc.invoke('fileLink:size', place);
    // The test is for null because an empty file has size 0 and still exists. With no project
    // open, a file that is found counts as outside.
    if (size !== null) return { size, isOutside: !project || !isInside(project, place) };
  }
  // Null means looked for and not found. The query's data is undefined until there is an answer,
  // and the error text shows only for null.
  return null;
}

function FileFacts({ path }: { path: string }): ReactNode {
  const project = useActiveProject();
  // The key joins project and path, since one relative path can mean different files in two
  // projects. The added part keeps the size apart from an answer under the shorter key, while
  // invalidating that key still reaches this one by its prefix.
  const { data: file } = useQuery({
    queryKey: [...cacheKeys.fileExists(`${project}/${path}`), 'size'],
    queryFn: () => findFile(project, path),
    // Only the sender knows what a variable stands for.
    enabled: !path.includes('{{'),
  });
  return (
    <>
      <FileIcon name={fileName(path)} size={16} />
      <span className="whole-parts items-baseline gap-x-2">
        <span title={path} className="max-w-full truncate font-mono">
          {fileName(path)}
        </span>
        {file && <span className="text-sm text-text-muted">{formatBytes(file.size)}</span>}
      </span>
      {file === null && <span className="text-sm text-error">File not found</span>}
      {file?.isOutside && <span className="text-sm text-warning">Outside the project</span>}
    </>
  );
}

export function FilePicker(properties: FilePickerProps): ReactNode {
  const { filePath, chooseLabel = 'Choose file', filters, readOnly, onChange } = properties;
  const chooser = useRef<HTMLButtonElement>(null);
  // A falsy result leaves the present file in place.
  const choose = () =>
    chooseFile(filters)
      .then((file) => file && onChange(file))
      .catch(showFailure("Couldn't choose a file"));
  const remove = () => {
    // The Remove button goes away with the path, so the focus moves to a button that stays.
    chooser.current?.focus();
    onChange(null);
  };
  return (
    <div className="flex h-10 items-center gap-2 pr-1.5 pl-3 text-ui whitespace-nowrap @max-[420px]:gap-1.5">
      {filePath ? <FileFacts path={String(filePath)} /> : <span className="text-text-muted">No file</span>}
      {!readOnly && (
        <Button ref={chooser} look="secondary" className="ml-auto @max-[420px]:px-2" onClick={choose}>
          {filePath ? 'Choose' : chooseLabel}
        </Button>
      )}
      {!readOnly && filePath && (
        <Button className="@max-[420px]:px-2" onClick={remove}>
          Remove
        </Button>
      )}
    </div>
  );
}
