/*
 * Offers two ways to a project: naming a new one, or opening one that exists. The name's field
 * takes the place of its button, and both Enter and leaving the field end in the same submit,
 * which creates the directory and then makes its path the active project. When that is done, or
 * given up, onDone brings the button back.
 */
import { type ReactNode, useState } from 'react';
import { bridge } from '../bridge';
import { Button } from '../elements/Button';
import { rememberPlace } from '../focus/rememberPlace';
import { fileName } from '../helpers/paths';
import { useOpenProject, useSetActiveProject } from '../project/useProjects';

function NewProjectInput({ onDone }: { onDone: () => void }): ReactNode {
  const [name, setName] = useState('');
  const [error, setError] = useState<string | null>(null);
  const [isCreating, setIsCreating] = useState(false);
  const setActiveProject = useSetActiveProject();

  const submit = async (field: HTMLInputElement) => {
    const trimmed = name.trim();
    // Enter may be followed by a blur while the directory is being made; this keeps the second
    // call from creating it again.
    if (isCreating) return;
    // Taken before the first await, so that after a failure the field gets the focus back only if
    // the user hasn't gone elsewhere meanwhile.
    const place = rememberPlace();
    // A name of nothing but spaces counts as giving up, not as an error.
    if (!trimmed) return onDone();
    setIsCreating(true);
    try {
      const path = await bridge.files.createProjectDirectory(trimmed);
      // Turns an empty answer into a failure, so that the catch below handles both kinds.
      if (!path) throw new Error('The project directory could not be created.');
      await setActiveProject.mutateAsync(path);
      onDone();
    } catch (failure) {
      setError((failure instanceof Error && failure.message) || 'Error creating project');
      setName(trimmed);
      // Reset only here: after a success the field is gone.
      setIsCreating(false);
      if (place.isUnchanged()) field.focus();
    }
  };

  return (
    <div>
      <input
        // biome-ignore lint/a11y/noAutofocus: It takes the place of the button that was just pressed.
        autoFocus
        aria-label="Project name"
        aria-invalid={error !== null}
        placeholder="Enter new project name..."
        className="h-7 w-full rounded border border-border bg-bg px-2 outline-none placeholder:text-light focus:border-accent"
        value={name}
        readOnly={isCreating}
        onChange={(event) => {
          setName(event.target.value);
          // This also lets a blur submit again, which it doesn't while an error is shown.
          setError(null);
        }}
        onBlur={(event) => {
          // Leaving the field doesn't retry a name that has just failed. Enter still does.
          if (!error) void submit(event.currentTarget);
        }}
        onKeyDown={(event) => {
          if (event.key === 'Enter') void submit(event.currentTarget);
          if (event.key === 'Escape') onDone();
        }}
      />
      {error && (
        <p role="alert" className="mt-1 text-sm text-status-error select-text">
          {error}
        </p>
      )}
    </div>
  );
}

/** What the explorer shows without a project. `missing` is a project whose folder can't be read. */
export function NoProjectView({ missing }: { missing: string | null }): ReactNode {
  // Switching back unmounts the field, so a half-typed name and its error are dropped.
  const [isNaming, setIsNaming] = useState(false);
  const openProject = useOpenProject();
  return (
    <div className="flex flex-col gap-3 p-4">
      {missing && (
        <p role="alert" className="rounded border border-border bg-surface p-2 text-sm select-text">
          The folder "{fileName(missing)}" is missing or can't be read.
        </p>
      )}
      <p className="text-text-muted">Create a new Pelmor project to get started.</p>
      {isNaming ? (
        <NewProjectInput onDone={() => setIsNaming(false)} />
      ) : (
        <Button look="primary" onClick={() => setIsNaming(true)}>
          New Pelmor project
        </Button>
      )}
      <p className="mt-2 text-text-muted">Or open an existing project.</p>
      <Button onClick={() => openProject.mutate('~/')}>Open a project</Button>
    </div>
  );
}
