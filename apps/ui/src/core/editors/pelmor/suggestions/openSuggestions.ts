/** A suggestion list that has been opened. While it has no entries it shows nothing, and takes no keys. */
export interface OpenSuggestion {
  close(): void;
}

export const openSuggestions = new Set<OpenSuggestion>();

export function closeSuggestions(): void {
  for (const open of [...openSuggestions]) open.close();
}

/** Whether a key accepts the highlighted entry, in every list. */
export function isSuggestionAcceptKey(event: KeyboardEvent): boolean {
  const hasModifier = event.shiftKey || event.ctrlKey || event.metaKey || event.altKey;
  return (event.key === 'Enter' || event.key === 'Tab') && !hasModifier;
}
