import { useEffect, useState } from 'react';

const SHOWN_MS = 1500;

/** `copy` tells whether the clipboard took the text; `isCopied` is true for a moment after it did. */
export function useCopied() {
  const [isCopied, setIsCopied] = useState(false);
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setIsCopied(false), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [isCopied]);
  const copy = async (text: string): Promise<boolean> => {
    try {
      await navigator.clipboard.writeText(text);
      setIsCopied(true);
      return true;
    } catch {
      return false;
    }
  };
  return { isCopied, copy };
}
