/*
 * Draws one extension as a card, with its badges, a menu for managing it and a button to install
 * or update it. ExtensionCard calls usePluginControls once and hands the result to its parts, so
 * menu, button and badges agree on what is running. A click on the card outside its controls opens
 * the details, as the name does.
 */
import type { ExtensionRecord } from '@pelmor/contract';
import { Ellipsis, Power, RefreshCw, Trash2 } from 'lucide-react';
import { DropdownMenu } from 'radix-ui';
import { memo, type ReactNode } from 'react';
import { toast } from 'sonner';
import type { PluginError } from '../../../plugins/usePluginStore';
import { Button, IconButton } from '../../elements/Button';
import { classes } from '../../elements/classes';
import { menuClasses } from '../../elements/menuClasses';
import { Tip } from '../../elements/Tip';
import { badgeClasses, Spinner, TypeBadge } from '../badges';
import { ExtensionIcon } from '../ExtensionIcon';
import { needsNewerPelmor } from '../pluginActions';
import { useOpenExtensionDetails } from '../useExtensions';
import { type PluginControls, usePluginControls } from '../usePluginControls';

interface PartProps {
  extension: ExtensionRecord;
  /**
   * Comes from the card; a part that called the hook itself could have pending flags of its own.
   */
  plugin: PluginControls;
}

function CardMenu({ extension, plugin }: PartProps): ReactNode {
  const { row, panel, separator } = menuClasses;
  // Choosing an item closes the menu, so the trigger shows the spinner for a check or an
  // uninstall. Without isRemovable, only the update check is offered. Not being modal, the open
  // menu leaves the rest of the window usable.
  return (
    <DropdownMenu.Root modal={false}>
      <DropdownMenu.Trigger asChild>
        <IconButton label={`Manage ${extension.name}`} className="ml-auto size-5">
          {plugin.isChecking || plugin.isUninstalling ? <Spinner /> : <Ellipsis size={14} />}
        </IconButton>
      </DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content
          side="right"
          align="start"
          sideOffset={4}
          className={classes(panel, 'min-w-44')}
        >
          {plugin.isRemovable && (
            <DropdownMenu.Item className={row} onSelect={plugin.toggle}>
              <Power size={13} />
              {extension.enabled ? 'Disable' : 'Enable'}
            </DropdownMenu.Item>
          )}
          <DropdownMenu.Item className={row} disabled={plugin.isChecking} onSelect={plugin.check}>
            <RefreshCw size={13} className={classes(plugin.isChecking && 'animate-spin')} />
            {plugin.isChecking ? 'Checking...' : 'Check for Update'}
          </DropdownMenu.Item>
          {plugin.isRemovable && (
            <>
              <DropdownMenu.Separator className={separator} />
              <DropdownMenu.Item
                className={classes(row, 'text-error')}
                disabled={plugin.isUninstalling}
                onSelect={plugin.uninstall}
              >
                {plugin.isUninstalling ? <Spinner /> : <Trash2 size={13} />}
                Uninstall
              </DropdownMenu.Item>
            </>
          )}
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  );
}

function CardButton({ extension, plugin }: PartProps): ReactNode {
  const { isInstalled, isInstalling } = plugin;
  // An installed extension without an update has nothing to press, and its row then shows just the
  // author and the enabled state.
  if (isInstalled && !plugin.updateVersion) return null;
  // isInstalling also stands for a running update here, which is why the progress text depends on
  // isInstalled.
  const [label, progress] = isInstalled ? ['Update', 'Updating'] : ['Install', 'Installing'];
  // Only a first install of a core extension is held back by incompatibility. A community one
  // keeps its button beside the Incompatible badge, and so does an update.
  const isRefused = !isInstalled && extension.type === 'core' && plugin.incompatible !== undefined;
  return (
    <Button
      look={isInstalled ? 'primary' : 'secondary'}
      className="h-5 px-2 text-xs"
      disabled={isInstalling || isRefused}
      onClick={isInstalled ? plugin.update : plugin.install}
    >
      {isInstalling && <Spinner />}
      {isInstalling ? progress : label}
    </Button>
  );
}

function ErrorBadge({ error, kind }: PluginError): ReactNode {
  // The one word picks both the badge's colours and the toast function, so it must be a key of
  // badgeClasses and a method of toast.
  const level = kind === 'permission' ? 'warning' : 'error';
  // The tip cuts the text after six lines; a click gives the whole of it as a toast.
  return (
    <Tip label={<span className="line-clamp-6 max-w-80 whitespace-pre-wrap">{error}</span>}>
      <button type="button" className={badgeClasses[level]} onClick={() => toast[level](error)}>
        {kind === 'permission' ? 'Permission' : 'Error'}
      </button>
    </Tip>
  );
}

/**
 * With memo, a card is drawn again for a new extension object or a change in its own hooks, but
 * not each time the list around it is drawn, as happens while a search is typed.
 */
export const ExtensionCard = memo(function ExtensionCard({ extension }: { extension: ExtensionRecord }) {
  const { name, type, description, author, enabled } = extension;
  const plugin = usePluginControls(extension, 'card');
  const details = useOpenExtensionDetails();
  // Shared by the name and by the button that covers the card, so mouse and keyboard lead to the
  // same details.
  const open = () => details.mutate(extension);
  const { isInstalled, incompatible } = plugin;
  // An extension that isn't installed is not dimmed, whatever its enabled flag says.
  const isOff = isInstalled && !enabled;
  // The covering button is positioned, so it lies above the plain content, while the relative rows
  // come later and lie above it. A new control must go into such a row, or the covering button
  // takes its clicks.
  return (
    <article
      aria-label={name}
      className={classes(
        'relative flex gap-2.5 border-b border-border-subtle p-2 hover:bg-hover',
        isOff && 'opacity-75',
      )}
    >
      {/* Takes the clicks on all that isn't `relative`; the keyboard has the name. */}
      <button
        type="button"
        aria-hidden
        tabIndex={-1}
        className="absolute inset-0 cursor-pointer"
        onClick={open}
      />
      <ExtensionIcon extension={extension} />
      <div className="flex min-w-0 flex-1 flex-col gap-0.5">
        <div className="relative flex items-start gap-1">
          <div className="flex min-h-5 min-w-0 flex-wrap items-center gap-x-1">
            <button
              type="button"
              className={classes(
                'max-w-full cursor-pointer text-left font-medium wrap-anywhere',
                isOff && 'text-text-muted',
              )}
              onClick={open}
            >
              {name}
            </button>
            {plugin.updateVersion && <span className={badgeClasses.update}>Update</span>}
            {incompatible && (
              <Tip label={needsNewerPelmor(incompatible.version, incompatible.range)}>
                <span className={badgeClasses.warning}>Incompatible</span>
              </Tip>
            )}
            {plugin.error && <ErrorBadge {...plugin.error} />}
          </div>
          {isInstalled && <CardMenu extension={extension} plugin={plugin} />}
        </div>
        <div className="flex flex-wrap items-center gap-x-1.5 gap-y-0.5 text-xs text-text-muted">
          <span className="max-w-full truncate">v{plugin.version}</span>
          <TypeBadge type={type} />
        </div>
        <p className="line-clamp-2 @max-[260px]:line-clamp-4 text-sm break-words text-text-muted">
          {description}
        </p>
        <div className="relative flex min-h-5 flex-wrap items-center justify-end gap-1">
          <span className="max-w-full grow truncate text-xs text-text-muted">{author && `by ${author}`}</span>
          <CardButton extension={extension} plugin={plugin} />
          {isInstalled && (
            <span className={badgeClasses[enabled ? 'enabled' : 'disabled']}>
              {enabled ? 'Enabled' : 'Disabled'}
            </span>
          )}
        </div>
      </div>
    </article>
  );
});
