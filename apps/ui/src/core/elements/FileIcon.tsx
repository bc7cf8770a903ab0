import glyphs from '@peoplesgrocers/seti-ui-file-icons/lib/icons.json';
import { Info } from 'lucide-react';
import type { ReactNode } from 'react';
import { INHERITED_CONFIG_FILE_NAME } from '../helpers/inheritedConfig';
import { classes } from './classes';
import { getFileIcon } from './fileIcons';
import { Logo } from './Logo';

const drawings: Record<string, string> = glyphs;

interface FileIconProps {
  name: string;
  size?: number;
  className?: string;
}

/** The icon of a file's type, chosen by its name. */
export function FileIcon({ name, size = 20, className }: FileIconProps): ReactNode {
  return <SetiIcon {...getFileIcon(name)} size={size} className={className} />;
}

/** An icon of the file icon set, by its own name. */
export function SetiIcon({
  icon,
  color,
  size,
  className,
}: Omit<FileIconProps, 'name'> & { icon: string; color?: string }): ReactNode {
  return (
    <span
      aria-hidden
      className={classes('file-icon inline-block shrink-0 [&>svg]:size-full [&>svg]:fill-current', className)}
      style={{ width: size, height: size, color }}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: The icon set's own drawings, bundled with the page.
      dangerouslySetInnerHTML={{ __html: drawings[icon] ?? glyphs.default }}
    />
  );
}

/** The icon of a row in a list of files, where documents have a sign of their own. */
export function renderFileTreeIcon(name: string): ReactNode {
  const small = name.toLowerCase();
  if (small === INHERITED_CONFIG_FILE_NAME || small.endsWith('.pelm')) {
    return (
      <span aria-hidden className="shrink-0 text-accent">
        <Logo size={18} label="" />
      </span>
    );
  }
  if (small === 'readme.md') return <Info aria-hidden size={18} color="#519aba" className="shrink-0" />;
  return <FileIcon name={name} />;
}
