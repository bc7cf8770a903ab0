import { History } from 'lucide-react';
import { NotAvailable } from '../elements/NotAvailable';
import type { Feature } from '../feature/Feature';

const later = (name: string) => () => <NotAvailable name={name} />;

/** Stand-ins for screens that aren't built. A feature that brings one moves its row from here. */
export const unbuiltFeature = {
  sidebarViews: {
    globalHistory: { title: 'Global History', icon: History, side: 'left', view: later('Global History') },
    history: { title: 'History', icon: History, side: 'right', view: later('History') },
  },
} satisfies Feature;
