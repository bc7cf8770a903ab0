import { create } from 'zustand';
import { bridge } from '../bridge';
import { isUserAway, whenUserIsBack } from '../helpers/userPresence';
import { sumProcesses } from './sumProcesses';

const SAMPLE_MS = 2000;
/** The samples are most of what an idle window does, so it takes fewer until the user is back. */
const IDLE_SAMPLE_MS = 60_000;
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
  let callOff = () => {};
  const tick = () => {
    callOff();
    if (!document.hidden) sample().catch(() => {});
    const cpu = useMetricsStore.getState().metrics?.total.cpu ?? 0;
    const isIdle = isUserAway() && (document.hidden || (cpu < BUSY_PERCENT && !isWatched()));
    const timer = setTimeout(tick, isIdle ? IDLE_SAMPLE_MS : SAMPLE_MS);
    const stopWaiting = isIdle ? whenUserIsBack(tick) : undefined;
    callOff = () => {
      clearTimeout(timer);
      stopWaiting?.();
    };
  };
  tick();
  return () => callOff();
}
