/*
 * Fills a panel that has no tab with the logo and a list of commands beside their shortcuts. The
 * panel's height is read from the DOM after mounting and at every resize of the window, and kept
 * in state. Each render then filters the fixed list by that height and by whether the command has
 * a shortcut at that moment.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { commandNamed } from '../commands/commands';
import { shortcutLabel } from '../commands/keyboardShortcuts';
import { KeyCombo } from '../elements/KeyCombo';
import { Logo } from '../elements/Logo';

interface Hint {
  /** Shown once this command exists. */
  command: string;
  text: string;
  /** The least height of the panel in pixels. */
  from: number;
}

/**
 * Shown in this order. At a height of 460 the first five appear, three from 350 and two from 450,
 * while the last three wait for 550.
 */
const HINTS: Hint[] = [
  { command: 'newFile', text: 'New Pelmor file', from: 350 },
  { command: 'openFolder', text: 'Open folder', from: 350 },
  { command: 'quickOpen', text: 'Quick open file', from: 350 },
  { command: 'toggleRecentProjects', text: 'Open recent', from: 450 },
  { command: 'commandPalette', text: 'Command palette', from: 450 },
  { command: 'toggleExplorer', text: 'Toggle File Explorer', from: 550 },
  { command: 'toggleTerminal', text: 'Toggle Terminal', from: 550 },
  { command: 'findInFiles', text: 'Open Search', from: 550 },
];

/** The main panel without a tab: what to press, as much of it as there is room for. */
export function EmptyPanel(): ReactNode {
  const panel = useRef<HTMLDivElement>(null);
  // Zero until the effect has measured. As every hint asks for at least 350, the first render
  // shows the logo alone.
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
        {HINTS.map(({ command, text, from }) => {
          // Looked up at each render. An unknown command or one without a shortcut gives
          // undefined, and its hint is left out however tall the panel is.
          const shortcut = commandNamed(command)?.shortcut;
          return (
            shortcut &&
            height >= from && (
              <div key={text} className="contents">
                <dt className="text-right">{text}</dt>
                <dd>
                  <KeyCombo keys={shortcutLabel(shortcut)} />
                </dd>
              </div>
            )
          );
        })}
      </dl>
    </div>
  );
}
