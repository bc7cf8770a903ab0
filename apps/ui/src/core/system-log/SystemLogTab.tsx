/*
 * Shows the log of timed calls with a text filter and a category filter, or a notice while the log
 * is switched off in the settings. Records arrive through `useActivityRecords`; the filters are
 * local state and narrow just what RecordList gets, so the full list remains at hand for the
 * export.
 */
import { Download, Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { bridge } from '../bridge';
import { IconButton } from '../elements/Button';
import { classes } from '../elements/classes';
import { fieldClasses } from '../elements/fieldClasses';
import { showFailure } from '../elements/showFailure';
import { Tip } from '../elements/Tip';
import { useSettingsStore } from '../settings/settingsStore';
import { RecordList } from './RecordList';
import { useActivityRecords } from './useActivityRecords';

/**
 * The keys are compared with a record's `category`, the values are labels. The empty key is falsy
 * and so switches the category test off.
 */
const CATEGORIES = {
  '': 'All',
  git: 'Git',
  filesystem: 'Files',
  state: 'State',
  plugin: 'Plugin',
  ipc: 'IPC',
};

const Notice = ({ children }: { children: string }): ReactNode => (
  <p className="m-auto p-6 text-center text-text-muted">{children}</p>
);

function ProcessLog(): ReactNode {
  const records = useActivityRecords();
  const [filter, setFilter] = useState('');
  const [category, setCategory] = useState('');
  // An empty filter is contained in every text, so it lets each record with a channel through. A
  // missing error gives `undefined`, which counts as not found.
  const isFound = (text?: string) => text?.toLowerCase().includes(filter.toLowerCase());
  // Both filters must agree. With "GIT" typed and Files chosen, a record of category `filesystem`
  // passes if its channel or its error contains "git".
  const shown = records.filter(
    (record) =>
      (isFound(record.channel) || isFound(record.error)) && (!category || record.category === category),
  );
  // Taken off their object, so neither function may rely on `this`. The export writes all records,
  // whatever the filters hide. Clearing doesn't touch the local list, which changes when the
  // subscription delivers a new one.
  const { saveExport, clearHistory } = bridge.processMonitor;
  return (
    <>
      <div className="flex h-9 shrink-0 items-center gap-1 bg-panel px-3">
        <h1 className="flex-1 text-xs font-semibold tracking-[.06em] text-text-muted uppercase">
          Process Log
        </h1>
        <Tip label="Export" side="bottom">
          <IconButton
            label="Export"
            onClick={() =>
              saveExport(JSON.stringify(records, null, 2)).catch(showFailure('The log could not be saved'))
            }
          >
            <Download size={14} />
          </IconButton>
        </Tip>
        <Tip label="Clear" side="bottom">
          <IconButton
            label="Clear"
            onClick={() => clearHistory().catch(showFailure('The log could not be cleared'))}
          >
            <Trash2 size={14} />
          </IconButton>
        </Tip>
      </div>
      <div className="flex shrink-0 gap-2 border-b border-border-subtle bg-panel px-3 pb-2">
        <input
          aria-label="Filter"
          placeholder="Filter..."
          spellCheck={false}
          className={classes(fieldClasses, 'flex-1 font-mono text-sm')}
          value={filter}
          onChange={({ target }) => setFilter(target.value)}
        />
        <select
          aria-label="Category"
          className={fieldClasses}
          value={category}
          onChange={({ target }) => setCategory(target.value)}
        >
          {Object.entries(CATEGORIES).map(([value, label]) => (
            <option key={value} value={value}>
              {label}
            </option>
          ))}
        </select>
      </div>
      {shown.length > 0 ? <RecordList records={shown} /> : <Notice>No records</Notice>}
    </>
  );
}

export function SystemLogTab(): ReactNode {
  // Settings that haven't loaded count as off. ProcessLog is mounted only while this is true, so
  // switching the log off also ends its subscription and forgets the filters.
  const isOn = useSettingsStore(({ settings }) => settings?.developer?.system_log === true);
  return (
    <div className="flex h-full flex-col bg-editor">
      {isOn ? (
        <ProcessLog />
      ) : (
        <Notice>The System Log is off. Switch it on in Settings, under Developer.</Notice>
      )}
    </div>
  );
}
