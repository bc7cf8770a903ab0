/*
 * Lets the user pick the shell for new terminals from the known shells, or type a path instead.
 * Choosing a listed shell reports it at once, while a typed path stays a draft in `typed` until
 * the field is left. Both ways end in `onChange`, and the parent passes the stored result back as
 * `value`.
 */
import { type ReactNode, useState } from 'react';
import { useTerminalShells } from '../../terminal/useTerminalShells';
import { SettingsSelect, SettingsTextInput } from '../atoms';
import { useSavedWhenLeft } from '../typedSettings';

const CUSTOM = '__custom__';

interface DefaultShellSelectProps {
  /** Empty for automatic, a shell's id, or a path. */
  value: string;
  onChange: (value: string) => void;
}

export function DefaultShellSelect({ value, onChange }: DefaultShellSelectProps): ReactNode {
  const { data: list } = useTerminalShells();
  const [wantsCustom, setWantsCustom] = useState(false);
  const [typed, setTyped] = useState<string | null>(null);
  const shellWith = (shellId: string) => list?.shells.find(({ id }) => id === shellId);
  const shell = shellWith(value);
  // Decided only once the list has loaded, or a shell's id would pass for a path until then.
  const isPath = list !== undefined && value !== '' && !shell;
  const isCustom = isPath || wantsCustom;
  // Names the shell behind "Automatic", as long as the list does not report a configured one.
  const automatic = list && !list.configured ? shellWith(list.defaultId) : undefined;

  // Picking the custom entry just opens the text field and saves nothing. Any other pick drops the
  // draft first, so that `leave` cannot save it over the choice later.
  const choose = (chosen: string) => {
    setWantsCustom(chosen === CUSTOM);
    if (chosen === CUSTOM) return;
    setTyped(null);
    onChange(chosen);
  };
  // A blank or untouched field saves nothing, and the field shows the stored value again.
  const leave = () => {
    const path = typed?.trim();
    setTyped(null);
    if (path) onChange(path);
  };
  useSavedWhenLeft(leave);
  return (
    <div className="flex flex-col gap-1">
      <SettingsSelect value={isCustom ? CUSTOM : value} onChange={({ target }) => choose(target.value)}>
        <option value="">{automatic ? `Automatic (${automatic.name})` : 'Automatic'}</option>
        {list?.shells.map(({ id, name, path }) => (
          <option key={id} value={id} title={path}>
            {name}
          </option>
        ))}
        <option value={CUSTOM}>Custom path…</option>
      </SettingsSelect>
      {isCustom ? (
        <SettingsTextInput
          aria-label="Path of the default shell"
          className="font-mono text-sm"
          placeholder={navigator.platform.startsWith('Win') ? 'C:\\path\\to\\shell.exe' : '/path/to/shell'}
          value={typed ?? (isPath ? value : '')}
          onChange={({ target }) => setTyped(target.value)}
          onBlur={leave}
          onKeyDown={({ key, currentTarget }) => key === 'Enter' && currentTarget.blur()}
        />
      ) : (
        shell && (
          <span title={shell.path} className="w-0 min-w-full truncate px-2 font-mono text-xs text-text-muted">
            {shell.path}
          </span>
        )
      )}
    </div>
  );
}
