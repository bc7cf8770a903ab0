/*
 * Draws the top of a plugin's details page: icon, name, badges, state, action buttons, description
 * and source link. `DetailsHeader` calls `usePluginControls` once and passes the result to
 * `ExtensionDetailsActions`, so badges and buttons work from the same state. The record supplies
 * the texts and the enabled flag; the controls supply the version, the progress flags and the
 * click handlers.
 */
import { type ExtensionRecord, serverAddresses } from '@pelmor/contract';
import { repositoryPath } from '@pelmor/engine';
import { ExternalLink, RefreshCw, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';
import { toast } from 'sonner';
import { Button } from '../../elements/Button';
import { classes } from '../../elements/classes';
import { externalLinkHandler } from '../../elements/externalLinkHandler';
import { badgeClasses, Spinner, TypeBadge } from '../badges';
import { ExtensionIcon } from '../ExtensionIcon';
import { type PluginControls, usePluginControls } from '../usePluginControls';

/**
 * Picks the buttons by the plugin's state. One that isn't installed gets Install alone. An
 * installed one gets either Update, when there is a version to update to, or Check Update in the
 * same place. The switch and Uninstall stand around it only if the plugin is removable.
 */
function ExtensionDetailsActions({
  extension,
  plugin,
}: {
  extension: ExtensionRecord;
  plugin: PluginControls;
}): ReactNode {
  const { isInstalling, isChecking, isRemovable } = plugin;
  if (!plugin.isInstalled) {
    // A core plugin whose record names an incompatible latest version still shows Install, but
    // greyed out. The field doesn't hold back a community plugin here.
    const isRefused = extension.type === 'core' && extension.incompatibleLatestVersion !== undefined;
    return (
      <Button look="primary" disabled={isRefused || isInstalling} onClick={plugin.install}>
        {isInstalling && <Spinner />}
        {isInstalling ? 'Installing...' : 'Install'}
      </Button>
    );
  }
  // Names what a click will do, so an enabled plugin reads "Disable". The header's `state` is the
  // reverse and names what is the case now.
  const switchLabel = extension.enabled ? 'Disable' : 'Enable';
  return (
    <>
      {isRemovable && (
        <Button disabled={plugin.isSwitching} onClick={plugin.toggle}>
          {plugin.isSwitching ? '...' : switchLabel}
        </Button>
      )}
      {plugin.updateVersion ? (
        <Button look="primary" disabled={isInstalling} onClick={plugin.update}>
          {isInstalling && <Spinner />}
          {isInstalling ? 'Updating...' : 'Update'}
        </Button>
      ) : (
        <Button disabled={isChecking} onClick={plugin.check}>
          <RefreshCw size={13} className={classes(isChecking && 'animate-spin')} />
          {isChecking ? 'Checking...' : 'Check Update'}
        </Button>
      )}
      {isRemovable && (
        <Button disabled={plugin.isUninstalling} onClick={plugin.uninstall}>
          {plugin.isUninstalling ? <Spinner /> : <Trash2 size={13} />}
          Uninstall
        </Button>
      )}
    </>
  );
}

export function DetailsHeader({ extension }: { extension: ExtensionRecord }): ReactNode {
  const { name, type, author, description, enabled } = extension;
  // Called here and not in `ExtensionDetailsActions`, because the header needs the version, the
  // badges' data and the error as well.
  const plugin = usePluginControls(extension, 'details');
  // `error` is an object with the text in its own `error` field. The header shows only a button
  // for it, and the text appears in a toast on a click.
  const { updateVersion, incompatible, error } = plugin;
  // Also decides whether the source link is shown: without a path there is nothing to link to, and
  // the button is left out.
  const repository = repositoryPath(extension.repo);
  // Reaches the screen only for an installed core plugin; a core plugin that isn't installed shows
  // "Not installed" in its place.
  const state = enabled ? 'Enabled' : 'Disabled';
  // The buttons' container carries two data attributes. `data-onboarding` is "plugin-actions" only
  // if the plugin is both installed and removable, which is when the switch and Uninstall are
  // present. `data-enabled` goes through `Boolean`, so a record without the flag gives "false" and
  // not a missing attribute.
  return (
    <header className="flex gap-4">
      <ExtensionIcon extension={extension} />
      <div className="flex min-w-0 flex-1 flex-col items-start gap-2">
        <div className="flex flex-wrap items-center gap-2">
          <h1 className="text-xl font-semibold wrap-anywhere">{name}</h1>
          <TypeBadge type={type} hasIcon />
          {updateVersion && <span className={badgeClasses.update}>Update available to v{updateVersion}</span>}
          {incompatible && (
            <span className={badgeClasses.warning}>
              v{incompatible.version} — needs Pelmor {incompatible.range}
            </span>
          )}
        </div>
        <p className="-mt-1.5 text-sm text-text-muted">
          <span className="font-mono">{plugin.version}</span>
          {author && ` · ${author}`}
          {type === 'core' && ' · '}
          {type === 'core' &&
            (plugin.isInstalled ? state : <span className="opacity-80">Not installed</span>)}
        </p>
        <div
          className="flex flex-wrap gap-2"
          data-onboarding={
            plugin.isInstalled && plugin.isRemovable ? 'plugin-actions' : 'fixed-plugin-actions'
          }
          data-enabled={Boolean(enabled)}
        >
          <ExtensionDetailsActions extension={extension} plugin={plugin} />
          {error && (
            <Button look="danger" onClick={() => toast.error(error.error)}>
              Error
            </Button>
          )}
        </div>
        {description && <p className="text-text-muted select-text">{description}</p>}
        {repository && (
          <button
            type="button"
            className="flex items-center gap-1.5 text-accent hover:underline"
            onClick={externalLinkHandler(`${serverAddresses().downloads}/${repository}`)}
          >
            <ExternalLink size={13} />
            View Source
          </button>
        )}
      </div>
    </header>
  );
}
