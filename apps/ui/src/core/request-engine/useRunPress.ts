import { type MouseEvent, useState } from 'react';

const UNREAD_MS = 300;

export const isSecondClick = ({ detail }: Pick<MouseEvent, 'detail'>): boolean => detail > 1;

/**
 * The click of a button that sends and is Stop meanwhile. A double click would send and cancel at once, and a click on
 * Stop just as the answer arrives would send again.
 */
export function useRunPress<Press extends MouseEvent>(isStop: boolean, press: (event: Press) => unknown) {
  const [shown, setShown] = useState({ isStop, since: Number.NEGATIVE_INFINITY });
  if (shown.isStop !== isStop) setShown({ isStop, since: performance.now() });
  return (event: Press) => {
    if (!isSecondClick(event) && event.timeStamp - shown.since >= UNREAD_MS) press(event);
  };
}
