import type { Bridge } from '@pelmor/contract';
import { type UseMutationOptions, useMutation } from '@tanstack/react-query';
import { useCallback } from 'react';
import { boundBridge } from './boundBridge';

type Options<Answer> = Omit<UseMutationOptions<Answer>, 'mutationFn'>;

/**
 * A change of what the window shows when it is asked for. A later step of an action gives the bridge of the first.
 */
export function useBoundMutation<Answer, Input = void>(
  change: (core: Bridge, input: Input) => Promise<Answer>,
  options?: Pick<Options<unknown>, 'gcTime'> & { onSettled?: () => unknown },
) {
  const { mutateAsync, isPending } = useMutation({
    ...options,
    mutationFn: ({ core, input }: { core: Bridge; input: Input }) => change(core, input),
  });
  const run = useCallback(
    (input: Input, core: Bridge = boundBridge()) => mutateAsync({ core, input }),
    [mutateAsync],
  );
  return { mutateAsync: run, isPending };
}
