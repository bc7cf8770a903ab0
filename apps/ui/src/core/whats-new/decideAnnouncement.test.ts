/*
 * Runs the decision on a table of stored settings and checks the announced versions together with
 * what is to be saved.
 */
import { expect, test } from 'vitest';
import { decideAnnouncement, stripPrereleaseSuffix, type WhatsNewState } from './decideAnnouncement';

const entry = { icon: '', title: '', description: '' };
/**
 * Version 2.5.0 has no entries, so an update from 2.4.0 must skip it. Compared as text, 2.10.0
 * would come before 2.4.0, which makes it a test of numeric order.
 */
const releases = ['2.10.0', '2.5.0', '2.4.0', '2.4.0-beta.2', '2.3.4'].map((version) => ({
  version,
  date: '',
  whatsnew: version === '2.5.0' ? [] : [entry],
}));
const seen = { last_seen_version: '2.10.0' };

// Columns: case name, stored settings, announced versions, saved settings.
test.each<[string, WhatsNewState, string[], WhatsNewState | undefined]>([
  ['a fresh install', {}, [], seen],
  ['the same version', seen, [], undefined],
  ['an update', { last_seen_version: '2.4.0' }, ['2.10.0', '2.4.0-beta.2'], undefined],
  ['a downgrade', { last_seen_version: '3.0' }, [], seen],
  [
    'the flag',
    { ...seen, show_whats_new_after_update: true },
    ['2.10.0'],
    { show_whats_new_after_update: false },
  ],
])('%s', (_case, stored, versions, saved) => {
  const { announced, save } = decideAnnouncement(stored, stripPrereleaseSuffix('2.10.0-beta.1'), releases);
  expect([announced.map(({ version }) => version), save]).toEqual([versions, saved]);
});
