import { defaultSettings } from '@pelmor/contract';
import { useEffect } from 'react';
import { useProjectLock } from '../project/useProjectLock';
import { useSettingsStore } from '../settings/settingsStore';
import { runAutoSave } from './runAutoSave';

/** Runs auto-save while the settings want it and the project can be written to. */
export function useAutoSave(): void {
  const { auto_save, auto_save_delay } = useSettingsStore(
    ({ settings }) => settings ?? defaultSettings,
  ).editor;
  const { locked } = useProjectLock();
  const isOn = auto_save && !locked;
  useEffect(() => (isOn ? runAutoSave(auto_save_delay) : undefined), [isOn, auto_save_delay]);
}
