const TERMINAL_WRITE_DELAY_MS = 8;
const TERMINAL_WRITE_CHUNK = 2048;

interface Writable {
  write(text: string, done: () => void): void;
}

/** Hands output to a terminal in pieces, each after the one before, so that much of it never blocks the page. */
export class TerminalWriteBuffer {
  private buffer = '';
  private writeTimeout: ReturnType<typeof setTimeout> | undefined;
  private isWriting = false;
  private unreported = 0;

  constructor(
    private readonly terminal: Writable,
    /** Hears how many more characters have been drawn. */
    private readonly onDrawn: (length: number) => void,
  ) {}

  enqueue(text: string): void {
    this.buffer += text;
    if (this.isWriting) return;
    this.isWriting = true;
    this.writeTimeout = setTimeout(() => this.writeNextChunk(), TERMINAL_WRITE_DELAY_MS);
  }

  private writeNextChunk(): void {
    const chunk = this.buffer.slice(0, TERMINAL_WRITE_CHUNK);
    this.buffer = this.buffer.slice(chunk.length);
    if (this.unreported > 0 && (!chunk || this.unreported >= 8 * TERMINAL_WRITE_CHUNK)) {
      this.onDrawn(this.unreported);
      this.unreported = 0;
    }
    this.unreported += chunk.length;
    this.isWriting = chunk !== '';
    if (chunk) this.terminal.write(chunk, () => this.writeNextChunk());
  }

  dispose(): void {
    this.buffer = '';
    clearTimeout(this.writeTimeout);
  }
}
