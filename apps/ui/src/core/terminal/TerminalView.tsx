/*
 * Shows one terminal tab, with its context menu, or the reason why its shell didn't start. A
 * layout effect opens the emulator in the container and closes it on unmount, while font changes
 * are passed to the open one. A failure replaces the container with a message, and clearing it
 * brings the container back and opens a new emulator.
 */
import { defaultSettings, type ShortcutName } from '@pelmor/contract';
import { acceleratorOf } from '@pelmor/shell/accelerators';
import { ContextMenu } from 'radix-ui';
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { bridge } from '../bridge';
import type { PanelId } from '../cache/cachedTabs';
import { shortcutLabel } from '../commands/keyboardShortcuts';
import { Button } from '../elements/Button';
import { menuClasses } from '../elements/menuClasses';
import { focusTabContent } from '../focus/useTabFocusStore';
import { isMac } from '../helpers/isMac';
import { terminalFontStack } from '../settings/fonts';
import { useSettingsStore } from '../settings/settingsStore';
import { closePanelTab } from '../tabs/tabActions';
import { copySelection, openTerminal } from './openTerminal';
import { useNerdFont } from './useNerdFont';

/** The window's keys that shells and editors in them have a use for. Cmd means nothing to them. */
const SHELL_KEYS = isMac
  ? undefined
  : (['NewFile', 'OpenFolder', 'Save', 'Find'] as const).map((name) => acceleratorOf(name, isMac)).join(' ');

interface TerminalViewProps {
  panelId: PanelId;
  tabId: string;
  /** The tab's own choice. */
  shell: string | undefined;
}

export function TerminalView({ panelId, tabId, shell }: TerminalViewProps): ReactNode {
  const container = useRef<HTMLDivElement>(null);
  // State rather than a ref, because the font effect and the menu have to run again once the
  // terminal exists.
  const [view, setView] = useState<ReturnType<typeof openTerminal> | null>(null);
  // Kept with the shell it was reported for, so that choosing another one hides the message
  // without a click on the button.
  const [failure, setFailure] = useState<{ reason: string; shell?: string } | null>(null);
  // Read each time the menu opens or closes, since selecting text in the terminal doesn't render
  // this component.
  const [hasSelection, setHasSelection] = useState(false);
  const { appearance } = useSettingsStore(({ settings }) => settings ?? defaultSettings);
  const fontSize = appearance.ui_font_size;
  const fontFamily = useNerdFont() ?? terminalFontStack(appearance.font_family);
  // Another shell is another try.
  const reason = failure && failure.shell === shell ? failure.reason : null;

  // biome-ignore lint/correctness/useExhaustiveDependencies: font and shell change within one view
  useLayoutEffect(() => {
    // While a failure is shown there is no container and nothing to open. The reason is a
    // dependency so that its coming closes the failed terminal, and its going, with the container
    // back in place, opens a fresh one.
    if (!container.current) return;
    const opened = openTerminal({
      tabId,
      container: container.current,
      font: { fontFamily, fontSize },
      onExit: () => void closePanelTab(panelId, tabId),
      onFailure: (reason) => setFailure({ reason, shell }),
    });
    setView(opened);
    // Passed without its object, which works because close uses only variables of openTerminal and
    // never "this".
    return opened.close;
  }, [panelId, tabId, reason]);
  // Runs for a new view as well, although it was opened with this font: setFont waits until the
  // font has loaded and sets it again, so that the cells are measured correctly.
  useEffect(() => void view?.setFont({ fontFamily, fontSize }), [view, fontFamily, fontSize]);

  const tryAgain = () => {
    setFailure(null);
    focusTabContent(tabId);
  };
  if (reason) {
    return (
      <div role="alert" className="flex h-full flex-col items-center justify-center gap-3 p-4 text-center">
        <p className="max-h-full overflow-y-auto whitespace-pre-wrap select-text">
          The shell could not be started. {reason}
        </p>
        <Button onClick={tryAgain}>Try again</Button>
      </div>
    );
  }
  const terminal = view?.terminal;
  const item = (label: string, shortcut: ShortcutName, act: () => unknown, disabled = false) => (
    <ContextMenu.Item className={menuClasses.row} disabled={disabled} onSelect={() => void act()}>
      {label}
      <span className="ml-auto text-xs text-text-muted">{shortcutLabel(shortcut)}</span>
    </ContextMenu.Item>
  );
  const paste = () => {
    // The paste call names no terminal, so this one has to have the focus first.
    terminal?.focus();
    bridge.terminal.paste();
  };
  return (
    <ContextMenu.Root modal={false} onOpenChange={() => setHasSelection(terminal?.hasSelection() ?? false)}>
      <ContextMenu.Trigger asChild>
        <div className="h-full bg-editor pt-1 pl-2" data-keeps-keys={SHELL_KEYS}>
          <div ref={container} className="h-full overflow-hidden [&_.xterm-viewport]:bg-transparent!" />
        </div>
      </ContextMenu.Trigger>
      <ContextMenu.Portal>
        <ContextMenu.Content
          className={menuClasses.panel}
          collisionPadding={10}
          onCloseAutoFocus={(event) => {
            // Stops the menu from choosing where the focus goes. The terminal takes it only if
            // nothing else has it, so a field focused in the meantime keeps it.
            event.preventDefault();
            if (document.activeElement === document.body) terminal?.focus();
          }}
        >
          {item('Copy', 'Copy', () => terminal && copySelection(terminal), !hasSelection)}
          {item('Paste', 'Paste', paste)}
          <ContextMenu.Separator className={menuClasses.separator} />
          {item('Select All', 'SelectAll', () => terminal?.selectAll())}
          <ContextMenu.Separator className={menuClasses.separator} />
          {item('Clear Terminal', 'ClearTerminal', () => terminal?.clear())}
        </ContextMenu.Content>
      </ContextMenu.Portal>
    </ContextMenu.Root>
  );
}
