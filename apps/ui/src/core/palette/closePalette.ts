import { closeOverlay } from '../elements/lateOverlay';
import type { OverlayProps } from '../elements/Overlay';
import { focusMainPanel } from '../focus/focusMainPanel';
import { holdKeys } from '../focus/holdKeys';
import { setQuery } from './usePaletteStore';

export const dismissPalette: OverlayProps['onClose'] = (by) => {
  closeOverlay();
  if (by === 'escape') setQuery('');
};

/** Opens a tab and leaves the palette, unless that fails. What is typed meanwhile is for the tab. */
export const leavePaletteFor = (open: () => Promise<boolean>): Promise<void> =>
  holdKeys(async () => {
    if (!(await open())) return;
    closeOverlay();
    setQuery('');
    focusMainPanel();
  });
