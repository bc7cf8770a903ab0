import { expect, test } from 'vitest';
import { formatResult } from './formatResult';
import { createPaint } from './terminalPaint';

test('texts of any length stay in their columns and leave the terminal alone', () => {
  const result = {
    protocol: 'rest',
    method: 'GET\x1b]0;title\x07',
    url: 'http://a.test/\x1b[2J',
    success: false,
    durationMs: 1,
    body: `${'line\n'.repeat(200_000)}\x1b]0;title\x07end`,
    reportEntries: [{ type: 'assertion' as const, passed: false, message: 'first\nsecond\x07' }],
  };
  const place = { file: 'a\x1b[2J.pelm', number: 1, total: 1 };
  const lines = formatResult(result, place, { showRes: true }, createPaint(false));
  expect(lines).toContain(`         ✗  first\n${' '.repeat(12)}second`);
  expect(lines).toContain('           url:    http://a.test/');
  expect(lines.join('')).not.toMatch(/[^\P{Cc}\n]/u);
  expect(lines.filter((line) => line === '           line')).toHaveLength(200_000);
  expect(lines.at(-1)).toBe('           end');
});
