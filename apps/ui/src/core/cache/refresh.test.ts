/*
 * Shows that `refresh` doesn't settle for a first read that began before the change.
 */
import { QueryObserver } from '@tanstack/react-query';
import { expect, test, vi } from 'vitest';
import { getQueryClient } from './queryClient';
import { refresh } from './refresh';

test('what changes during the first read of a key is read too', async () => {
  let file = 'old';
  const read = vi.fn(async () => {
    // Taken before the wait, so the read that the subscription starts ends with `old`, and it
    // needs a second one for `new`.
    const text = file;
    await new Promise((done) => setTimeout(done, 10));
    return text;
  });
  const observer = new QueryObserver(getQueryClient(), { queryKey: ['file'], queryFn: read });
  const end = observer.subscribe(() => {});
  file = 'new';
  await refresh(['file']);
  expect(observer.getCurrentResult().data).toBe('new');
  expect(read).toHaveBeenCalledTimes(2);
  end();
});
