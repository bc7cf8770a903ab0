import { appendFileSync, mkdirSync, rmSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { shell } from '../shell';

const PRINTERS = { INFO: 'log', WARN: 'warn', ERROR: 'error' } as const;

export const getUpdaterLogPath = (): string => join(shell.app.paths.logs, 'updater.log');

export const readUpdaterLog = (): Promise<string> => readFile(getUpdaterLogPath(), 'utf8').catch(() => '');

/** Synchronous, because Settings reads the log as soon as it hears of the next state. */
export function writeUpdaterLog(level: keyof typeof PRINTERS, message: string): void {
  console[PRINTERS[level]](`[updater] ${message}`);
  try {
    mkdirSync(shell.app.paths.logs, { recursive: true });
    appendFileSync(getUpdaterLogPath(), `[${new Date().toISOString()}] [${level}] ${message}\n`);
  } catch {
    // An update doesn't fail for its log.
  }
}

export function clearUpdaterLog(): void {
  try {
    rmSync(getUpdaterLogPath(), { force: true });
  } catch (failure) {
    console.error('Failed to clear updater log:', failure);
  }
}
