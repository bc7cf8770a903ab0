/*
 * A turning circle for work under way, hidden from screen readers.
 */
import { LoaderCircle } from 'lucide-react';
import type { ReactNode } from 'react';

export const Spinner = ({ size = 14 }: { size?: number }): ReactNode => (
  <LoaderCircle aria-hidden size={size} className="shrink-0 animate-spin" />
);
