import type { ArgsOf, sessionEvents } from '@pelmor/contract';
import { windowEventBroadcaster } from '../../log/windowEventBroadcaster';
import { SESSION_IDLE_MS } from './SessionTable';

type EventName = keyof typeof sessionEvents;
type Payload<Name extends EventName> = ArgsOf<(typeof sessionEvents)[Name]>[0];

/** Every window hears of every session, and picks its own by their ids. */
export function broadcastToWindows<Name extends EventName>(name: Name, payload: Payload<Name>): void {
  windowEventBroadcaster.emitEvent<EventName>(
    name,
    ...([payload] as ArgsOf<(typeof sessionEvents)[EventName]>),
  );
}

const MOST_ENTRIES = 50;
/** A single message may have nearly as many. */
const MOST_CHARACTERS = 100 * 1024 * 1024;

const lengthOf = (value: unknown): number => {
  if (typeof value === 'string') return value.length;
  if (typeof value !== 'object' || value === null) return 1;
  return Object.values(value).reduce((sum, item) => sum + lengthOf(item), 1);
};

/** The latest events of a session, for a page that connects to it again. */
export class SessionHistory {
  private entries: { ts: number; name: EventName; payload: object; length: number }[] = [];
  private characters = 0;
  private dropping?: NodeJS.Timeout;

  get length(): number {
    return this.entries.length;
  }

  get lastActivity(): number | undefined {
    return this.entries.at(-1)?.ts;
  }

  record<Name extends EventName>(name: Name, payload: Payload<Name>): void {
    const length = lengthOf(payload);
    this.entries.push({ ts: Date.now(), name, payload, length });
    this.characters += length;
    while (this.entries.length > MOST_ENTRIES || this.characters > MOST_CHARACTERS)
      this.characters -= this.entries.shift()?.length ?? 0;
  }

  /** Records an event and tells the windows. */
  push<Name extends EventName>(name: Name, payload: Payload<Name>): void {
    this.record(name, payload);
    broadcastToWindows(name, payload);
  }

  /** Tells the windows everything again, and gives the number of events. */
  replay({ isMarked = true, without }: { isMarked?: boolean; without?: EventName } = {}): number {
    const told = this.entries.filter(({ name }) => name !== without);
    for (const { ts, name, payload } of told) {
      const marks = isMarked && { isReplayed: true, originalTimestamp: ts };
      broadcastToWindows(name, { ...payload, ...marks } as Payload<EventName>);
    }
    return told.length;
  }

  /** For a session that has ended. One that connects again calls `keep`, or it would lose its new entries. */
  dropLater(then?: () => void): void {
    this.keep();
    this.dropping = setTimeout(() => {
      this.clear();
      then?.();
    }, SESSION_IDLE_MS).unref();
  }

  keep(): void {
    clearTimeout(this.dropping);
  }

  clear(): void {
    this.keep();
    this.entries = [];
    this.characters = 0;
  }
}
