/*
 * Lays out what diff and conflict tabs show: a header bar, a body that takes the rest of the
 * height, and a footer bar if one is given. Centered, Waiting and LoadFailure are bodies to put in
 * that frame, or to show in place of it. They hold no state.
 */
import { type ReactNode, useEffect } from 'react';
import { raiseToasts } from '../../elements/Toaster';
import { friendlyGitError } from '../../git/data/friendlyGitError';
import { Spinner } from '../../git/elements/Spinner';

const BAR = 'flex min-h-9 shrink-0 flex-wrap items-center gap-x-2 gap-y-1 border-border bg-panel px-3 py-1';

/**
 * A component of its own, so that its effect runs when a footer appears and not when the frame
 * does.
 */
function Footer({ children }: { children: ReactNode }): ReactNode {
  // The toast about one resolved file would cover the button that resolves the next.
  useEffect(raiseToasts, []);
  return <footer className={`${BAR} border-t`}>{children}</footer>;
}

/** The bars of a diff or conflict tab. */
export const TabFrame = ({
  header,
  footer,
  children,
}: {
  header: ReactNode;
  footer?: ReactNode;
  children: ReactNode;
}): ReactNode => (
  <div className="flex h-full flex-col bg-editor-bg">
    <header className={`${BAR} border-b`}>{header}</header>
    <div className="min-h-0 flex-1">{children}</div>
    {footer && <Footer>{footer}</Footer>}
  </div>
);

export const Centered = ({ children }: { children: ReactNode }): ReactNode => (
  <div className="flex h-full flex-col items-center justify-center gap-2 p-6 text-center text-text-muted">
    {children}
  </div>
);

export const Waiting = (): ReactNode => (
  <div
    role="status"
    aria-label="Loading"
    className="flex h-full animate-late-in items-center justify-center text-accent"
  >
    <Spinner size={20} />
  </div>
);

/**
 * A missing or otherwise falsy error leaves the title alone.
 */
export const LoadFailure = ({ title, error }: { title: string; error: unknown }): ReactNode => (
  <Centered>
    <p className="text-text">{title}</p>
    {Boolean(error) && <p className="max-w-md text-sm select-text">{friendlyGitError(error)}</p>}
  </Centered>
);
