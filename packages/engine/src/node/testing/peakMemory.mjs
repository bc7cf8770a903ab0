import { readFileSync } from 'node:fs';

/** In bytes. On Linux `maxRSS` begins at the size of the parent process, behind which any growth would hide. */
export function peakMemory() {
  if (process.platform !== 'linux') return process.resourceUsage().maxRSS * 1024;
  return Number(/VmHWM:\s*(\d+)/.exec(readFileSync('/proc/self/status', 'utf8'))?.[1]) * 1024;
}
