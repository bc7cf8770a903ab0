/*
 * Keeps one help text in a shared store and draws it in a dialog. A caller passes a title and
 * content to `showHelp`, and the mounted `HelpModal` opens with them; a second call replaces the
 * first, since nothing is queued.
 */
import type { ReactNode } from 'react';
import { create } from 'zustand';
import { Dialog, DialogContent, DialogHeader, DialogTitle } from './Dialog';
import { ErrorBoundary } from './ErrorBoundary';

interface HelpStore {
  title: string;
  content: ReactNode;
  isOpen: boolean;
  showHelp: (title: string, content: ReactNode) => void;
  closeHelp: () => void;
}

/** Any screen can show help over the window. */
export const useHelpStore = create<HelpStore>()((set) => ({
  title: '',
  content: null,
  isOpen: false,
  showHelp: (title, content) => set({ title, content, isOpen: true }),
  // Title and content stay in the store, so the dialog doesn't go blank while it closes.
  closeHelp: () => set({ isOpen: false }),
}));

export function HelpModal(): ReactNode {
  const { isOpen, title, content, closeHelp } = useHelpStore();
  // The dialog reports both directions, but only a change to closed reaches the store; opening
  // goes through `showHelp` alone.
  return (
    <Dialog open={isOpen} onOpenChange={(open) => open || closeHelp()}>
      <DialogContent aria-describedby={undefined} className="max-w-2xl">
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
        </DialogHeader>
        <div className="select-text">
          <ErrorBoundary resetKey={title}>{content}</ErrorBoundary>
        </div>
      </DialogContent>
    </Dialog>
  );
}
