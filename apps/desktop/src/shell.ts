import type { Shell } from '@pelmor/shell';

/** The desktop that this process runs on; set once, before anything else of the core is used. */
export let shell: Shell;

export function provideShell(provided: Shell): void {
  shell = provided;
}
