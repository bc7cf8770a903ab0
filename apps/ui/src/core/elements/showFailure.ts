import { toast } from 'sonner';

export const reasonOf = (failure: unknown): string =>
  failure instanceof Error ? failure.message : String(failure);

/** For a `catch`: a toast with this title and the reason. */
export const showFailure =
  (title: string) =>
  (failure: unknown): void =>
    void toast.error(title, { description: reasonOf(failure) });
