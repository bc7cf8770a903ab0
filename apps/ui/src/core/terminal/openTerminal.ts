import { FitAddon } from '@xterm/addon-fit';
import { type ITerminalOptions, type ITheme, Terminal } from '@xterm/xterm';
import { useAttachedShells } from './useTerminalShells';
import '@xterm/xterm/css/xterm.css';
import { bridge } from '../bridge';
import { matchesShortcut } from '../commands/keyboardShortcuts';
import { TerminalWriteBuffer } from './TerminalWriteBuffer';
import { sendOnceAttached, setAttached } from './terminalInput';

const REFIT_DEBOUNCE_MS = 100;
const ANSI_COLORS = ['Black', 'Red', 'Green', 'Yellow', 'Blue', 'Magenta', 'Cyan', 'White'];

const OPTIONS: ITerminalOptions = {
  fontWeight: '400',
  fontWeightBold: '600',
  lineHeight: 1.2,
  cursorBlink: true,
  cursorStyle: 'bar',
  cursorWidth: 2,
  rescaleOverlappingGlyphs: true,
  scrollback: 5000,
  fastScrollSensitivity: 5,
};

const readCssVariable = (name: string): string =>
  getComputedStyle(document.documentElement).getPropertyValue(name).trim();

const readTheme = (): ITheme => ({
  background: readCssVariable('--editor-bg'),
  foreground: readCssVariable('--editor-fg'),
  cursor: readCssVariable('--accent') || readCssVariable('--editor-fg'),
  cursorAccent: readCssVariable('--editor-bg'),
  selectionBackground: readCssVariable('--editor-selection'),
  scrollbarSliderBackground: readCssVariable('--editor-selection'),
  ...Object.fromEntries(
    ANSI_COLORS.flatMap((color) => [
      [color.toLowerCase(), readCssVariable(`--ansi-${color.toLowerCase()}`)],
      [`bright${color}`, readCssVariable(`--ansi-bright-${color.toLowerCase()}`)],
    ]),
  ),
});

export const copySelection = (terminal: Terminal): Promise<void> =>
  navigator.clipboard.writeText(terminal.getSelection());

/** False for the keys that the shell doesn't get. */
function passesKey(terminal: Terminal, event: KeyboardEvent): boolean {
  if (event.type !== 'keydown') return true;
  // Left to the browser, whose paste event brings the text without asking for a permission.
  if (matchesShortcut('Paste', event)) return false;
  if (matchesShortcut('SelectAll', event)) terminal.selectAll();
  else if (matchesShortcut('Copy', event) && terminal.hasSelection()) void copySelection(terminal);
  else if (matchesShortcut('ClearTerminal', event)) terminal.clear();
  else return true;
  event.preventDefault();
  return false;
}

/** For links that a program prints under a text of its own. */
function openWebAddress(address: string): void {
  if (/^https?:\/\//i.test(address)) bridge.openExternal(address);
}

let hasGpu: boolean | undefined;

/** Where the browser only emulates a graphics card, the default renderer is the faster one. */
function findGpu(): boolean {
  const context = document
    .createElement('canvas')
    .getContext('webgl2', { failIfMajorPerformanceCaveat: true });
  const names = context?.getExtension('WEBGL_debug_renderer_info');
  return (
    Boolean(names) && !/SwiftShader|llvmpipe/.test(context?.getParameter(names?.UNMASKED_RENDERER_WEBGL ?? 0))
  );
}

async function addGpuRenderer(terminal: Terminal, signal: AbortSignal): Promise<void> {
  hasGpu ??= findGpu();
  if (!hasGpu) return;
  const renderer = new (await import('@xterm/addon-webgl')).WebglAddon();
  renderer.onContextLoss(() => renderer.dispose());
  if (!signal.aborted) terminal.loadAddon(renderer);
}

interface TerminalRequest {
  tabId: string;
  container: HTMLElement;
  font: Pick<ITerminalOptions, 'fontFamily' | 'fontSize'>;
  onExit(): void;
  onFailure(reason: string): void;
}

/** A terminal emulator bound to a tab's shell. Closing it leaves the shell running. */
export function openTerminal({ tabId: id, container, font, onExit, onFailure }: TerminalRequest) {
  const linkHandler = { activate: (_event: MouseEvent, address: string) => openWebAddress(address) };
  const terminal = new Terminal({ ...OPTIONS, ...font, linkHandler, theme: readTheme() });
  const fitter = new FitAddon();
  const closed = new AbortController();
  const writer = new TerminalWriteBuffer(terminal, (length) => bridge.terminal.drawn(id, length));
  let phase: 'attaching' | 'replaying' | 'live' = 'attaching';
  let refitTimer: ReturnType<typeof setTimeout> | undefined;

  // A panel that is shut has no size, and programs would draw for one row.
  const fit = () => container.clientHeight > 20 && container.clientWidth > 20 && fitter.fit();
  const sendSize = () => bridge.terminal.resize({ id, cols: terminal.cols, rows: terminal.rows });
  const refit = () => {
    clearTimeout(refitTimer);
    refitTimer = setTimeout(fit, REFIT_DEBOUNCE_MS);
  };
  terminal.loadAddon(fitter);
  terminal.open(container);
  terminal.attachCustomKeyEventHandler((event) => passesKey(terminal, event));
  fit();
  addGpuRenderer(terminal, closed.signal).catch(() => {});
  terminal.onResize(sendSize);
  terminal.onData((data) => {
    // Old output may hold questions to the terminal, whose answers would be typed into the shell.
    if (phase !== 'replaying' || !data.startsWith('\x1b')) sendOnceAttached(id, data);
  });

  const resized = new ResizeObserver(refit);
  resized.observe(container);
  const themed = new MutationObserver(() => {
    terminal.options.theme = readTheme();
  });
  themed.observe(document.documentElement, { attributeFilter: ['class', 'style'] });
  const stops = [
    // What comes before the answer is part of the answer.
    bridge.terminal.onOutput(id, (text) => phase !== 'attaching' && writer.enqueue(text)),
    // Closing the tab of a shell that never ran would take the reason along.
    bridge.terminal.onExit(id, ({ failure }) => (failure ? onFailure(failure) : onExit())),
  ];

  bridge.terminal.attachOrCreate({ tabId: id, cols: terminal.cols, rows: terminal.rows }).then(
    ({ buffer, shellId, notice = '' }) => {
      if (closed.signal.aborted) return;
      phase = 'replaying';
      terminal.write(buffer + notice, () => {
        phase = 'live';
      });
      useAttachedShells.setState({ [id]: shellId });
      sendSize();
      setAttached(id, true);
    },
    ({ message }: Error) => closed.signal.aborted || onFailure(message),
  );

  return {
    terminal,
    async setFont({ fontFamily, fontSize }: TerminalRequest['font']): Promise<void> {
      // Cells are measured when the font is set, so it has to be there by then.
      await document.fonts.load(`${fontSize}px ${fontFamily}`).catch(() => {});
      if (closed.signal.aborted) return;
      terminal.options.fontFamily = 'monospace';
      Object.assign(terminal.options, { fontFamily, fontSize });
      refit();
    },
    close(): void {
      closed.abort();
      clearTimeout(refitTimer);
      resized.disconnect();
      themed.disconnect();
      for (const stop of stops) stop();
      writer.dispose();
      setAttached(id, false);
      bridge.terminal.detach(id);
      terminal.dispose();
    },
  };
}
