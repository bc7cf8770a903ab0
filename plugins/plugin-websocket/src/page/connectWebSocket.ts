import type { PluginContext, Stream, StreamControls } from '@pelmor/sdk/ui';
import { Pause, Play, Unplug } from 'lucide-react';

const CONNECTION_LOST = 1006;
const PAUSE_NOTE = 'Messages that arrive now are dropped.';

export function connectWebSocket(
  wsId: string,
  stream: Stream,
  transport: PluginContext['transport'],
): StreamControls {
  const fail = (message: string) => {
    stream.add('error', message);
    stream.setState('Failed', { detail: message });
  };
  const closed = ({ code, reason }: { code?: number; reason?: string }) => {
    const detail = `${code} ${reason || (code === CONNECTION_LOST ? 'The connection was lost' : '')}`.trim();
    stream.add('event', `Closed: ${detail}`);
    stream.setState('Closed', { detail });
  };

  stream.on('ws-open', () => {
    stream.add('event', stream.state === 'Paused' ? 'Resumed' : 'Connection opened');
    stream.setState('Open', { status: '101 Switching Protocols' });
  });
  stream.on('ws-message', ({ data }) => stream.add('received', data));
  stream.on('ws-error', ({ message }) => fail(message));
  stream.on('ws-close', closed);
  stream.on('ws-pause', (pause) => {
    // The server has closed with the code of a pause, and there is nothing to resume.
    if (pause.isPause) return closed(pause);
    stream.add('event', `Paused. ${PAUSE_NOTE}`);
    stream.setState('Paused', { detail: PAUSE_NOTE });
  });
  transport.connectWss(wsId).then(
    (reply) => reply?.error && fail(reply.error),
    ({ message }) => fail(message),
  );

  const close = () => transport.closeWss({ wsId });
  const pause = { label: 'Pause', icon: Pause, run: () => transport.pauseWss({ wsId }) };
  const resume = { label: 'Resume', icon: Play, run: () => transport.resumeWss(wsId) };
  return {
    close,
    actions: () => [
      ...(stream.state === 'Connecting' ? [] : [stream.state === 'Paused' ? resume : pause]),
      { label: 'Disconnect', icon: Unplug, run: close },
    ],
    async send(text) {
      if (!(await transport.sendMessage(wsId, text))) throw new Error("The connection isn't open.");
      stream.add('sent', text);
    },
  };
}
