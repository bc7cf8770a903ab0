import { type ReactNode, useEffect, useRef, useState } from 'react';
import { whenNearViewport } from './whenNearViewport';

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
    () => (box.current && !isDrawn ? whenNearViewport(box.current, () => setIsDrawn(true)) : undefined),
    [isDrawn],
  );
  return (
    <div ref={box} style={isDrawn ? undefined : { height }}>
      {isDrawn && children}
    </div>
  );
}
