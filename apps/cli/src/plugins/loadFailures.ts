import { hasBlocks } from './blockSchemas';

/** Why plugins that are switched on aren't loaded, by their ids. */
export const loadFailures = new Map<string, string>();

/** A plugin without blocks of its own may change every request, so none can be sent without it. */
export function describeMissingPlugin(): string | undefined {
  const missing = [...loadFailures].find(([id]) => !hasBlocks(id));
  return (
    missing &&
    `The plugin "${missing[0]}" may change every request, and could not be loaded: ${missing[1]}\n  Install it again, or switch it off in the window.`
  );
}
