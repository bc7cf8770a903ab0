import { expect, test } from 'vitest';
import { maskUrlSecrets } from './maskUrlSecrets';

test.each([
  ["for 'https://token@host': x", "for 'https://***@host': x"],
  ['https://ada:p@s/s@host/a.git', 'https://***:***@host/a.git'],
  ['ssh://git:secret@host/a', 'ssh://git:***@host/a'],
  [
    'ssh://git@host:22/a git@host:a/b https://host:8443/a',
    'ssh://git@host:22/a git@host:a/b https://host:8443/a',
  ],
])('secrets in addresses are masked: %s', (text, masked) => {
  expect(maskUrlSecrets(text)).toBe(masked);
});
