/*
 * Runs the settings store on fake timers against a stubbed bridge, and checks when patches are
 * sent and how they are merged. Each payload of a save lands in one shared list, which the test
 * compares as it grows.
 */
import type { PageConnection } from '@pelmor/contract';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { provideBridge } from '../bridge';
import { saveSettings, saveSettingsNow, useSettingsStore } from './settingsStore';

const sent: unknown[] = [];

beforeAll(() => {
  vi.useFakeTimers();
  vi.stubGlobal('window', {});
  vi.stubGlobal('document', { documentElement: { dataset: {}, style: { setProperty: () => {} } } });
  const invoke = async (channel: string, args: unknown[]) => {
    if (channel !== 'usersettings:set') return null;
    sent.push(args[0]);
    return {};
  };
  provideBridge({ invoke } as unknown as PageConnection);
});
afterAll(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a burst of changes is saved once, each of them, and only what changed', async () => {
  saveSettings({ appearance: { font_size: 15 }, editor: { auto_save: true } });
  vi.advanceTimersByTime(200);
  saveSettings({ appearance: { ui_font_size: 12 } });
  vi.advanceTimersByTime(200);
  // 400 ms after the first change but only 200 after the second, which restarted the delay of 250.
  expect(sent).toEqual([]);
  vi.advanceTimersByTime(50);
  const burst = { appearance: { font_size: 15, ui_font_size: 12 }, editor: { auto_save: true } };
  expect(sent).toEqual([burst]);
  // Lets the answer to the save be taken in before the next change.
  await vi.advanceTimersByTimeAsync(0);

  saveSettings({ appearance: { font_size: 16 } });
  expect(useSettingsStore.getState().settings?.appearance.font_size).toBe(16);
  await saveSettingsNow({ history: { enabled: true } });
  // Long enough for a leftover timer to fire; the immediate save has cleared it and taken the
  // waiting font size along.
  vi.advanceTimersByTime(1000);
  expect(sent).toEqual([burst, { appearance: { font_size: 16 }, history: { enabled: true } }]);
});
