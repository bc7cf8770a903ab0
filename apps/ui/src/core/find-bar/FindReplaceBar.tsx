/*
 * Connects the find store with the find widget. Terms and options come from the store, while
 * searching and replacing go through the callbacks registered there; without callbacks the buttons
 * are idle. A counter in the store asks for the focus, and a module variable remembers which
 * request was answered.
 */
import { type ReactNode, useEffect, useRef } from 'react';
import { focusTabContent } from '../focus/useTabFocusStore';
import { FindReplaceWidget } from './FindReplaceWidget';
import { isValidRegex } from './regexTokens';
import { useFindReplaceStore } from './useFindReplaceStore';

const INVALID = 'Invalid regex';

function statusOf(getStatus: (() => string) | undefined): string {
  // The callback may throw while it evaluates the term; caught here, that becomes a status instead
  // of breaking the render.
  try {
    return getStatus?.() ?? '';
  } catch {
    return INVALID;
  }
}

/** The find bar of the document that shows; its editor does the finding. */
export function FindReplaceBar(): ReactNode {
  // Only isOpen is watched here, so a closed bar doesn't redraw for other changes of the store.
  const isOpen = useFindReplaceStore((store) => store.isOpen);
  return isOpen && <OpenBar />;
}

/** The request that the field has answered. Another tab draws the bar anew, and keeps the focus in its text. */
let answeredTick = 0;

function OpenBar(): ReactNode {
  const find = useFindReplaceStore();
  const { term, callbacks, openPanelTick } = find;
  const field = useRef<HTMLTextAreaElement>(null);

  useEffect(() => {
    // If request 3 was answered before a remount, the new bar finds 3 again and leaves the focus
    // alone; request 4 takes it.
    if (openPanelTick === answeredTick) return;
    answeredTick = openPanelTick;
    // A document that is still loading would take what is typed here.
    focusTabContent(null);
    field.current?.focus();
    field.current?.select();
  }, [openPanelTick]);

  const status = statusOf(callbacks?.getStatus);
  // An empty term is never invalid, and outside regex mode neither is any other.
  const isInvalid = find.useRegex && term !== '' && (status === INVALID || !isValidRegex(term));
  const isIdle = term === '' || !callbacks;
  return (
    <FindReplaceWidget
      findInputRef={field}
      findValue={term}
      replaceValue={find.replaceTerm}
      matchCase={find.matchCase}
      matchWholeWord={find.matchWholeWord}
      useRegex={find.useRegex}
      multiline={find.useMultiline}
      showReplace={find.showReplace}
      status={status}
      invalidRegex={isInvalid}
      navDisabled={isIdle}
      replaceDisabled={isIdle}
      onFindChange={find.setTerm}
      onReplaceChange={find.setReplaceTerm}
      onToggleMatchCase={() => find.setMatchCase(!find.matchCase)}
      onToggleMatchWholeWord={() => find.setMatchWholeWord(!find.matchWholeWord)}
      onToggleRegex={() => find.setUseRegex(!find.useRegex)}
      onToggleMultiline={() => find.setUseMultiline(!find.useMultiline)}
      onToggleReplaceSection={() => find.setShowReplace(!find.showReplace)}
      onFindNext={callbacks?.onFindNext}
      onFindPrevious={callbacks?.onFindPrevious}
      onReplace={callbacks?.onReplace}
      onReplaceAll={() => callbacks?.onReplaceAll()}
      onClose={callbacks?.onClose ?? (() => find.setIsOpen(false))}
    />
  );
}
