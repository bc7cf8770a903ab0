/*
 * Draws the Run button of a request block and decides when it turns into Stop. `isFetching` alone
 * doesn't say whose run it is, so it is joined with a flag for this button's own press and with
 * whether its section is running.
 */
import type { BlockViewProps } from '@pelmor/sdk/ui';
import { Play, Square } from 'lucide-react';
import { type MouseEvent, type ReactNode, useState } from 'react';
import { Button } from '../elements/Button';
import { useRunPress } from './useRunPress';
import { useRunButton } from './useSendRestRequest';

/** Sends the section of a request's address, and is Stop while that waits. */
export function RequestRunButton({ editor, getPos }: BlockViewProps): ReactNode {
  const { isFetching, isSectionRunning, refetchFromElement, cancelRequest } = useRunButton(editor, getPos);
  const [hasBegunRun, setBegunRun] = useState(false);
  // The flag covers the time before `isSectionRunning` is true. It counts only together with
  // `isFetching`, so a press that starts no run leaves the button at Run.
  const isWaiting = isFetching && (hasBegunRun || isSectionRunning);

  async function run({ currentTarget }: MouseEvent): Promise<void> {
    setBegunRun(true);
    await refetchFromElement(currentTarget);
    setBegunRun(false);
  }
  const press = useRunPress(isWaiting, isWaiting ? cancelRequest : run);
  const Icon = isWaiting ? Square : Play;
  return (
    <Button
      look="secondary"
      data-onboarding="run"
      className="flex w-16 gap-1! px-0! font-sans font-medium"
      onMouseDown={(event) => event.preventDefault()}
      onClick={press}
    >
      <Icon size={11} fill="currentColor" />
      {isWaiting ? 'Stop' : 'Run'}
    </Button>
  );
}
