import { create } from 'zustand';
import { bridge } from '../bridge';
import { sumProcesses } from './sumProcesses';

const SAMPLE_MS = 2000;
/** The samples are most of what an idle window does, so it takes fewer. */
const IDLE_SAMPLE_MS = 20_000;
const BUSY_PERCENT = 10;

export const useMetricsStore = create<{
  metrics: (ReturnType<typeof sumProcesses> & { heap: number }) | null;
}>()(() => ({ metrics: null }));

async function sample(): Promise<void> {
  const { memory } = performance as { memory?: { usedJSHeapSize: number } };
  const processes = await bridge.ipc.invoke('app:metrics');
  useMetricsStore.setState({
    metrics: { heap: (memory?.usedJSHeapSize ?? 0) / 1024 / 1024, ...sumProcesses(processes ?? []) },
  });
}

/** Gives back what stops it. A failed sample leaves the last one. */
export function startSampling(isWatched: () => boolean): () => void {
  let sampledAt = Number.NEGATIVE_INFINITY;
  const tick = () => {
    const cpu = useMetricsStore.getState().metrics?.total.cpu ?? 0;
    const isIdle = cpu < BUSY_PERCENT && !navigator.userActivation.isActive && !isWatched();
    if (document.hidden || (isIdle && performance.now() - sampledAt < IDLE_SAMPLE_MS)) return;
    sampledAt = performance.now();
    sample().catch(() => {});
  };
  tick();
  const timer = setInterval(tick, SAMPLE_MS);
  return () => clearInterval(timer);
}
