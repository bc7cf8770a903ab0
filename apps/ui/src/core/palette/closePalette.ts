import { closeOverlay } from '../elements/lateOverlay';
import type { OverlayProps } from '../elements/Overlay';
import { focusMainPanel } from '../focus/focusMainPanel';
import { setQuery } from './usePaletteStore';

export const dismissPalette: OverlayProps['onClose'] = (by) => {
  closeOverlay();
  if (by === 'escape') setQuery('');
};

/** After a file was opened. Until then the palette held the focus, so that no letter went to the document before. */
export function leavePaletteForTab(): void {
  closeOverlay();
  setQuery('');
  focusMainPanel();
}
