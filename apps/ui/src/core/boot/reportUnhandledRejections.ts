import { messageOf } from '@pelmor/contract';
import { toast } from 'sonner';

/** What fails without anybody waiting for it is still reported: the user sees that nothing came of a click, and why. */
export function reportUnhandledRejections(): void {
  window.addEventListener('unhandledrejection', ({ reason }) => {
    const description = messageOf(reason);
    toast.error('That did not work', { id: description, description, closeButton: true });
  });
}
