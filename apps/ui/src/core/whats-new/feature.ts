import type { Feature } from '../feature/Feature';
import { WhatsNewButton } from './WhatsNewButton';

export const whatsNewFeature = {
  items: [{ slot: 'titleBarRight', order: 10, View: WhatsNewButton }],
} satisfies Feature;
