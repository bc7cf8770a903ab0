/** What plugins expose to each other, by plugin id. The window's `__pelmorHelpers__` is this very object. */
export const pluginHelpers: Record<string, Record<string, unknown>> = Object.create(null);
