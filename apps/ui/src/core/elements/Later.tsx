import { type ReactNode, startTransition, useEffect, useState } from 'react';

interface LaterProps {
  /** Whether they are wanted now. */
  isShown: boolean;
  children: ReactNode;
}

/** Draws what doesn't show yet only once the window stands; from then on it stays. */
export function Later({ isShown, children }: LaterProps): ReactNode {
  const [isMounted, setIsMounted] = useState(isShown);
  useEffect(() => {
    if (isMounted) return;
    const waiting = requestIdleCallback(() => startTransition(() => setIsMounted(true)));
    return () => cancelIdleCallback(waiting);
  }, [isMounted]);
  return isMounted || isShown ? children : null;
}
