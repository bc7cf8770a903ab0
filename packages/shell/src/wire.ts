// What core and page say to each other over their socket.

/** Page to core. */
export type PageMessage =
  | ['ask', id: number, channel: string, args: unknown[]]
  | ['tell', channel: string, args: unknown[]]
  | ['listens', channel: string, listens: boolean];

/** Core to page. */
export type CoreMessage =
  | ['answer', id: number, result: unknown]
  | ['failure', id: number, failure: { message: string; code?: string }]
  | ['push', channel: string, args: unknown[]];

export const WORKBENCH_ORIGIN = 'http://pelmor.localhost';
export const BRIDGE_PATH = '/shell/bridge';
/** The shell's own channels begin with this; no handler of the core can take one. */
export const OWN = 'shell:';
