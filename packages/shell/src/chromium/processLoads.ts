import { execFile } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { promisify } from 'node:util';
import type { ProcessLoad } from '../index';

interface BrowserProcess {
  id: number;
  type: string;
  /** Seconds of processor time since its start. */
  cpuTime: number;
}

const exec = promisify(execFile);
const PAGE_SIZE = 4;
const previous = new Map<number, { time: number; at: number; percent: number }>();
/** Windows ask independently, and processor time grows in ticks: over a moment, one tick reads as thousands of percent. */
const SHORTEST_SPAN_SECONDS = 1;

/** Kilobytes that each process keeps in memory. */
async function workingSets(ids: number[]): Promise<Map<number, number>> {
  if (process.platform === 'linux') {
    const sizes = ids.map(async (id): Promise<[number, number]> => {
      const text = await readFile(`/proc/${id}/statm`, 'utf8').catch(() => '');
      return [id, Number(text.split(' ')[1] ?? 0) * PAGE_SIZE];
    });
    return new Map(await Promise.all(sizes));
  }
  const [program, args] =
    process.platform === 'darwin'
      ? ['ps', ['-o', 'pid=,rss=', '-p', ids.join()]]
      : [
          'powershell',
          [
            '-NoProfile',
            '-Command',
            `Get-Process -Id ${ids.join()} | % { "$($_.Id) $($_.WorkingSet64 / 1kB)" }`,
          ],
        ];
  const { stdout } = await exec(program as string, args as string[]).catch(() => ({ stdout: '' }));
  const lines = stdout
    .trim()
    .split('\n')
    .map((line) => line.trim().split(/\s+/).map(Number));
  return new Map(lines.map(([id = 0, size = 0]) => [id, Math.round(size)]));
}

/** Windows is asked through a shell, whose start costs more than the status bar may spend every two seconds. */
const SIZES_KEPT_MS = process.platform === 'win32' ? 60_000 : 0;
let kept: { at: number; sizes: Promise<Map<number, number>> } | undefined;

function recentWorkingSets(ids: number[]): Promise<Map<number, number>> {
  const at = performance.now();
  if (!kept || at - kept.at >= SIZES_KEPT_MS) kept = { at, sizes: workingSets(ids) };
  return kept.sizes;
}

/** How busy a process was since it was last looked at, in percent of one processor. */
function load(id: number, time: number): number {
  const at = performance.now() / 1000;
  const before = previous.get(id);
  if (before && at - before.at < SHORTEST_SPAN_SECONDS) return before.percent;
  const share = before ? (time - before.time) / (at - before.at) : 0;
  const percent = Math.max(0, Math.round(share * 1000) / 10);
  previous.set(id, { time, at, percent });
  return percent;
}

export async function processLoads(ofBrowser: BrowserProcess[]): Promise<ProcessLoad[]> {
  const { user, system } = process.cpuUsage();
  const all = [{ id: process.pid, type: 'core', cpuTime: (user + system) / 1e6 }, ...ofBrowser];
  for (const id of previous.keys()) if (!all.some((known) => known.id === id)) previous.delete(id);
  const sizes = await recentWorkingSets(all.map(({ id }) => id));
  return all.map(({ id, type, cpuTime }) => ({ type, memory: sizes.get(id) ?? 0, cpu: load(id, cpuTime) }));
}
