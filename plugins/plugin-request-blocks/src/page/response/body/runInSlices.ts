const TURN_MS = 10;

/** Timers would stand still in a hidden window. */
const nextTask = () =>
  new Promise<void>((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });

/** Runs long work step by step until a step answers false, and lets the page draw and take keys in between. */
export async function runInSlices(step: () => boolean): Promise<void> {
  for (let turnStart = performance.now(); step(); ) {
    if (performance.now() - turnStart < TURN_MS) continue;
    await nextTask();
    turnStart = performance.now();
  }
}
