/*
 * Declares the palette's commands: two open it to find files or commands, three to create
 * something, and three format the active editor. What opens the palette puts a mode into its store
 * first, and the view, loaded by a dynamic import, shows what that mode asks for.
 */
import { Braces, CodeXml, FilePlus, FilePlus2, FolderPlus } from 'lucide-react';
import type { Command } from '../commands/command';
import { useHelpStore } from '../elements/HelpModal';
import { lateOverlay } from '../elements/lateOverlay';
import type { Feature } from '../feature/Feature';
import type { PrettifyKind } from './prettify/prettifyActiveEditor';
import { type CreatedKind, type PaletteMode, usePaletteStore } from './usePaletteStore';

const palette = lateOverlay(() => import('./CommandPalette'));

function openPalette(mode: PaletteMode): Promise<void> {
  useHelpStore.getState().closeHelp();
  // When the palette is already open, its shortcut selects the text in the focused field, so that
  // typing replaces it.
  if (palette.isOpen() && document.activeElement instanceof HTMLInputElement) document.activeElement.select();
  usePaletteStore.setState({ mode });
  return palette.open();
}

const startCreating = (kind: CreatedKind) => () => {
  // The create dialog keeps a text of its own, so an old query would only turn up again in the
  // next list.
  usePaletteStore.setState({ query: '' });
  return openPalette(kind);
};

const prettifyCommand = (kind: PrettifyKind): Command => ({
  name: `prettify-${kind}`,
  label: `Prettify ${kind.toUpperCase()}`,
  description: `Format ${kind.toUpperCase()} in the current editor`,
  icon: kind === 'json' ? Braces : CodeXml,
  // The formatters load on first use; the import from their module above is of a type alone and
  // brings in no code.
  action: async () => (await import('./prettify/prettifyActiveEditor')).prettifyActiveEditor(kind),
});

/**
 * The first two have no description, and listPaletteCommands leaves such commands out: they can be
 * run by key but have no row.
 */
const commands: Command[] = [
  {
    name: 'quickOpen',
    label: 'Quick Open',
    shortcut: 'CommandPaletteFiles',
    keyWorksIn: ['editor', 'terminal'],
    action: () => openPalette('files'),
  },
  {
    name: 'commandPalette',
    label: 'Command Palette',
    shortcut: 'CommandPaletteCommands',
    keyWorksIn: ['editor', 'terminal'],
    action: () => openPalette('commands'),
  },
  {
    name: 'create-pelmor-file',
    label: 'Create New Pelmor File',
    description: 'Create a new .pelm file in the project',
    icon: FilePlus2,
    action: startCreating('pelm'),
  },
  {
    name: 'create-any-file',
    label: 'Create New File',
    description: 'Create a new file with any extension',
    icon: FilePlus,
    action: startCreating('any'),
  },
  {
    name: 'create-folder',
    label: 'Create New Folder',
    description: 'Create a new folder in the project',
    icon: FolderPlus,
    action: startCreating('folder'),
  },
  prettifyCommand('json'),
  prettifyCommand('xml'),
  prettifyCommand('html'),
];

export const paletteFeature = { commands, whenIdle: palette.preload } satisfies Feature;
