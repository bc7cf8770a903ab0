/*
 * Checks how a path with a quote, a space and `$(a)` is quoted for a POSIX shell, cmd and
 * PowerShell.
 */
import { expect, test } from 'vitest';
import { quoteForShell } from './quoteForShell';

test.each([
  ['/bin/zsh', `'C:\\it'\\''s $(a)\\a.sh'`],
  ['C:\\Windows\\System32\\cmd.exe', `"C:\\it's $(a)\\a.sh"`],
  ['C:\\Program Files\\PowerShell\\7\\pwsh.exe', `'C:\\it''s $(a)\\a.sh'`],
])('%s takes a quoted path as it is', (shell, expected) => {
  expect(quoteForShell("C:\\it's $(a)\\a.sh", shell)).toBe(expected);
});
