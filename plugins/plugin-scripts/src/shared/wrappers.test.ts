import { executeScript } from '@pelmor/sdk/node';
import { expect, test } from 'vitest';
import { nodeHostWrapper } from './nodeHostWrapper';
import { pythonWrapper } from './pythonWrapper';

test.concurrent.each([
  ['javascript', 'for (;;);'],
  ['javascript', 'await new Promise((resolve) => setTimeout(resolve, 60_000))'],
  ['javascript', 'await new Promise((resolve) => setTimeout(resolve, 300)); for (;;);'],
  ['python', 'while True: pass'],
  ['python', 'import time\ntime.sleep(60)'],
] as const)(
  'a %s script that says %s ends also when its application was killed',
  async (language, script) => {
    const wrapper = language === 'python' ? pythonWrapper : nodeHostWrapper;
    // The application's own limit is out of reach.
    const run = { language, wrapper, payload: { variables: {}, script }, timeoutMs: 50_000 };
    const started = Date.now();
    expect(await executeScript(run)).toMatchObject({ success: false });
    expect(Date.now() - started).toBeLessThan(45_000);
  },
  60_000,
);
