import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** The browser remembers its own zoom in the profile, where "Actual Size" can't undo it. Call before it starts. */
export function resetBrowserZoom(profile: string): void {
  const file = join(profile, 'Default', 'Preferences');
  try {
    const preferences = JSON.parse(readFileSync(file, 'utf8'));
    if (!JSON.stringify(preferences.partition?.per_host_zoom_levels ?? {}).includes('pelmor.localhost'))
      return;
    delete preferences.partition.per_host_zoom_levels;
    writeFileSync(`${file}.new`, JSON.stringify(preferences), { mode: 0o600 });
    renameSync(`${file}.new`, file);
  } catch {
    // A new profile, or one that the browser will repair itself.
  }
}
