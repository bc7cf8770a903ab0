/*
 * Lists the stored proxies, with controls to activate, edit, delete and add them. Rows change the
 * settings directly through the proxy actions, while adding and editing go through one dialog that
 * the list owns. The list keeps no copy of the proxies, so a change shows when the `proxy` prop is
 * updated.
 */
import type { ProxyEntry, UserSettings } from '@pelmor/contract';
import { Pencil, Plus, Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { Button, IconButton } from '../../elements/Button';
import { showSaveFailure } from '../../settings/settingsStore';
import { SettingsCaption, SettingsCard, ToggleSwitch } from '../atoms';
import { matchesQuery } from '../matchesQuery';
import { ProxyDialog } from './ProxyDialog';
import { deleteProxy, setProxyActive } from './proxyActions';

/**
 * The switch and the delete button save at once, without a dialog, and a failed save is reported
 * by `showSaveFailure`. Editing is passed up, because the dialog belongs to the list.
 */
function ProxyRow({
  entry,
  isActive,
  onEdit,
}: {
  entry: ProxyEntry;
  /**
   * Follows the stored active id, so switching on another proxy switches this one off.
   */
  isActive: boolean;
  onEdit: () => void;
}): ReactNode {
  const { id, name, host, port, auth } = entry;
  return (
    <div className="flex items-center gap-1 bg-panel px-3.5 py-2.5">
      <div className="min-w-0 flex-1">
        <div className="flex items-center gap-2">
          <span className="truncate font-medium">{name}</span>
          {isActive && <span className="rounded-[3px] bg-accent/15 px-1.5 text-xs text-accent">Active</span>}
        </div>
        <div className="flex items-baseline gap-2 text-sm text-text-muted">
          <span className="truncate font-mono">{`${host}:${port}`}</span>
          {auth && <span className="text-xs">auth</span>}
        </div>
      </div>
      <ToggleSwitch
        label={name}
        checked={isActive}
        onChange={(isOn) => setProxyActive(id, isOn).catch(showSaveFailure)}
      />
      <IconButton label={`Edit proxy ${name}`} title="Edit proxy" className="ml-2" onClick={onEdit}>
        <Pencil size={14} />
      </IconButton>
      <IconButton
        label={`Delete proxy ${name}`}
        title="Delete proxy"
        className="text-error hover:text-error"
        onClick={() => deleteProxy(id).catch(showSaveFailure)}
      >
        <Trash2 size={14} />
      </IconButton>
    </div>
  );
}

export function ProxyList({ proxy, query }: { proxy: UserSettings['proxy']; query: string }): ReactNode {
  // Null means closed, an empty object opens the dialog for a new proxy, and `edited` opens it for
  // that entry.
  const [dialog, setDialog] = useState<{ edited?: ProxyEntry } | null>(null);
  const proxies = proxy?.proxies ?? [];
  // Has to stay below `useState`, as React needs the same hooks on each render. The query is
  // matched twice: here against fixed words for the whole section, then against name and host for
  // each row. The word "proxy" is added there, so that searching for "prox" keeps all rows.
  if (!matchesQuery('Proxy proxy configuration network', query)) return null;
  return (
    <>
      <SettingsCaption
        actions={
          <Button className="h-6 px-2 text-sm" onClick={() => setDialog({})}>
            <Plus size={13} /> Add
          </Button>
        }
      >
        Proxy
      </SettingsCaption>
      <SettingsCard isSearched>
        {proxies.length === 0 && (
          <p className="bg-panel px-3.5 py-2.5 text-sm text-text-muted">No proxies configured.</p>
        )}
        {proxies
          .filter(({ name, host }) => matchesQuery(`${name} ${host} proxy`, query))
          .map((entry) => (
            <ProxyRow
              key={entry.id}
              entry={entry}
              isActive={entry.id === proxy?.activeProxyId}
              onEdit={() => setDialog({ edited: entry })}
            />
          ))}
      </SettingsCard>
      {dialog && <ProxyDialog edited={dialog.edited} onClose={() => setDialog(null)} />}
    </>
  );
}
