/*
 * Draws one stream: a bar with its address, counts, status and actions, then the rows, the
 * selected message and, where the controls can send, a field to write in. What it shows comes from
 * the connection, a long-lived object that is changed in place, so the view subscribes to its
 * version and reads the fields afresh in each render. Buttons and keys act on the connection, its
 * controls or its section. Only the focus and the text being typed are tracked here.
 */
import type { StreamAction } from '@pelmor/sdk/ui';
import { ArrowUp, RotateCw, X } from 'lucide-react';
import {
  type KeyboardEvent,
  memo,
  type ReactNode,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { context } from '../pluginContext';
import type { Connection } from './Connection';
import { EntryRows } from './EntryRows';
import { SelectedEntry } from './SelectedEntry';

/**
 * Class names stand in full, since Tailwind generates only those it finds written in the source;
 * one joined from the tone would have no style.
 */
const DOTS = { success: 'bg-success', warning: 'bg-warning', error: 'bg-error', neutral: 'bg-text-muted' };

/**
 * Gives `1 message`, but `0 messages` and `1,200 messages`.
 */
const counted = (count: number, word: string) =>
  `${count.toLocaleString('en')} ${word}${count === 1 ? '' : 's'}`;

export function StreamView({
  connection,
  onRemove,
}: {
  connection: Connection;
  /**
   * Given for a stream that is listed apart from its card. It adds Remove once the stream has
   * ended, and lifts the fixed height.
   */
  onRemove?(): void;
}): ReactNode {
  // The object stays the same when its fields change, so the version is what makes React render
  // again. Both functions are passed without their object and can't count on a `this` from the
  // caller.
  useSyncExternalStore(connection.subscribe, connection.getVersion);
  const { entries, source, state, detail, hasEnded, selected, controls } = connection;
  const section = useRef<HTMLElement>(null);
  // Stays true when a render removes the focused element, as React reports no blur for that. The
  // effect below depends on it.
  const hasFocus = useRef(false);
  // Has no dependency list, because any render may take away the focused button. The browser makes
  // the body the active element then, which tells this case from a focus that moved elsewhere.
  useLayoutEffect(() => {
    // "End stream" goes, and would take the focus with it. The response's editor would then select all of the stream.
    if (hasFocus.current && document.activeElement === document.body)
      section.current?.querySelector<HTMLElement>('[role="listbox"]')?.focus();
  });
  // A failure ends in a toast, so the promise that the button ignores doesn't reject for it.
  const reconnect = () =>
    source.section.resend().catch(({ message }) => context.ui.showToast(message, 'info'));
  // Until the end the controls choose the actions; there are none while the connection is listed
  // but `connect` hasn't returned yet. After the end, Remove and Reconnect get the keys 2 and 1,
  // so Reconnect takes over the button of whatever action stood last.
  const actions: StreamAction[] = hasEnded
    ? [
        ...(onRemove ? [{ label: 'Remove', icon: X, run: onRemove }] : []),
        { label: 'Reconnect', icon: RotateCw, run: reconnect },
      ]
    : (controls?.actions() ?? []);

  return (
    <section
      ref={section}
      aria-label="Stream"
      onFocus={() => {
        hasFocus.current = true;
      }}
      onBlur={() => {
        // When the focus moves within the section, blur comes first and focus after it, so the
        // flag ends up true.
        hasFocus.current = false;
      }}
      // One that is still open stands above the latest response, and must leave that in sight.
      className={`@container flex flex-col border-b border-border ${onRemove ? '' : 'h-(--response-fill-height)'} ${selected ? 'min-h-100' : 'min-h-64'}`}
    >
      <div className="flex min-h-8 shrink-0 flex-wrap items-center gap-x-1 gap-y-0.5 border-b border-border bg-panel py-1 pr-1.5 pl-3 text-sm text-text-muted">
        <span title={source.url} className="min-w-0 grow-100 truncate font-mono">
          {source.url}
        </span>
        <span className="shrink-0 pr-1.5 tabular-nums">
          {counted(entries.messageCount, 'message')}
          {entries.dropped > 0 && `, ${entries.dropped.toLocaleString('en')} oldest dropped`}
        </span>
        {/* Of an open stream, the line above with the status says enough. */}
        <div className={state === 'Open' && !detail ? 'sr-only' : 'flex min-w-0 grow items-baseline gap-2'}>
          <span className={`size-2 shrink-0 rounded-full ${DOTS[connection.tone]}`} />
          <span role="status" title={detail} className="line-clamp-6 min-w-0 wrap-anywhere">
            <span className="font-medium text-text">{state}</span>
            {detail && <span className={state === 'Failed' ? 'text-error' : undefined}> · {detail}</span>}
          </span>
        </div>
        <div className="ml-auto flex shrink-0">
          {actions.map(({ label, icon: Icon, run }, index) => (
            <button
              // Counted from the right, so that the focus stays when Pause becomes Resume, or Disconnect Reconnect.
              key={actions.length - index}
              type="button"
              onClick={() => void run()}
              className="flex h-6 shrink-0 items-center gap-1.5 rounded px-1.5 hover:bg-hover hover:text-text"
            >
              <Icon size={13} />
              {label}
            </button>
          ))}
        </div>
      </div>
      <EntryRows connection={connection} />
      {selected && <SelectedEntry entry={selected} connection={connection} />}
      {controls?.send && (
        <Composer connection={connection} isOpen={state === 'Open'} problem={connection.problem} />
      )}
    </section>
  );
}

/**
 * Memoized, so that arriving messages, which render the parent, don't render the editor as well.
 * The connection is the same object each time, so whatever may change from outside has to come as
 * a prop of its own, like `isOpen` and `problem`.
 */
const Composer = memo(
  ({ connection, isOpen, problem }: { connection: Connection; isOpen: boolean; problem: string }) => {
    const { CodeEditor } = context.ui.components;
    // The connection's draft is read only when this mounts. Another connection therefore needs a
    // fresh mount, which the `key` on `LateStreamView` brings about.
    const [draft, setDraft] = useState(connection.draft);
    const change = (text: string) => {
      // Kept on the connection too, so that the text is there again when the view is mounted anew.
      connection.draft = text;
      setDraft(text);
    };
    // Called in the capture phase, before the editor gets the key. Enter with Ctrl or Cmd sends
    // and is kept from the editor; Enter alone passes on to it.
    const press = (event: KeyboardEvent) => {
      if (event.key !== 'Enter' || !(event.metaKey || event.ctrlKey)) return;
      event.preventDefault();
      event.stopPropagation();
      void connection.sendDraft();
    };
    return (
      <div className="shrink-0 border-t border-border-subtle p-2">
        {problem && (
          <div role="alert" className="mb-1.5 px-1 text-sm wrap-anywhere text-error">
            {problem}
          </div>
        )}
        <fieldset
          aria-label="Message"
          data-takes-send-key
          onKeyDownCapture={press}
          className={`flex min-w-0 flex-col overflow-hidden rounded-md border border-border bg-code-bg focus-within:border-accent/60 [&_.cm-gutters]:hidden! [&_.cm-line]:pl-2.5! [--cm-whitespace:pre-wrap] ${
            isOpen ? '[&_.cm-scroller]:max-h-[max(7rem,25vh)]!' : '[&_.cm-scroller]:max-h-11!'
          }`}
        >
          {/* As JSON, an empty editor would show braces that aren't sent. */}
          <CodeEditor
            label="Message"
            value={draft}
            lang={/^\s*[{[]/.test(draft) ? 'json' : 'text'}
            onChange={change}
          />
          <button
            type="button"
            // Not `disabled`, which drops the focus when the stream ends.
            aria-disabled={!isOpen}
            onClick={() => isOpen && void connection.sendDraft()}
            className="m-1.5 flex h-7 items-center gap-1.5 self-end rounded bg-button-primary px-3 font-medium text-bg outline-offset-1 hover:bg-button-primary-hover aria-disabled:opacity-50"
          >
            <ArrowUp size={14} />
            Send
          </button>
        </fieldset>
      </div>
    );
  },
);
