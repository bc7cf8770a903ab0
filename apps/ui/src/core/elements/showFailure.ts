import { messageOf } from '@pelmor/contract';
import { shorten } from '@pelmor/engine';
import { toast } from 'sonner';

/** For a `catch`: a toast with this title and the reason. */
export const showFailure =
  (title: string) =>
  (failure: unknown): void =>
    void toast.error(title, { description: shorten(messageOf(failure)) });
