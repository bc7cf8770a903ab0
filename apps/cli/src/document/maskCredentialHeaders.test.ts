import { expect, test } from 'vitest';
import { maskCredentialHeaders } from './maskCredentialHeaders';

test('a long answer within an error is masked in no time', () => {
  const answers = ['a', '?', 'http://[?'].map((text) => `${text.repeat(200_000)} `);
  const error = `${answers.join('')}1https://ann:sesame@a.test/?api-key=s3`;
  const start = performance.now();
  const masked = maskCredentialHeaders({ protocol: 'rest', url: '', success: false, durationMs: 1, error });
  expect(masked.error?.slice(-50)).toContain('1https://ann:••••••@a.test/?api-key=••••••');
  expect(performance.now() - start).toBeLessThan(3000);
});
