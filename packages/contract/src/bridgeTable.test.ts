/*
 * Tests the bridge on a fake connection that records what is sent and keeps the listeners in an
 * array. Every test gets a new bridge with both lists empty, and `push` plays the core by calling
 * the listeners of a channel. The tests check which channel and arguments a member sends, what
 * becomes of a failed request, and which listeners are left after a release.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Listener } from './bridge';
import { type Bridge, createBridge } from './bridgeTable';
import { channelGroups } from './channels';

type Call = [channel: string, ...args: unknown[]];

let bridge: Bridge;
let calls: Call[];
let listeners: { channel: string; listener: (...args: unknown[]) => void }[];
const push = (...[channel, ...args]: Call) => {
  // `on` appends to the array in place, so the copy keeps a listener that is added during a push
  // from hearing that same push.
  for (const entry of [...listeners]) if (entry.channel === channel) entry.listener(...args);
};

beforeEach(() => {
  calls = [];
  listeners = [];
  const record = (channel: string, args: unknown[]) => void calls.push([channel, ...args]);
  bridge = createBridge({
    platform: 'linux',
    // Records the call before it may fail. One channel rejects, so that a member which catches the
    // failure can be compared with one that passes it on.
    invoke: async (channel, args) => {
      record(channel, args);
      if (channel === 'plugins:list') throw new Error('unreadable');
      return 'answer';
    },
    send: record,
    on: (channel, listener: Listener) => {
      listeners.push({ channel, listener: listener as (...args: unknown[]) => void });
    },
    off: (channel, listener) => {
      listeners = listeners.filter((entry) => entry.channel !== channel || entry.listener !== listener);
    },
    removeAll: (channel) => {
      listeners = listeners.filter((entry) => entry.channel !== channel);
    },
    pathForFile: () => '/dropped',
  });
});

test('no channel stands in two groups', () => {
  const names = Object.values(channelGroups).flatMap((group) => Object.keys(group));
  // Keeps the second and later places of a name, so a failure lists the duplicates themselves: `a,
  // b, a` leaves `a`.
  expect(names.filter((name, index) => names.indexOf(name) !== index)).toEqual([]);
});

test.each<[name: string, use: () => unknown, sent: Call]>([
  [
    'passes arguments on',
    () => bridge.files.flatList('/p', 's', 'q', 'c'),
    ['files:flatList', '/p', 's', 'q', 'c'],
  ],
  ['packs one object', () => bridge.request.resumeWss('7'), ['ws-resume', { wsId: '7' }]],
  ['leaves out an empty profile', () => bridge.env.getYamlTrees(''), ['env:getYamlTrees']],
  [
    'ends the channel with the id',
    () => bridge.files.replyUnsavedTabs('1-a', ['x']),
    ['files:unsavedTabsReply:1-a', ['x']],
  ],
  ['reaches any channel', () => bridge.ipc.invoke('fileLink:open', '/a'), ['fileLink:open', '/a']],
])('%s', (_name, use, sent) => {
  // Needs no await, as the fake records a call before its promise settles.
  use();
  // Compares the whole list, so a member that sends a second message fails as well.
  expect(calls).toEqual([sent]);
});

test('a failed plugin list is empty; other requests reject', async () => {
  // Both lines ask the same channel: `plugins.get` turns the rejection into an empty list, while
  // `ipc.invoke` lets it through.
  expect(await bridge.plugins.get()).toEqual([]);
  await expect(bridge.ipc.invoke('plugins:list')).rejects.toThrow('unreadable');
});

test('the listener by name takes the place of all others, and only it can be taken back', () => {
  const heard: unknown[] = [];
  const release = bridge.files.onSaveUnsavedForPaths((...args) => heard.push(['first', ...args]));
  const second = (_event: unknown, ...args: unknown[]) => heard.push(['second', ...args]);
  bridge.ipc.on('files:saveUnsavedForPaths', () => heard.push('replaced'));
  bridge.ipc.on('files:saveUnsavedForPaths', second);
  // Neither this release nor the removal of an unknown function below may take `second` away.
  release();
  bridge.ipc.removeListener('files:saveUnsavedForPaths', () => {});
  push('files:saveUnsavedForPaths', '1', ['/a'], {});
  // `second` drops its first argument, the event that listeners by name get before what was
  // pushed.
  expect(heard).toEqual([['second', '1', ['/a'], {}]]);
  bridge.ipc.removeListener('files:saveUnsavedForPaths', second);
  expect(listeners).toEqual([]);
});

test("releasing one of a terminal's listeners releases all of them", () => {
  const heard: string[] = [];
  const release = bridge.terminal.onOutput('t', (text) => heard.push(text));
  bridge.terminal.onOutput('t', (text) => heard.push(text));
  bridge.terminal.onOutput('other', (text) => heard.push(text));
  // Ends in `removeAll` for `terminal:output:t`, which takes the second listener along. The id is
  // part of the channel, so the other terminal isn't touched.
  release();
  push('terminal:output:t', 'lost');
  push('terminal:output:other', 'kept');
  expect(heard).toEqual(['kept']);
});

test('the log subscription asks first and hears single entries only', () => {
  const heard: unknown[] = [];
  const release = bridge.logger.subscribe((entry) => heard.push(entry));
  expect(calls).toEqual([['logger:subscribe']]);
  // A batch comes on a channel of its own, which the member doesn't listen to, so `earlier` must
  // not be heard.
  push('logger:logsBatch', ['earlier']);
  push('logger:logAdded', 'new');
  release();
  push('logger:logAdded', 'late');
  expect(heard).toEqual(['new']);
});
