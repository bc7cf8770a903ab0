import { expect, test } from 'vitest';
import { recordingServer } from '../packages/engine/src/node/testing/recordingServer';
import { Application } from './harness';

test('a request that a page sends gets its variables, and bytes and long numbers pass whole both ways', async () => {
  const application = await Application.start({
    files: {
      'orders.pelm': '',
      '.pelmor/env-public.yaml': 'dev: { variables: { place: orders } }',
      '.pelmor/env-private.yaml': 'dev: { variables: { key: secret } }',
    },
  });
  try {
    const every = Buffer.from(Array.from({ length: 256 }, (_, byte) => byte));
    const server = await recordingServer((_request, response) => response.end(every));
    const answer = await application.page.evaluate<number[]>(`(async () => {
      await bridge.env.setActive('dev');
      await bridge.variables.set('id', 12345678901234567890n);
      const { body } = await bridge.request.sendSecure({
        url: 'http://${server.host}/{{place}}/{{process.id}}',
        method: 'POST',
        headers: [{ key: 'X-Key', value: '{{key}}' }],
        binary: Uint8Array.from({ length: 256 }, (_, byte) => byte),
      });
      return [...body];
    })()`);
    expect(Buffer.from(answer)).toEqual(every);
    expect(server.requests).toMatchObject([{ target: '/orders/12345678901234567890', body: every }]);
    expect(server.requests[0]?.headers).toContainEqual(['X-Key', 'secret']);
  } finally {
    await application.close();
  }
});
