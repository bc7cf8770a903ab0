/** The user agent tells the system before the core is connected. */
export const isMac = /mac/i.test(globalThis.navigator?.userAgent ?? '');
