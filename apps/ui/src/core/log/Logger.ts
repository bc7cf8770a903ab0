/*
 * Gives each part of the page a logger with a colon-separated namespace, and prints errors to the
 * console under it. The chosen namespaces are kept in storage and shared by all loggers through
 * one static field. `pelmorLog` writes the storage and then calls `refresh`, since the field
 * doesn't follow storage by itself.
 */
import { readStored } from '../storage';

const STORAGE_KEY = 'pelmor:log';

/**
 * A missing or empty entry gives null, which counts as no restriction. An entry of only commas
 * gives an empty set, which enables nothing.
 */
function readNamespaces(): Set<string> | null {
  const stored = readStored(STORAGE_KEY);
  if (!stored) return null;
  const names = stored.split(',').map((name) => name.trim());
  return new Set(names.filter((name) => name !== ''));
}

/** The page's log. Only errors are printed. */
export class Logger {
  /**
   * Read while the class is being defined, so `STORAGE_KEY` has to stand above it.
   */
  private static enabledNamespaces = readNamespaces();

  static refresh(): void {
    Logger.enabledNamespaces = readNamespaces();
  }

  constructor(readonly namespace = 'App') {}

  child(name: string): Logger {
    return new Logger(`${this.namespace}:${name}`);
  }

  isNamespaceEnabled(): boolean {
    const enabled = Logger.enabledNamespaces;
    if (!enabled || enabled.has('*')) return true;
    // Tests each prefix: `Pelmor:Request` tries `Pelmor`, then `Pelmor:Request`. Enabling a parent
    // thus covers its children, while `Request` alone matches neither.
    const parts = this.namespace.split(':');
    return parts.some((_, index) => enabled.has(parts.slice(0, index + 1).join(':')));
  }

  debug(_message: string, ..._values: unknown[]): void {}
  info(_message: string, ..._values: unknown[]): void {}
  warn(_message: string, ..._values: unknown[]): void {}
  error(message: string, ...values: unknown[]): void {
    // Characters 11 to 18 of the ISO string are the time, such as 03:04:05, in UTC and not local
    // time.
    const time = new Date().toISOString().slice(11, 19);
    console.error(`❌ [${time}] [${this.namespace}]`, message, ...values);
  }
}

export const rootLogger = new Logger('Pelmor');
export const requestLogger = rootLogger.child('Request');
export const extensionLogger = rootLogger.child('Extension');
export const pasteLogger = rootLogger.child('Paste');

/** For a developer at the page's console. */
export const pelmorLog = {
  enable(namespaces: string): void {
    localStorage.setItem(STORAGE_KEY, namespaces);
    Logger.refresh();
  },
  disable(): void {
    localStorage.removeItem(STORAGE_KEY);
    Logger.refresh();
  },
  enableAll: (): void => pelmorLog.enable('*'),
  list: (): string | null => localStorage.getItem(STORAGE_KEY),
};
