import { expect, test } from 'vitest';
import { formatResult } from './formatResult';
import { plainJson } from './plainText';
import { createPaint } from './terminalPaint';

test('texts of any length stay in their columns and leave the terminal alone', () => {
  const result = {
    protocol: 'rest',
    method: 'GET\x1b]0;title\x07',
    url: 'http://a.test/\x1b[2J\u202e',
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
  const steering = '\x9b31m\u202e';
  expect(JSON.parse(plainJson(steering))).toBe(steering);
  expect(plainJson(steering)).toMatch(/^[ -~]+$/);
  expect(lines.filter((line) => line === '           line')).toHaveLength(200_000);
  expect(lines.at(-1)).toBe('           end');
});
