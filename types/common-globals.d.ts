// What every place that runs shared code offers: the page, Node and the runner.
// Shared code that needs more is in the wrong package.

declare class TextEncoder {
  encode(text?: string): Uint8Array;
}
declare class TextDecoder {
  readonly encoding: string;
  constructor(label?: string, options?: { fatal?: boolean; ignoreBOM?: boolean });
  /**
   * With stream set, a character cut off at the end of a chunk waits for the next call: é arrives
   * whole though its two bytes come apart.
   */
  decode(bytes?: Uint8Array | ArrayBuffer, options?: { stream?: boolean }): string;
}
declare class URLSearchParams implements Iterable<[string, string]> {
  constructor(init?: string | Record<string, string> | Iterable<[string, string]>);
  append(name: string, value: string): void;
  delete(name: string): void;
  /**
   * null tells a missing name from one with an empty value; of several values it gives the first.
   */
  get(name: string): string | null;
  getAll(name: string): string[];
  has(name: string): boolean;
  set(name: string, value: string): void;
  toString(): string;
  [Symbol.iterator](): IterableIterator<[string, string]>;
}
declare class URL {
  /**
   * Throws on text it cannot parse, so canParse goes first where the input is uncertain.
   */
  constructor(url: string, base?: string | URL);
  static canParse(url: string, base?: string): boolean;
  hash: string;
  host: string;
  hostname: string;
  href: string;
  readonly origin: string;
  password: string;
  pathname: string;
  /**
   * Empty when it is the scheme's default: 443 under https reads as an empty string.
   */
  port: string;
  protocol: string;
  search: string;
  /**
   * Changes made through it show up in search and href.
   */
  readonly searchParams: URLSearchParams;
  username: string;
  toString(): string;
}
declare class AbortSignal {
  readonly aborted: boolean;
  readonly reason: unknown;
  /**
   * A listener added after the abort is not called, so aborted has to be looked at first.
   */
  addEventListener(type: 'abort', listener: () => void, options?: { once?: boolean }): void;
  removeEventListener(type: 'abort', listener: () => void): void;
}
declare class AbortController {
  readonly signal: AbortSignal;
  abort(reason?: unknown): void;
}
declare const console: Record<'debug' | 'error' | 'info' | 'log' | 'warn', (...data: unknown[]) => void>;
declare const crypto: {
  randomUUID(): string;
  getRandomValues<T extends Uint8Array>(bytes: T): T;
  subtle: {
    digest(algorithm: string, data: Uint8Array): Promise<ArrayBuffer>;
    importKey(
      format: 'raw' | 'pkcs8',
      key: Uint8Array,
      algorithm: unknown,
      extractable: boolean,
      usages: string[],
    ): Promise<unknown>;
    sign(algorithm: string, key: unknown, data: Uint8Array): Promise<ArrayBuffer>;
  };
};
declare const performance: { now(): number };
declare function atob(text: string): string;
/**
 * Throws on characters above code 255, so other text has to be turned into bytes first.
 */
declare function btoa(text: string): string;
declare function clearTimeout(timer: unknown): void;
declare function queueMicrotask(task: () => void): void;
/**
 * The timer is unknown because a page gives a number and Node an object; shared code can just hand
 * it to clearTimeout.
 */
declare function setTimeout(task: () => void, milliseconds?: number): unknown;
declare function structuredClone<T>(value: T): T;
