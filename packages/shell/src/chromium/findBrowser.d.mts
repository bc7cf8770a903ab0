/** The Chromium, Chrome or Edge of this machine, if there is one; `PELMOR_BROWSER` names another. */
export function lookForBrowser(): string | null;
/** The same, or an error that says what to install. */
export function findBrowser(): string;
/** Whether it runs as a snap, which reaches no hidden folder of its user. */
export function isSnap(browser: string): boolean;
