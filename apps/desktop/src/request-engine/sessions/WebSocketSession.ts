/*
 * Runs a WebSocket for a page, broadcasts what happens on it and keeps a history that can be
 * replayed. `connect` opens a socket, repeats the history if there is one already, or only shows
 * the history of a session that is paused or was closed on purpose. A pause leaves the socket open
 * but drops messages in both directions. Whichever side ends the socket, `closed` reports it and
 * plans the removal of the history.
 */
import type { ProxyInfo, SocketConnectReply } from '@pelmor/contract';
import type { WebSocketOpener } from '@pelmor/engine/node';
import type { WebSocket } from 'ws';
import { keepPace } from './keepPace';
import { broadcastToWindows, SessionHistory } from './SessionHistory';
import { IDLE_REASON, type Session } from './SessionTable';

const REPLAY_DELAY_MS = 100;
/**
 * The standard leaves codes from 4000 on to applications. 1006 is not sent here; it only marks a
 * connection that was lost.
 */
const CLOSE = { pageGone: 1001, lost: 1006, byUser: 4000, pause: 4001, idle: 4002 };
/** A close frame has room for 123 bytes. */
const LONGEST_REASON = 120;
const CLEANUP_WARNING =
  '\u26A0\uFE0F Message history will be cleared in 5 minutes. Reconnect now to preserve your session.';

export interface WebSocketSessionConfig {
  url: string;
  protocols?: string | string[];
  proxyInfo?: ProxyInfo;
  open: WebSocketOpener;
}

const textOf = (data: string | Uint8Array) =>
  typeof data === 'string' ? data : new TextDecoder().decode(data);

export class WebSocketSession implements Session {
  private socket?: WebSocket;
  private connectedAt = 0;
  /** The reasons, while it is paused and once its user has closed it. */
  private pausedFor?: string;
  /**
   * Stays set once `close` or `closeIdle` has run, so `connect` won't reopen this session. An end
   * that comes from the server leaves it unset, and `connect` then opens a new socket.
   */
  private closedFor?: string;
  private warning?: NodeJS.Timeout;
  private readonly history = new SessionHistory();

  constructor(
    private readonly wsId: string,
    private readonly config: WebSocketSessionConfig,
    private readonly forget: () => void,
  ) {}

  /**
   * Undefined without a socket. The time of connecting counts too, so a new socket with an old or
   * empty history doesn't look idle from the start.
   */
  get lastActivity(): number | undefined {
    return this.socket && Math.max(this.history.lastActivity ?? 0, this.connectedAt);
  }

  get isPausedOrClosed(): boolean {
    return this.pausedFor !== undefined || this.closedFor !== undefined;
  }

  connect(): SocketConnectReply | undefined {
    const { wsId, history, socket } = this;
    if (this.isPausedOrClosed) return this.showHistory();
    if (socket) {
      const storedMessagesCount = history.replay({ without: 'ws-close' });
      // A socket that is still connecting gets no event here, since its own `open` will report it.
      if (socket.readyState === socket.OPEN)
        broadcastToWindows('ws-already-open', { wsId, currentStatus: 'open', storedMessagesCount });
      return undefined;
    }
    this.follow(
      this.config.open(({ message, code, name }) =>
        this.history.push('ws-error', { wsId, message, code, name }),
      ),
    );
    // Takes back what `closed` set going after the last connection: the warning that may still be
    // waiting and the planned removal of the history.
    clearTimeout(this.warning);
    history.keep();
    history.replay({ without: 'ws-close' });
    return { ok: true, wsId, message: 'WebSocket connection initiated' };
  }

  private showHistory(): SocketConnectReply {
    const { wsId, history, pausedFor, closedFor } = this;
    const reply = { ok: false, wsId, storedMessageCount: history.length };
    setTimeout(() => {
      // `pausedFor` is the value from the time of the call. A paused session with an empty history
      // needs no error, as its reply already says how to go on.
      if (history.replay({ isMarked: false }) > 0 || pausedFor !== undefined) return;
      const message = `Connection was closed: ${closedFor}. Message history has been cleared. Click "Reconnect" to establish a new connection.`;
      broadcastToWindows('ws-error', { wsId, message, code: 'CONNECTION_CLOSED_NO_HISTORY' });
    }, REPLAY_DELAY_MS);
    if (pausedFor !== undefined)
      return {
        ...reply,
        wasPaused: true,
        message: `Connection is paused: ${pausedFor}. Use Resume to continue.`,
      };
    const left = history.length > 0 ? 'Showing historical messages.' : 'No historical messages available.';
    return { ...reply, wasClosed: true, message: `Connection was closed: ${closedFor}. ${left}` };
  }

  private follow(socket: WebSocket): void {
    const { wsId, history } = this;
    const { url, protocols, proxyInfo } = this.config;
    this.socket = socket;
    this.connectedAt = Date.now();
    socket.on('open', () => history.push('ws-open', { wsId, url, protocols, proxy: proxyInfo }));
    socket.on('message', (bytes: Buffer, isBinary) => {
      // What arrives during a pause is lost: it is neither recorded nor shown after `resume`.
      if (this.pausedFor !== undefined) return;
      const text = bytes.toString();
      history.record('ws-message', { wsId, data: text });
      broadcastToWindows('ws-message', { wsId, data: isBinary ? new Uint8Array(bytes) : text });
      keepPace(socket);
    });
    socket.on('close', (code, reason) => {
      // `closeSocket` reports the end itself and clears `this.socket`, so the real close event
      // that follows is ignored here and isn't reported twice.
      if (this.socket === socket) this.closed(code, reason.toString());
    });
  }

  private closed(code: number, reason: string): void {
    const { wsId, history } = this;
    const isPause = code === CLOSE.pause;
    this.socket = undefined;
    // A pause ends with its socket. Otherwise `connect` would go on offering a resume that has no
    // socket to work on.
    this.pausedFor = undefined;
    history.push(isPause ? 'ws-pause' : 'ws-close', {
      wsId,
      code,
      reason,
      wasClean: code !== CLOSE.lost,
      isPause,
    });
    if (isPause) return;
    history.dropLater();
    this.warning = setTimeout(
      () => history.push('ws-error', { wsId, message: CLEANUP_WARNING, code: 'CLEANUP_WARNING' }),
      REPLAY_DELAY_MS,
    );
  }

  /** False when the message didn't go out. */
  send(data: string | Uint8Array): boolean {
    const { socket, wsId } = this;
    if (!socket || socket.readyState !== socket.OPEN || this.pausedFor !== undefined) return false;
    socket.send(data);
    this.history.record('ws-message-sent', { wsId, data: textOf(data) });
    return true;
  }

  pause(reason = 'Paused by user'): void {
    // A state above OPEN means closing or closed. A socket that is still connecting can be paused.
    if (!this.socket || this.socket.readyState > this.socket.OPEN) return;
    this.pausedFor = reason;
    this.history.push('ws-pause', { wsId: this.wsId, code: CLOSE.pause, reason, wasClean: true });
  }

  resume(): void {
    if (!this.socket || this.pausedFor === undefined) return;
    this.pausedFor = undefined;
    this.history.push('ws-open', { wsId: this.wsId, url: this.config.url });
  }

  close(reason = 'Closed by user'): void {
    if (!this.socket) return;
    this.closedFor = reason;
    this.closeSocket(CLOSE.byUser, reason);
  }

  closeIdle(): void {
    this.closedFor = IDLE_REASON;
    this.closeSocket(CLOSE.idle, IDLE_REASON);
    // Comes after `closeSocket`, because `closed` plans a removal without a callback, and this
    // later call adds `forget`.
    this.history.dropLater(this.forget);
  }

  dispose(): void {
    this.closeSocket(CLOSE.pageGone, '');
    // Has to follow `closeSocket`, whose call to `closed` starts this timer and adds to the
    // history once more.
    clearTimeout(this.warning);
    this.history.clear();
  }

  /** Reported at once: a server that has stopped answering would keep the close waiting for half a minute. */
  private closeSocket(code: number, reason: string): void {
    const { socket } = this;
    if (!socket) return;
    socket.removeAllListeners('message');
    // The cut is in bytes. A character split by it becomes a replacement character of three bytes,
    // so 119 whole bytes and one stray byte give 122, still within the limit of 123.
    socket.close(code, Buffer.from(reason).toString('utf8', 0, LONGEST_REASON));
    this.closed(code, reason);
  }
}
