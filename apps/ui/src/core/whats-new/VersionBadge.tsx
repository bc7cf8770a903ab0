/*
 * Shows a version number as a small tinted label, prefixed with "v".
 */
import type { ReactNode } from 'react';

export const VersionBadge = ({ version }: { version: string }): ReactNode => (
  <span className="rounded-[3px] bg-accent/15 px-1.5 text-xs font-medium text-accent">v{version}</span>
);
