import { type KeyValueRow, messageOf, type ProbeResult } from '@pelmor/contract';
import { replaceTemplateVariables } from '../../variables/replaceReferences';
import { takeSubprotocols } from '../http/takeSubprotocols';
import { probeResult } from './probeResult';

const WS_PROBE_TIMEOUT_MS = 10_000;

export interface WebSocketProbe {
  protocol: string;
  url: string;
  headers?: readonly KeyValueRow[];
}

/** Opens a WebSocket once and closes it again; never fails. */
export async function probeWebSocket(
  request: WebSocketProbe,
  variables: Readonly<Record<string, unknown>> = {},
  timeout = WS_PROBE_TIMEOUT_MS,
): Promise<ProbeResult> {
  const { WebSocket } = await import('ws');
  const start = performance.now();
  const fill = (text: string) => replaceTemplateVariables(text, variables);
  const url = fill(request.url);
  const rows = (request.headers ?? []).filter(({ key, enabled }) => enabled === true && key);
  const headers = Object.fromEntries(rows.map(({ key, value }) => [fill(key), fill(value)]));
  return new Promise((resolve) => {
    const settle = (error?: string) => resolve(probeResult(request.protocol, url, start, error));
    try {
      const socket = new WebSocket(url, takeSubprotocols(headers), { headers });
      const timer = setTimeout(() => {
        settle(`Connection timed out after ${timeout}ms`);
        socket.terminate();
      }, timeout);
      // Ending a connection that isn't open yet is reported as one more error.
      socket.on('error', (error) => settle(error.message || String(error)));
      socket.on('open', () => settle());
      for (const event of ['error', 'open']) socket.once(event, () => socket.terminate());
      socket.on('close', () => clearTimeout(timer));
    } catch (error) {
      settle(messageOf(error));
    }
  });
}
