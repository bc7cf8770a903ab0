export interface Entry {
  /** Counts from the stream's first entry, also when that has been dropped. */
  number: number;
  time: number;
  kind: 'sent' | 'received' | 'event' | 'error';
  data: string | Uint8Array;
  size: number;
}

export const isMessage = ({ kind }: Entry): boolean => kind === 'sent' || kind === 'received';

const encoder = new TextEncoder();
const sizeOf = (data: Entry['data']) =>
  typeof data === 'string' && /\P{ASCII}/u.test(data) ? encoder.encode(data).length : data.length;

/** The newest entries of a stream. */
export class EntryList {
  /** Also the number of the oldest that is kept. */
  dropped = 0;
  /** The number that the next will get. */
  end = 0;
  messageCount = 0;
  private size = 0;
  /** A ring: `shift` would copy a long list for every message. */
  private readonly ring: (Entry | undefined)[] = [];

  constructor(
    private readonly mostEntries = 100_000,
    private readonly mostBytes = 100 * 1024 * 1024,
  ) {}

  get length(): number {
    return this.end - this.dropped;
  }

  at(number: number): Entry | undefined {
    return number >= this.dropped && number < this.end ? this.ring[number % this.mostEntries] : undefined;
  }

  add(kind: Entry['kind'], data: Entry['data']): void {
    const entry = { number: this.end, time: Date.now(), kind, data, size: sizeOf(data) };
    this.size += entry.size;
    while (this.length >= this.mostEntries || (this.size > this.mostBytes && this.length > 0)) {
      this.size -= this.at(this.dropped)?.size ?? 0;
      this.ring[this.dropped++ % this.mostEntries] = undefined;
    }
    this.ring[this.end++ % this.mostEntries] = entry;
    if (isMessage(entry)) this.messageCount += 1;
  }
}
