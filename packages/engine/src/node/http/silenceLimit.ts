const longestTimer = 2 ** 31 - 1;

/** Ends a transfer in which nothing has moved for too long; 0 milliseconds mean no limit. */
export class SilenceLimit {
  private readonly timer?: NodeJS.Timeout;

  constructor(milliseconds: number, onSilence: (error: Error) => void) {
    if (milliseconds <= 0) return;
    this.timer = setTimeout(
      () => {
        const seconds = milliseconds / 1000;
        const error = new Error(`no answer within ${seconds} ${seconds === 1 ? 'second' : 'seconds'}`);
        onSilence(Object.assign(error, { code: 'ETIMEDOUT' }));
      },
      Math.min(milliseconds, longestTimer),
    );
  }

  async *listen(stream: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
    for await (const piece of stream) {
      this.timer?.refresh();
      yield piece;
    }
  }

  refresh(): void {
    this.timer?.refresh();
  }

  end(): void {
    clearTimeout(this.timer);
  }
}
