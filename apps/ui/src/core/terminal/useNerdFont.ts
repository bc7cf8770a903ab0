/*
 * Fetches the font's faces over the bridge, registers them with the document and gives views a CSS
 * font-family value. That value is null while the setting is off or nothing has loaded.
 */
import { useQuery } from '@tanstack/react-query';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { useSettingsStore } from '../settings/settingsStore';

const FAMILY = 'JetBrainsMono Nerd Font';
const FACES = ['Regular', 'Bold', 'Italic', 'BoldItalic'];

async function loadFaces(): Promise<string | null> {
  const sources = await Promise.all(
    FACES.map((face) => bridge.fonts.getAsBase64(`JetBrainsMonoNerdFont-${face}.ttf`)),
  );
  // The regular face decides: without it there is no family, while any other missing face is just
  // skipped.
  if (!sources[0]) return null;
  for (const [index, face] of FACES.entries()) {
    const looks = {
      weight: face.includes('Bold') ? 'bold' : 'normal',
      style: face.includes('Italic') ? 'italic' : 'normal',
    };
    if (sources[index])
      document.fonts.add(await new FontFace(FAMILY, `url("${sources[index]}")`, looks).load());
  }
  return `'${FAMILY}', monospace`;
}

/** The family of the font with the prompts' icons, once it is wanted, installed and loaded. All views share one load. */
export function useNerdFont(): string | null {
  const enabled = useSettingsStore(({ settings }) =>
    Boolean(settings?.terminal?.use_nerd_font && settings.terminal.nerd_font_installed),
  );
  const { data = null } = useQuery({
    queryKey: cacheKeys.nerdFont(),
    queryFn: loadFaces,
    enabled,
    // A null result is stale at once, so it can be asked for again, while a loaded family stays
    // fresh for good.
    staleTime: ({ state }) => (state.data ? Number.POSITIVE_INFINITY : 0),
    gcTime: Number.POSITIVE_INFINITY,
    refetchInterval: false,
    retry: false,
  });
  return enabled ? data : null;
}
