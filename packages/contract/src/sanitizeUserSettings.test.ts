/*
 * Feeds single settings sections to sanitizeUserSettings and checks what comes back. The table
 * covers values that stay and values that fall back to a default; the last test covers a proxy id
 * that matches nothing.
 */
import { expect, test } from 'vitest';
import { sanitizeUserSettings } from './sanitizeUserSettings';
import type { SettingsTable } from './settingsTable';

const proxy = { id: 'a', name: 'A', host: 'proxy.test', port: 8080, auth: false };

// An editor delay of 5000 lies over the limit of 1800, yet it stays while auto-save is off and
// becomes 5 once it is on. A content_width of 0 is below 600 but is one of the choices, while 500
// is neither.
test.each<[section: keyof SettingsTable, given: object, expected: object]>([
  ['appearance', { font_size: 21 }, { font_size: 14 }],
  ['appearance', { font_size: 20 }, { font_size: 20 }],
  ['appearance', { font_size: '16' }, { font_size: 14 }],
  ['appearance', { content_width: 0 }, { content_width: 0 }],
  ['appearance', { content_width: 500 }, { content_width: 860 }],
  ['appearance', { font_family: '' }, { font_family: 'System Default' }],
  ['appearance', { theme: 'own', other: 1 }, { theme: 'own', other: 1 }],
  ['editor', { code_block_max_lines: 10 }, { code_block_max_lines: 50 }],
  ['editor', { auto_save_delay: 5000 }, { auto_save_delay: 5000 }],
  ['editor', { auto_save: true, auto_save_delay: 5000 }, { auto_save_delay: 5 }],
  ['requests', { timeout: -1 }, { timeout: 300 }],
  ['requests', { timeout: 0, follow_redirects: false }, { timeout: 0, follow_redirects: false }],
  ['projects', { default_directory: '   ' }, { default_directory: 'Pelmor' }],
  ['history', { enabled: true, retention_days: 91 }, { enabled: true, retention_days: 2 }],
  ['developer', {}, { system_log: false }],
  ['proxy', { activeProxyId: 'a', proxies: [proxy] }, { activeProxyId: 'a', proxies: [proxy] }],
  ['proxy', { activeProxyId: 'a', proxies: [{ ...proxy, port: 0 }] }, { proxies: [] }],
  ['proxy', { proxies: [{ ...proxy, excludedDomains: [1] }] }, { proxies: [] }],
])('%s %j becomes %j', (section, given, expected) => {
  // toMatchObject compares just the keys named in the row, but an expected empty list must really
  // be empty.
  expect(sanitizeUserSettings({ [section]: given })[section]).toMatchObject(expected);
});

test('an active proxy that is not in the list is dropped', () => {
  const settings = { proxy: { activeProxyId: 'b', proxies: [proxy] } };
  expect(sanitizeUserSettings(settings).proxy).not.toHaveProperty('activeProxyId');
});
