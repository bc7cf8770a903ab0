import type { ProbeResult } from '@pelmor/contract';

/** The outcome of a probe that began at `start`; an error's text makes it a failure. */
export const probeResult = (protocol: string, url: string, start: number, error?: string): ProbeResult => ({
  protocol,
  url,
  success: error === undefined,
  connected: error === undefined,
  durationMs: Math.round(performance.now() - start),
  ...(error !== undefined && { error }),
});
