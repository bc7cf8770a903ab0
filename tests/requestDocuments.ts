// The text of `.pelm` documents with requests, for tests and benches.
import { randomUUID } from 'node:crypto';

export const block = (type: string, attrs: object = {}, content?: unknown): string =>
  `\`\`\`pelm\n---\n${JSON.stringify({ type, attrs: { uid: randomUUID(), ...attrs }, content })}\n---\n\`\`\`\n\n`;

export const separator = (label: string): string => block('request-separator', { label });

export const request = (method: string, url: string): string =>
  block('request', {}, [
    { type: 'method', content: method },
    { type: 'url', content: url },
  ]);

export const table = (type: string, rows: Record<string, string>, attrs: object = {}): string =>
  block(type, attrs, [{ type: 'table', rows: Object.entries(rows).map((row) => ({ row })) }]);

export const socketRequest = (method: string, url: string): string =>
  block('socket-request', {}, [
    { type: 'smethod', content: method },
    { type: 'surl', content: url },
  ]);
