/*
 * Picks a tab's icon by going from the special to the general. Tabs that aren't documents, and
 * documents without a name, take the icon of their type; two kinds of file name have icons of
 * their own, and the rest are left to FileIcon.
 */
import type { PanelTab } from '@pelmor/contract';
import { BookOpen } from 'lucide-react';
import type { ReactNode } from 'react';
import { FileIcon } from '../elements/FileIcon';
import { Logo } from '../elements/Logo';
import { fileName } from '../helpers/paths';
import { tabTypes } from './tabTypes';

const SIZE = 14;

/** A document's icon goes by its file's name, any other tab's by its type. */
export function getTabIcon({ type, source, title }: PanelTab): ReactNode {
  // A document that has no file yet is judged by its title.
  const file = fileName(source || title);
  // Lower case serves the comparisons only, so README.md and readme.md match alike. FileIcon gets
  // the name as written.
  const name = file.toLowerCase();
  if (type !== 'document' || !name) {
    const { icon: Icon } = tabTypes[type];
    return <Icon size={SIZE} className="shrink-0" aria-hidden />;
  }
  if (name.endsWith('.pelm')) {
    return (
      <span aria-hidden className="shrink-0 text-accent">
        <Logo size={SIZE} label="" />
      </span>
    );
  }
  if (name === 'readme.md') return <BookOpen size={SIZE} color="#519aba" className="shrink-0" aria-hidden />;
  return <FileIcon name={file} size={18} className="-mx-0.5" />;
}
