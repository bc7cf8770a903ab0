import { useEffect, useMemo, useRef } from 'react';

/** A function that runs a while after its last call, with that call's arguments. */
export function useDebouncedCallback<Args extends unknown[]>(
  callback: (...args: Args) => void,
  milliseconds: number,
): (...args: Args) => void {
  const newest = useRef(callback);
  useEffect(() => {
    newest.current = callback;
  });
  return useMemo(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    return (...args: Args) => {
      clearTimeout(timer);
      timer = setTimeout(() => newest.current(...args), milliseconds);
    };
  }, [milliseconds]);
}
