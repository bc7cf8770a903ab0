import type { ShellPage } from '@pelmor/shell';

export const SESSION_IDLE_MS = 300_000;
const SESSION_SWEEP_INTERVAL_MS = 60_000;
export const IDLE_REASON = 'Closed due to inactivity';

export interface Session {
  /** Nothing while there is no connection that the sweeper could close. */
  readonly lastActivity: number | undefined;
  closeIdle(): void;
  /** Closes whatever is open, for good. */
  dispose(): void;
}

export const newSessionId = (): string => crypto.randomUUID().replaceAll('-', '').slice(0, 16);

const tables: SessionTable<Session>[] = [];

/** The sessions of one protocol, by id. Each ends with the page that opened it, since nobody else could close it. */
export class SessionTable<Kind extends Session> {
  private readonly rows = new Map<string, { session: Kind; releases: (() => void)[] }>();

  constructor() {
    tables.push(this);
  }

  get(id: string): Kind | undefined {
    return this.rows.get(id)?.session;
  }

  add(id: string, session: Kind, page: ShellPage): void {
    this.delete(id);
    const releases = (['destroyed', 'finishedLoad'] as const).map((name) =>
      page.on(name, () => this.delete(id)),
    );
    this.rows.set(id, { session, releases });
  }

  delete(id: string): void {
    const row = this.rows.get(id);
    if (!row) return;
    this.rows.delete(id);
    for (const release of row.releases) release();
    row.session.dispose();
  }

  sweep(now: number): void {
    for (const { session } of [...this.rows.values()])
      if (now - (session.lastActivity ?? now) > SESSION_IDLE_MS) session.closeIdle();
  }
}

export function startSessionSweeper(): void {
  setInterval(() => {
    const now = Date.now();
    for (const table of tables) table.sweep(now);
  }, SESSION_SWEEP_INTERVAL_MS).unref();
}
