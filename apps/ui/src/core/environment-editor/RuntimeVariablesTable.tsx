import { type Bridge, messageOf } from '@pelmor/contract';
import { useQuery } from '@tanstack/react-query';
import { RefreshCw, Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { toast } from 'sonner';
import { bridgeTo } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { IconButton } from '../elements/Button';
import { ConfirmDeleteDialog } from '../elements/ConfirmDialog';
import { classes } from '../elements/classes';
import { invalidateRuntimeVariables } from '../environment/hooks';
import { shownScope } from '../project/boundBridge';
import { useActiveProject } from '../project/useAppState';
import { valueText } from './editorTree';
import {
  Checkbox,
  CopyButton,
  ON_HOVER,
  plural,
  SearchField,
  SelectAll,
  SelectionBar,
  toggledIn,
} from './parts';

/** What requests have captured in one environment of a profile. */
export function useRuntimeSection(section: string, activeProfile?: string) {
  const project = useActiveProject();
  const { data = {}, error } = useQuery({
    queryKey: [...cacheKeys.variableData(), project, activeProfile, section],
    queryFn: () => bridgeTo({ project, activeProfile }).variables.read(section),
    staleTime: 0,
    retry: false,
  });
  return { variables: Object.entries(data), error };
}

async function deleteRuntimeVariable({ variables }: Bridge, name: string, section: string): Promise<boolean> {
  try {
    await variables.deleteKey(name, section);
    return true;
  } catch (failure) {
    toast.error(`Couldn't delete "${name}"`, { description: messageOf(failure) });
    return false;
  }
}

function reportDeletion(total: number, failed: string[]): void {
  const names = failed.join(', ');
  if (failed.length === 0) toast.success(`Deleted ${total} variable${plural(total)}`);
  else if (failed.length === total)
    toast.error(`Couldn't delete ${total} variable${plural(total)}`, { description: names });
  else
    toast.warning(`Deleted ${total - failed.length} of ${total} variables`, {
      description: `Couldn't delete: ${names}`,
    });
}

const COLUMNS =
  'group grid h-[30px] grid-cols-[28px_minmax(0,2fr)_minmax(0,3fr)_52px] items-center border-b border-ui-border-subtle';

interface RuntimeVariablesTableProps {
  section: string;
  profile?: string;
  selected: ReadonlySet<string>;
  onSelect(selected: Set<string>): void;
}

export function RuntimeVariablesTable({
  section,
  profile,
  selected,
  onSelect,
}: RuntimeVariablesTableProps): ReactNode {
  const { variables, error } = useRuntimeSection(section, profile);
  const [search, setSearch] = useState('');
  const [asked, setAsked] = useState<string | null>(null);
  const wanted = search.trim() && search.toLowerCase();
  const matching = variables.filter(([name, value]) =>
    [name, valueText(value)].some((text) => text.toLowerCase().includes(wanted)),
  );

  /** Gives back the names that failed, which stay selected. */
  const remove = async (names: string[]) => {
    const core = bridgeTo({ ...shownScope(), ...(profile && { activeProfile: profile }) });
    const results = await Promise.all(names.map((name) => deleteRuntimeVariable(core, name, section)));
    const failed = names.filter((_, index) => !results[index]);
    onSelect(new Set([...selected].filter((name) => failed.includes(name) || !names.includes(name))));
    await invalidateRuntimeVariables();
    return failed;
  };

  return (
    <>
      <div className="flex items-center gap-1 text-sm text-text-muted">
        <p className="mr-auto">
          Set by variable capture · use <code className="font-mono text-text">{'{{process.KEY}}'}</code>
        </p>
        <IconButton label="Refresh" onClick={() => void invalidateRuntimeVariables()}>
          <RefreshCw size={13} />
        </IconButton>
      </div>
      {error && (
        <p role="alert" className="text-error select-text">
          {error.message}
        </p>
      )}
      {variables.length > 0 && (
        <SearchField placeholder="Search runtime vars..." value={search} onChange={setSearch} />
      )}
      <SelectionBar
        title="Delete runtime variables"
        selected={selected}
        onSelect={onSelect}
        onDelete={async () => reportDeletion(selected.size, await remove([...selected]))}
      />
      {matching.length === 0 ? (
        <div className="py-8 text-center text-text-muted">
          <p>{variables.length > 0 ? `No matches for “${search.trim()}”` : 'No runtime variables yet.'}</p>
          <p className="mt-1 text-sm">
            Variables set during request execution via variable capture will appear here.
          </p>
        </div>
      ) : (
        <div className="overflow-auto rounded-md border border-ui-border-subtle">
          <div
            className={classes(
              COLUMNS,
              'sticky top-0 z-10 bg-block-header-bg text-xs font-semibold tracking-[.06em] text-text-muted uppercase',
            )}
          >
            <span className="flex justify-center">
              <SelectAll all={matching.map(([name]) => name)} selected={selected} onSelect={onSelect} />
            </span>
            <span className="px-2">Key</span>
            <span className="px-2">Value</span>
          </div>
          {matching.map(([name, value]) => (
            <div key={name} className={classes(COLUMNS, 'font-mono text-sm hover:bg-hover')}>
              <Checkbox
                label={`Select ${name}`}
                className={classes('justify-self-center', ON_HOVER)}
                checked={selected.has(name)}
                onChange={() => onSelect(toggledIn(selected, name))}
              />
              <span className="truncate px-2 select-text">{name}</span>
              <span className="truncate px-2 select-text">{valueText(value).slice(0, 2000)}</span>
              <span className="flex">
                <CopyButton text={valueText(value)} />
                <IconButton label={`Delete ${name}`} className={ON_HOVER} onClick={() => setAsked(name)}>
                  <Trash2 size={13} />
                </IconButton>
              </span>
            </div>
          ))}
        </div>
      )}
      {asked !== null && (
        <ConfirmDeleteDialog
          message={`Delete runtime variable "${asked}"?`}
          onCancel={() => setAsked(null)}
          onConfirm={() => {
            setAsked(null);
            void remove([asked]);
          }}
        />
      )}
    </>
  );
}
