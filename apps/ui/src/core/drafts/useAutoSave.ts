import { useEffect } from 'react';
import { useProjectLock } from '../project/useProjectLock';
import { useSettingsStore } from '../settings/settingsStore';
import { runAutoSave } from './runAutoSave';

/** Runs auto-save while the settings want it and the project can be written to. */
export function useAutoSave(): void {
  const isWanted = useSettingsStore(({ settings }) => settings?.editor?.auto_save === true);
  const delay = useSettingsStore(({ settings }) => settings?.editor?.auto_save_delay ?? 5);
  const { locked } = useProjectLock();
  const isOn = isWanted && !locked;
  useEffect(() => (isOn ? runAutoSave(delay) : undefined), [isOn, delay]);
}
