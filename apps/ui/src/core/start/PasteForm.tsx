/*
 * Draws the one-line paste box of the start screen. Its text lives in the start store instead of
 * component state, so the paste handler, the change handler and the submit action all work on one
 * string, and the hint under the box is derived from it.
 */
import type { ClipboardEvent, ReactNode } from 'react';
import { Button } from '../elements/Button';
import { classes } from '../elements/classes';
import { fieldClasses } from '../elements/fieldClasses';
import { convertPasted, describePasteInput, useStartStore } from './startActions';

/** The field would drop the line breaks, after which a continued command reads differently. */
function keepLineBreaks(event: ClipboardEvent<HTMLInputElement>): void {
  const text = event.clipboardData.getData('text/plain');
  // Line breaks at the ends alone don't count: "curl a.test\n" is left to the browser's own paste.
  if (!text.trim().includes('\n')) return;
  event.preventDefault();
  // The offsets count in the displayed value, where each line break shows as a space, so both
  // slices are cut from that value. The pasted text replaces the selection.
  const { value, selectionStart, selectionEnd } = event.currentTarget;
  useStartStore.setState({
    pasted: value.slice(0, selectionStart ?? 0) + text + value.slice(selectionEnd ?? 0),
  });
}

export function PasteForm(): ReactNode {
  const { pasted, running } = useStartStore();
  return (
    <form
      className="flex flex-col gap-1.5"
      onSubmit={(event) => {
        // Otherwise the browser would submit the form itself and reload the page.
        event.preventDefault();
        convertPasted();
      }}
    >
      <label htmlFor="start-paste" className="text-text-muted">
        Or paste a curl command or a URL
      </label>
      <div className="flex gap-2">
        <input
          id="start-paste"
          value={pasted.replace(/\\?\r?\n/g, ' ')}
          placeholder="curl https://api.example.com/v1/users …"
          autoComplete="off"
          spellCheck={false}
          aria-describedby="start-paste-hint"
          className={classes(fieldClasses, 'flex-1 font-mono')}
          onChange={({ target }) => useStartStore.setState({ pasted: target.value })}
          onPaste={keepLineBreaks}
        />
        <Button type="submit" look="secondary" disabled={!pasted.trim() || running !== null}>
          Convert
        </Button>
      </div>
      <p id="start-paste-hint" className="min-h-lh text-sm text-text-muted">
        {describePasteInput(pasted)}
      </p>
    </form>
  );
}
