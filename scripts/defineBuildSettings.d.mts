/**
 * Types the JavaScript module of the same name for TypeScript importers.
 */
export const defineBuildSettings: Record<string, string>;
