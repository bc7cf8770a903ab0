import type { BlockNode } from '@pelmor/sdk';
import type {
  FollowedSection,
  LiveStatus,
  Stream,
  StreamControls,
  StreamEntryKind,
  StreamOptions,
  StreamState,
} from '@pelmor/sdk/ui';
import { context } from '../pluginContext';
import { type Entry, EntryList } from './EntryList';

const TONES: Record<StreamState, LiveStatus['tone']> = {
  Connecting: 'warning',
  Open: 'success',
  Paused: 'warning',
  Closed: 'neutral',
  Failed: 'error',
};

/** Nobody reads faster, and drawing a flood at every frame would leave the page no time to take it in. */
const ARRIVALS_DRAWN_EVERY_MS = 50;

export interface ConnectionSource {
  /** The field of the core's events that holds `id`. */
  idField: 'wsId' | 'grpcId' | 'subscriptionId';
  id: string;
  /** Masked. */
  url: string;
  responseDoc: BlockNode;
  section: FollowedSection;
}

/** One stream with all that its view shows, so that a view may come and go. */
export class Connection implements Stream {
  /** A subscription that is sent again has the same id. */
  readonly key = crypto.randomUUID();
  readonly entries = new EntryList();
  state: StreamState = 'Connecting';
  tone = TONES.Connecting;
  detail = '';
  draft: string;
  /** Why the draft wasn't sent. */
  problem = '';
  selected?: Entry;
  /** The number of the top row, with a fraction; nothing while the list follows the newest entry. */
  scrolledTo?: number;
  controls?: StreamControls;
  onceOpen?: () => unknown;
  isRemoved = false;
  private status: string;
  private failedChecks = 0;
  private version = 0;
  private isDrawing = false;
  private arrivals?: ReturnType<typeof setTimeout>;
  private readonly views = new Set<() => void>();
  private readonly stops: (() => void)[] = [];

  constructor(
    readonly source: ConnectionSource,
    private readonly options: StreamOptions,
    typed?: string,
  ) {
    const { title, draft = '' } = options;
    this.status = title;
    this.draft = typed ?? draft;
  }

  /** The draft, unless it is still the first text. */
  get typed(): string | undefined {
    return this.draft === (this.options.draft ?? '') ? undefined : this.draft;
  }

  get hasEnded(): boolean {
    return this.state === 'Closed' || this.state === 'Failed';
  }

  add(kind: StreamEntryKind, data: string | Uint8Array, { isSelected = false } = {}): void {
    if (this.hasEnded) return;
    this.entries.add(kind, data);
    if (isSelected) this.selected = this.entries.at(this.entries.end - 1);
    if (this.arrivals) return;
    this.changed();
    const { end } = this.entries;
    this.arrivals = setTimeout(() => {
      this.arrivals = undefined;
      if (this.entries.end > end) this.changed();
    }, ARRIVALS_DRAWN_EVERY_MS);
  }

  setState(state: StreamState, { detail = '', status = this.status, isSuccess = false } = {}): void {
    if (this.hasEnded) return;
    Object.assign(this, { state, detail, status, tone: isSuccess ? 'success' : TONES[state] });
    this.showStatus();
    if (state === 'Open') {
      this.problem = '';
      this.onceOpen?.();
      this.onceOpen = undefined;
    }
    if (this.hasEnded) for (const stop of this.stops.splice(0)) stop();
    this.changed();
  }

  /** What a check has found. A call may have ended before its scripts have. */
  report(isGood: boolean, text: string): void {
    if (this.isRemoved) return;
    this.entries.add(isGood ? 'event' : 'error', text);
    if (!isGood) this.failedChecks += 1;
    this.showStatus();
    this.changed();
  }

  private showStatus(): void {
    const { status: text, tone, failedChecks, source } = this;
    source.section.setStatus(
      failedChecks > 0 ? { text, tone: 'error', problem: `${failedChecks} failed` } : { text, tone },
    );
  }

  on: Stream['on'] = (name, listener) => {
    const { idField, id } = this.source;
    const hear = (_event: unknown, payload: Record<string, unknown>) =>
      payload[idField] === id && listener(payload as never);
    this.stops.push(context.transport.listenSecure(name, hear as never));
  };

  /** The editor keeps its text: the next message is often the same again, or nearly. */
  async sendDraft(): Promise<void> {
    const { controls, draft, source } = this;
    const faker = context.helpers.from<{ fillText?(text: string): Promise<string> }>('pelmor-faker');
    try {
      const text = await source.section.fill(draft, faker?.fillText);
      if (this.state !== 'Open')
        throw new Error(`The connection ${this.state === 'Paused' ? 'is paused' : "isn't open"}.`);
      await controls?.send?.(text);
      this.update({ problem: '', scrolledTo: undefined });
    } catch (failure) {
      this.update({ problem: `Not sent. ${(failure as Error).message}` });
    }
  }

  close(reason = ''): void {
    if (this.hasEnded) return;
    this.controls?.close();
    if (reason) this.add('event', `Closed: ${reason}`);
    this.setState('Closed', { detail: reason });
  }

  update(changes: Partial<Pick<Connection, 'problem' | 'selected' | 'scrolledTo'>>): void {
    Object.assign(this, changes);
    this.changed();
  }

  /** Views hear of it once a frame, however many messages arrive. */
  private changed(): void {
    if (this.isDrawing) return;
    this.isDrawing = true;
    requestAnimationFrame(() => {
      this.isDrawing = false;
      this.version += 1;
      for (const view of this.views) view();
    });
  }

  getVersion = (): number => this.version;

  subscribe = (view: () => void): (() => void) => {
    this.views.add(view);
    return () => this.views.delete(view);
  };
}
