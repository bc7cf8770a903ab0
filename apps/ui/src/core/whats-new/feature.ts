/*
 * Puts the button into the title bar and the card with its dialog into the window.
 */
import type { Feature } from '../feature/Feature';
import { WhatsNew } from './WhatsNew';
import { WhatsNewButton } from './WhatsNewButton';

export const whatsNewFeature = {
  items: [
    { slot: 'titleBarRight', order: 10, View: WhatsNewButton },
    { slot: 'window', View: WhatsNew },
  ],
} satisfies Feature;
