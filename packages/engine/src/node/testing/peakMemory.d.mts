/**
 * Gives TypeScript importers the type of the JavaScript module beside it.
 */
export function peakMemory(): number;
