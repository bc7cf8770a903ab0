import type { Listener, PageConnection } from '@pelmor/contract';
import type { QueryKey } from '@tanstack/react-query';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { provideBridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { getQueryClient } from '../cache/queryClient';
import { onCoreEvent, relayCoreEvents } from './relayCoreEvents';

const listeners = new Map<string, Listener>();
const push = (channel: string, payload?: unknown) => listeners.get(channel)?.(payload as never);

beforeAll(() => {
  vi.useFakeTimers();
  vi.stubGlobal('window', {});
  const connection = {
    on: (channel: string, listener: Listener) => void listeners.set(channel, listener),
    removeAll: () => {},
  };
  provideBridge(connection as unknown as PageConnection);
  relayCoreEvents();
});
afterAll(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});
beforeEach(() => getQueryClient().clear());

const cached = (...keys: QueryKey[]) => {
  for (const key of keys) getQueryClient().setQueryData(key, 'read');
};
const isStale = (key: QueryKey) => getQueryClient().getQueryState(key)?.isInvalidated;

test('a burst of new files is heard whole once it has settled, and read again once', () => {
  const heard: string[] = [];
  const end = onCoreEvent('file:new', ({ path }) => heard.push(path));
  cached(cacheKeys.env());
  for (const path of ['/a', '/b', '/c']) {
    push('file:new', { path });
    vi.advanceTimersByTime(50);
  }
  expect([heard, isStale(cacheKeys.env())]).toEqual([[], false]);
  vi.advanceTimersByTime(50);
  expect([heard, isStale(cacheKeys.env())]).toEqual([['/a', '/b', '/c'], true]);
  end();
});

test('a changed file is read again by the tabs that show it, in every panel', () => {
  const tab = (id: string, source: string) => ({ id, type: 'document', title: id, source });
  const shown = [
    cacheKeys.tabContent('main', '1', 'C:\\project\\a'),
    cacheKeys.tabContent('bottom', '2', 'C:/project/a'),
  ];
  const other = cacheKeys.tabContent('main', '3', 'C:/project/b');
  cached(...shown, other);
  getQueryClient().setQueryData(cacheKeys.panelTabs('main'), {
    tabs: [tab('1', 'C:\\project\\a'), tab('3', 'C:/project/b')],
  });
  getQueryClient().setQueryData(cacheKeys.panelTabs('bottom'), { tabs: [tab('2', 'C:/project/a')] });
  push('file:changed', { path: 'C:\\project\\a' });
  expect([...shown, other].map(isStale)).toEqual([true, true, false]);
});

test('another project leaves nothing of the last one’s repository', () => {
  cached(cacheKeys.gitStatus(), cacheKeys.gitLog(50), cacheKeys.projects());
  push('folder:opened', { path: '/other' });
  expect(getQueryClient().getQueryCache().getAll()).toHaveLength(1);
  expect(isStale(cacheKeys.projects())).toBe(true);
});
