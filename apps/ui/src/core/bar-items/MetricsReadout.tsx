/*
 * Shows script heap and processor use as one small button, with a table by process in its tip.
 * Mounting the button starts the sampling, which writes to the shared metrics store. The button
 * and the open tip both read that store, so they change together with every new sample. Until the
 * first sample has arrived both render nothing.
 */
import { type ReactNode, useEffect, useRef } from 'react';
import { Tip } from '../elements/Tip';
import type { ProcessSum } from './sumProcesses';
import { startSampling, useMetricsStore } from './useMetricsStore';

/**
 * Serves the process rows and the total in the footer alike, since both are a ProcessSum.
 */
function ProcessRow({ type, mb, cpu }: ProcessSum): ReactNode {
  return (
    <tr>
      <td className="max-w-36 truncate text-left">{type}</td>
      <td>{mb.toFixed(1)} MB</td>
      <td>{cpu.toFixed(1)}%</td>
    </tr>
  );
}

function MetricsDetails(): ReactNode {
  const { metrics } = useMetricsStore();
  if (!metrics) return null;
  return (
    <div className="w-72 space-y-1.5 py-1 tabular-nums">
      <p className="flex gap-1">
        Script heap <span className="mr-auto text-text-muted">(actual app usage)</span>{' '}
        {metrics.heap.toFixed(1)} MB
      </p>
      <p className="text-text-muted">
        By process. Code that processes share is counted once in each of them.
      </p>
      <table className="w-full text-right whitespace-nowrap [&_td+td]:pl-3">
        <thead className="text-text-muted">
          <tr>
            <th className="text-left">Process</th>
            <th>RAM</th>
            <th>CPU</th>
          </tr>
        </thead>
        <tbody>
          {metrics.processes.map((process) => (
            <ProcessRow key={process.type} {...process} />
          ))}
        </tbody>
        <tfoot className="border-t border-border font-medium">
          <ProcessRow {...metrics.total} />
        </tfoot>
      </table>
    </div>
  );
}

export function MetricsReadout(): ReactNode {
  const { metrics } = useMetricsStore();
  const readout = useRef<HTMLButtonElement>(null);
  // The empty list starts one sampler per mount, and the function that startSampling gives back
  // ends it on unmount. The callback reads the ref anew at every tick, so it counts as not watched
  // while there is no button yet. Hover or keyboard focus keeps a visible window at the two second
  // pace even when the user counts as away.
  useEffect(() => startSampling(() => readout.current?.matches(':hover, :focus-visible') === true), []);
  // This has to stay below the hooks: the effect must run while metrics is still null, or no first
  // sample would ever be taken.
  if (!metrics) return null;
  return (
    <Tip label={<MetricsDetails />} align="end">
      <button
        ref={readout}
        type="button"
        aria-description="Memory and processor use"
        // Wide enough for the usual values, or its neighbours would move with every sample.
        className="h-full min-w-[calc(9ch+0.75rem)] shrink-0 px-1.5 font-mono text-2xs whitespace-nowrap"
      >
        {metrics.heap.toFixed(0)}M <span className="opacity-60">·</span> {metrics.total.cpu.toFixed(0)}%
      </button>
    </Tip>
  );
}
