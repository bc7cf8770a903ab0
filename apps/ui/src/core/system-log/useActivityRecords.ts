import type { IpcActivityRecord } from '@pelmor/contract';
import { useEffect, useState } from 'react';
import { bridge } from '../bridge';
import { showFailure } from '../elements/showFailure';

/** The calls that the core has timed. Of the lists that arrive within one frame, only the last is drawn. */
export function useActivityRecords(): IpcActivityRecord[] {
  const [records, setRecords] = useState<IpcActivityRecord[]>([]);
  useEffect(() => {
    let frame = 0;
    const show = (received: IpcActivityRecord[]) => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(() => setRecords(received));
    };
    bridge.processMonitor.getActive().then(show, showFailure('The log could not be read'));
    return bridge.processMonitor.subscribe(show);
  }, []);
  return records;
}
