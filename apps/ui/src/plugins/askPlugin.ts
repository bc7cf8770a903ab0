/** What a function of a plugin answers; undefined when it throws, which must not take the window's own parts along. */
export function askPlugin<Answer>(what: string, ask: () => Answer): Answer | undefined {
  try {
    return ask();
  } catch (failure) {
    console.error(`[Plugins] ${what} failed:`, failure);
    return undefined;
  }
}
