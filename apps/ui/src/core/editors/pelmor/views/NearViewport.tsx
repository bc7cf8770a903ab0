import { type ReactNode, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { nextTask } from '../../../helpers/nextTask';
import { whenNearViewport } from './whenNearViewport';

let turn = Promise.resolve();

/** Each in a task of its own: several editors at once would hold up the page. */
function drawInTurn(draw: () => void): void {
  turn = turn.then(nextTask).then(() => flushSync(draw), console.error);
}

interface NearViewportProps {
  /** Of the empty box that holds the place. */
  height: number;
  isNear?: boolean;
  children: ReactNode;
}

/** Draws its children once they come near what shows, and keeps them. */
export function NearViewport({ height, isNear = false, children }: NearViewportProps): ReactNode {
  const box = useRef<HTMLDivElement>(null);
  const [isDrawn, setIsDrawn] = useState(isNear);
  if (isNear && !isDrawn) setIsDrawn(true);
  useEffect(
    () =>
      box.current && !isDrawn
        ? whenNearViewport(box.current, () => drawInTurn(() => setIsDrawn(true)))
        : undefined,
    [isDrawn],
  );
  return (
    <div ref={box} style={isDrawn ? undefined : { height }}>
      {isDrawn && children}
    </div>
  );
}
