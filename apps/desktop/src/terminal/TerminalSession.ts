import { stripVTControlCharacters } from 'node:util';
import type { IPty } from '@lydell/node-pty';
import type { ShellPage } from '@pelmor/shell';

const TERMINAL_SCROLLBACK_LIMIT = 500 * 1024;
const TERMINAL_OUTPUT_BATCH_MS = 8;
/** Beyond this many undrawn characters the shell waits, or they would fill the memory and hold up Ctrl+C. */
const PAUSE_ABOVE = 128 * 1024;
const RESUME_BELOW = 32 * 1024;
const PAUSE_CHECK_MS = 250;
const HANGUP_GRACE_MS = 2000;
const LAST_WORDS_LIMIT = 1000;

/** A running shell, its recent output, and the page that shows it. It outlives that page. */
export class TerminalSession {
  private scrollback: string;
  private pending = '';
  private undrawn = 0;
  private batchTimer: NodeJS.Timeout | undefined;
  private pauseTimer: NodeJS.Timeout | undefined;
  private hasEnded = false;
  private hasInput = false;

  constructor(
    private readonly id: string,
    readonly pty: IPty,
    readonly shellId: string,
    readonly cwd: string,
    public page: ShellPage,
    notice: string,
    onExit: () => void,
  ) {
    this.scrollback = notice;
    pty.onData((text) => this.receive(text));
    pty.onExit(({ exitCode, signal }) => {
      if (this.hasEnded) return;
      this.flush();
      this.end();
      onExit();
      if (this.page.isDestroyed()) return;
      const failure = exitCode !== 0 && !this.hasInput ? this.describeExit(exitCode) : undefined;
      this.page.send(`terminal:exit:${id}`, { exitCode, signal, ...(failure && { failure }) });
    });
  }

  private describeExit(exitCode: number): string {
    const said = stripVTControlCharacters(this.scrollback.slice(-LAST_WORDS_LIMIT)).trim();
    return `${this.shellId} ended with exit code ${exitCode}. ${said}`.trim();
  }

  write(data: string): void {
    // A terminal answers the questions of its shell by itself.
    if (!data.startsWith('\x1b')) this.hasInput = true;
    this.pty.write(data);
  }

  private get isShown(): boolean {
    return !this.page.isDestroyed() && this.page.listensTo(`terminal:output:${this.id}`);
  }

  /** Gives all output so far. What was still pending is part of it, and is not sent again. */
  attach(page: ShellPage): string {
    this.page = page;
    this.pending = '';
    this.drawn(this.undrawn);
    return this.scrollback.slice(-TERMINAL_SCROLLBACK_LIMIT);
  }

  private receive(text: string): void {
    if (this.hasEnded) return;
    this.scrollback += text;
    // Cutting copies the text, so it isn't done for every piece.
    if (this.scrollback.length > 2 * TERMINAL_SCROLLBACK_LIMIT)
      this.scrollback = this.scrollback.slice(-TERMINAL_SCROLLBACK_LIMIT);
    if (this.isShown) this.send(text);
  }

  /** The first piece goes at once, since it is mostly the echo of a key; what follows goes in batches. */
  send(text: string): void {
    this.pending += text;
    this.undrawn += text.length;
    if (!this.batchTimer) this.flush();
    if (this.undrawn <= PAUSE_ABOVE || this.pauseTimer) return;
    this.pty.pause();
    // A page that has gone draws nothing any more.
    this.pauseTimer = setInterval(() => this.isShown || this.drawn(this.undrawn), PAUSE_CHECK_MS);
  }

  private flush(): void {
    this.batchTimer = undefined;
    if (!this.pending || this.hasEnded) return;
    if (!this.page.isDestroyed()) this.page.send(`terminal:output:${this.id}`, this.pending);
    this.pending = '';
    this.batchTimer = setTimeout(() => this.flush(), TERMINAL_OUTPUT_BATCH_MS);
  }

  drawn(length: number): void {
    this.undrawn = Math.max(0, this.undrawn - length);
    if (!this.pauseTimer || this.undrawn > RESUME_BELOW) return;
    clearInterval(this.pauseTimer);
    this.pauseTimer = undefined;
    this.pty.resume();
  }

  private end(): void {
    this.hasEnded = true;
    clearTimeout(this.batchTimer);
    this.drawn(this.undrawn);
  }

  /** The page hears of no exit. */
  kill(): void {
    this.end();
    this.pty.kill();
    if (process.platform === 'win32') return;
    // A shell may miss the hangup, as bash does just before its prompt, and would then run for ever.
    const force = setTimeout(() => this.pty.kill('SIGKILL'), HANGUP_GRACE_MS).unref();
    this.pty.onExit(() => clearTimeout(force));
  }
}
