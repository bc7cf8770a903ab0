import { messageOf } from '@pelmor/contract';
import { DEFAULT_PROFILE, PROFILE_NAME_PATTERN } from '@pelmor/engine';
import { Check, ChevronDown, Plus, Trash2 } from 'lucide-react';
import { Popover } from 'radix-ui';
import { type ReactNode, useState } from 'react';
import { Button, IconButton } from '../elements/Button';
import { ConfirmDeleteDialog } from '../elements/ConfirmDialog';
import { classes } from '../elements/classes';
import { menuClasses } from '../elements/menuClasses';
import { useCreateProfile, useDeleteProfile, useEnvProfiles, useRenameProfile } from '../environment/hooks';
import { boundBridge } from '../project/boundBridge';
import { dropDraft, moveDraft, saveDraft, workspaceEnvKey } from './environmentDrafts';
import { NameField, ON_HOVER } from './parts';
import { showProfile } from './useEnvEditorStore';

interface ProfileProps {
  project: string;
  profile: string;
}

/** A field for a profile's name: `submit` checks it, runs `act`, and keeps the field open with the reason of a failure. */
function useProfileName(act: (name: string) => Promise<void>) {
  const { data: profiles = [] } = useEnvProfiles();
  const [field, setField] = useState<{ error?: string } | null>(null);
  const submit = async (name: string) => {
    try {
      if (!PROFILE_NAME_PATTERN.test(name)) throw new Error('Lowercase letters, numbers, hyphens only');
      if (name === DEFAULT_PROFILE || profiles.includes(name)) throw new Error('Profile already exists');
      await act(name);
      setField(null);
    } catch (failure) {
      setField({ error: messageOf(failure) });
    }
  };
  const error = field?.error && (
    <p role="alert" className="text-sm text-error">
      {field.error}
    </p>
  );
  return { isOpen: field !== null, open: () => setField({}), close: () => setField(null), submit, error };
}

/** The name of the profile that shows, which can be changed in place. */
export function ProfileName({ project, profile }: ProfileProps): ReactNode {
  const { mutateAsync: rename } = useRenameProfile((renamed) => {
    const keyOf = (name: string) => workspaceEnvKey(renamed.project, name);
    moveDraft(keyOf(renamed.oldName), keyOf(renamed.newName));
    showProfile(renamed.project, renamed.newName);
  });
  const field = useProfileName(async (newName) => {
    const core = boundBridge();
    // A save after the renaming would bring the old files back.
    if (!(await saveDraft(workspaceEnvKey(project, profile))))
      throw new Error('Its changes could not be saved first.');
    await rename({ project, oldName: profile, newName }, core);
  });
  const commitProfileRename = (text: string) =>
    ['', profile].includes(text.trim()) ? field.close() : void field.submit(text.trim());
  return (
    <div className="flex min-w-0 items-center gap-1.5 text-sm text-text-muted">
      profile:
      {field.isOpen ? (
        <NameField
          label="Profile name"
          initial={profile}
          className="field-sizing-content min-w-16"
          onCommit={commitProfileRename}
          onCancel={field.close}
          onChange={field.open}
        />
      ) : (
        <button
          type="button"
          title="Double-click to rename"
          className="truncate rounded px-1 font-mono text-text hover:bg-hover"
          // A click without a count comes from the keyboard.
          onClick={({ detail }) => detail !== 1 && field.open()}
        >
          {profile}
        </button>
      )}
      {field.error}
    </div>
  );
}

/** Chooses the profile that the tab shows. The project's active profile stays as it is. */
export function ProfilePicker({ project, profile }: ProfileProps): ReactNode {
  const { data: profiles = [DEFAULT_PROFILE] } = useEnvProfiles();
  const { mutateAsync: create } = useCreateProfile();
  const { mutateAsync: remove } = useDeleteProfile();
  const [isOpen, setIsOpen] = useState(false);
  const [asked, setAsked] = useState<string | null>(null);
  const show = (name: string) => {
    showProfile(project, name);
    setIsOpen(false);
  };
  const field = useProfileName(async (name) => {
    await create(name);
    show(name);
  });
  const deleteProfile = async (name: string) => {
    const core = boundBridge();
    setAsked(null);
    if (name === profile) showProfile(project, DEFAULT_PROFILE);
    await dropDraft(workspaceEnvKey(project, name));
    await remove(name, core);
  };
  const row = classes(menuClasses.row, 'min-w-0 flex-1 hover:bg-menu-hover focus-visible:bg-menu-hover');
  return (
    <Popover.Root
      open={isOpen}
      onOpenChange={(open) => {
        setIsOpen(open);
        field.close();
      }}
    >
      <Popover.Trigger asChild>
        <Button aria-label={`Profile: ${profile}`} className="ml-auto h-6 max-w-40 px-2 text-sm">
          <span className="truncate">{profile}</span>
          <ChevronDown size={13} className="shrink-0" />
        </Button>
      </Popover.Trigger>
      <Popover.Portal>
        <Popover.Content
          align="end"
          sideOffset={4}
          aria-label="Profile"
          className={classes(menuClasses.panel, 'max-h-96 w-56')}
          onEscapeKeyDown={(event) => field.isOpen && event.preventDefault()}
        >
          <p className="px-2 py-1 text-xs text-text-muted">Profile</p>
          {profiles.map((name) => (
            <div key={name} className="group flex">
              <button
                type="button"
                className={row}
                aria-current={name === profile}
                onClick={() => show(name)}
              >
                <Check
                  size={13}
                  className={classes('shrink-0 text-accent', name !== profile && 'invisible')}
                />
                <span className="truncate">{name}</span>
              </button>
              {name !== DEFAULT_PROFILE && (
                <IconButton
                  label={`Delete profile ${name}`}
                  className={ON_HOVER}
                  onClick={() => {
                    setIsOpen(false);
                    setAsked(name);
                  }}
                >
                  <Trash2 size={13} />
                </IconButton>
              )}
            </div>
          ))}
          <div className={menuClasses.separator} />
          {field.isOpen ? (
            <NameField
              label="New profile"
              placeholder="profile-name"
              className="w-full"
              onCommit={(text, isByKey) => isByKey && text.trim() && void field.submit(text.trim())}
              onCancel={field.close}
              onChange={field.open}
            />
          ) : (
            <button type="button" className={classes(row, 'w-full')} onClick={field.open}>
              <Plus size={13} />
              New profile
            </button>
          )}
          {field.error}
        </Popover.Content>
      </Popover.Portal>
      {asked !== null && (
        <ConfirmDeleteDialog
          message={`Delete profile "${asked}"? Its private values are in no repository, and can't be brought back.`}
          onCancel={() => setAsked(null)}
          onConfirm={() => void deleteProfile(asked)}
        />
      )}
    </Popover.Root>
  );
}
