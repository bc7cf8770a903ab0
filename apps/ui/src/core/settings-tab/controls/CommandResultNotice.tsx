/*
 * Shows the outcome of a command line action in a box coloured by success and, if the result
 * carries a command, that command with a copy button. Copying goes to the clipboard first and
 * falls back to selecting the text on the page.
 */
import type { CliCommandResult } from '@pelmor/contract';
import { shorten } from '@pelmor/engine';
import { Check, Copy } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import { Button } from '../../elements/Button';
import { CommandText } from '../../elements/CommandText';
import { classes } from '../../elements/classes';
import { Tip } from '../../elements/Tip';
import { useCopied } from '../../helpers/useCopied';

export function CommandResultNotice({ success, message, command }: CliCommandResult): ReactNode {
  const { isCopied, copy } = useCopied();
  // The element whose text gets selected when copying fails.
  const shown = useRef<HTMLElement>(null);
  // `copy` tells by its result whether it worked. If not, the whole command is selected, so that
  // the user can copy it by hand.
  const copyOrSelect = async (text: string) => {
    if (!(await copy(text)) && shown.current) getSelection()?.selectAllChildren(shown.current);
  };
  // Only the message is shortened; the command stays whole, as it is meant to be run. "Copy" and
  // "Copied" lie in the same grid cell with one of them invisible, so the button keeps its width.
  return (
    <div
      role="status"
      className={classes(
        'rounded border p-2.5 text-sm',
        success ? 'border-accent/40 bg-accent/10' : 'border-warning/40 bg-warning/10',
      )}
    >
      <p className="whitespace-pre-wrap wrap-anywhere select-text">{shorten(message ?? '')}</p>
      {command && (
        <div className="mt-2 flex items-start gap-2 rounded border border-border bg-code-bg p-1.5">
          <code ref={shown} className="flex-1 p-1 font-mono whitespace-pre-wrap wrap-anywhere select-text">
            <CommandText command={command} />
          </code>
          <Tip label={isCopied ? 'Copied' : 'Copy command'} align="end">
            <Button
              aria-label="Copy command"
              className="h-6 px-2 text-sm"
              onClick={() => copyOrSelect(command)}
            >
              {isCopied ? <Check size={13} className="text-success" /> : <Copy size={13} />}
              <span className="grid *:col-1 *:row-1">
                <span className={classes(isCopied && 'invisible')}>Copy</span>
                <span className={classes(!isCopied && 'invisible')}>Copied</span>
              </span>
            </Button>
          </Tip>
        </div>
      )}
    </div>
  );
}
