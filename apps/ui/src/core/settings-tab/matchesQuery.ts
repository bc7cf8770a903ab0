/**
 * Ignores case; an empty query matches every text.
 */
export const matchesQuery = (searchText: string, query: string): boolean =>
  searchText.toLowerCase().includes(query.toLowerCase());
