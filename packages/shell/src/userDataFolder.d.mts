/**
 * Gives TypeScript callers the type of the function written in plain JavaScript.
 */
export function userDataFolder(): string;
