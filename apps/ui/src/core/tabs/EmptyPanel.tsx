import { type ReactNode, useEffect, useRef, useState } from 'react';
import { commandNamed } from '../commands/commands';
import { KeyCombo } from '../elements/KeyCombo';
import { Logo } from '../elements/Logo';

interface Hint {
  /** Shown once this command exists. */
  command: string;
  text: string;
  keys: string;
  /** The least height of the panel in pixels. */
  from: number;
}

const HINTS: Hint[] = [
  { command: 'newFile', text: 'New Pelmor file', keys: '⌘N', from: 350 },
  { command: 'openFolder', text: 'Open folder', keys: '⌘O', from: 350 },
  { command: 'quickOpen', text: 'Quick open file', keys: '⌘P', from: 350 },
  { command: 'toggleRecentProjects', text: 'Open recent', keys: '⌥⌘O', from: 450 },
  { command: 'commandPalette', text: 'Command palette', keys: '⌘⇧P', from: 450 },
  { command: 'toggleExplorer', text: 'Toggle File Explorer', keys: '⌘⇧E', from: 550 },
  { command: 'toggleTerminal', text: 'Toggle Terminal', keys: '⌘J', from: 550 },
  { command: 'findInFiles', text: 'Open Search', keys: '⇧⌘F', from: 550 },
];

/** The main panel without a tab: what to press, as much of it as there is room for. */
export function EmptyPanel(): ReactNode {
  const panel = useRef<HTMLDivElement>(null);
  const [height, setHeight] = useState(0);

  useEffect(() => {
    const measure = () => setHeight(panel.current?.clientHeight ?? 0);
    measure();
    window.addEventListener('resize', measure);
    return () => window.removeEventListener('resize', measure);
  }, []);

  return (
    <div ref={panel} className="flex h-full flex-col items-center justify-center gap-7 overflow-hidden p-4">
      <span className="text-text-muted opacity-70">
        <Logo size={72} label="Pelmor Logo" />
      </span>
      <dl className="grid grid-cols-[auto_auto] items-center gap-x-6 gap-y-2.5 text-text-muted">
        {HINTS.filter(({ from, command }) => height >= from && commandNamed(command)).map(
          ({ text, keys }) => (
            <div key={text} className="contents">
              <dt className="text-right">{text}</dt>
              <dd>
                <KeyCombo keys={keys} />
              </dd>
            </div>
          ),
        )}
      </dl>
    </div>
  );
}
