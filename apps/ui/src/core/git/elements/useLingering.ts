import { useEffect, useState } from 'react';

/** True while open and for the time that closing takes to animate. */
export function useLingering(isOpen: boolean, milliseconds: number): boolean {
  const [wasOpen, setWasOpen] = useState(isOpen);
  if (isOpen && !wasOpen) setWasOpen(true);
  useEffect(() => {
    if (isOpen || !wasOpen) return;
    const timer = setTimeout(() => setWasOpen(false), milliseconds);
    return () => clearTimeout(timer);
  }, [isOpen, wasOpen, milliseconds]);
  return isOpen || wasOpen;
}
