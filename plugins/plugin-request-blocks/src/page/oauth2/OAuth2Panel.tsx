/*
 * Shows the state of an OAuth 2 block's token, with buttons to get, cancel and forget it.
 * `useToken` works out the token's owner from the configuration and the variables and then looks
 * up the token, and `useAlarm` draws again when it ends. An activity, found in a shared store by
 * the block's uid, takes precedence over the token's state. Changes in the advanced settings go
 * through `changedConfig` into the node's attributes.
 */
import { type OAuth2Credentials, readLeniently } from '@pelmor/sdk';
import type { BlockViewProps } from '@pelmor/sdk/ui';
import { ChevronDown, ChevronRight } from 'lucide-react';
import { type ReactNode, useEffect, useReducer, useRef, useState } from 'react';
import { context } from '../pluginContext';
import { AdvancedSettings } from './AdvancedSettings';
import { bridge } from './TokenClient';
import { clearFinished, forgetToken, getToken, type TokenBlock, useActivities } from './tokenActions';
import { isExpiredAt, ownerOf, storedToken, type Token } from './tokens';

/**
 * The height of the folded panel: the row's minimum of 39px and the border of 1px above it. It has
 * to change together with the `min-h` below.
 */
export const OAUTH2_PANEL_HEIGHT = 40;

/** The block's `oauth2Config` with a change; keys that we don't know stay. */
export function changedConfig({ node }: BlockViewProps, change: object): { oauth2Config: object } {
  // A stored value that is text or null adds no keys, so the result then holds the change alone.
  const stored = readLeniently(node.attrs.oauth2Config);
  return { oauth2Config: { ...(typeof stored === 'object' && stored), ...change } };
}

function describeToken(token: Token | undefined): string {
  if (!token) return 'No token';
  // Null has to be caught before `new Date`, which would read it as a time in 1970.
  if (token.expires_at === null) return 'Valid, with no end given';
  if (isExpiredAt(token, Date.now())) return 'Expired';
  const end = new Date(token.expires_at);
  // The date is left out when the token ends today by local time, as in `Valid until 14:05`.
  const day = end.toDateString() === new Date().toDateString() ? '' : `${end.toLocaleDateString()} `;
  return `Valid until ${day}${end.toTimeString().slice(0, 5)}`;
}

/** Draws again when the time has come. */
function useAlarm(time: number | null | undefined): void {
  const [, ring] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    // The effect has no dependencies, so each draw sets the next timer: an end three hours away is
    // reached in steps of a minute at most. The extra millisecond puts the last draw behind the
    // end. No time, or one that has passed, sets no timer and ends the chain.
    if (!time || time <= Date.now()) return undefined;
    // A timer stands still while the machine sleeps.
    const timer = setTimeout(ring, Math.min(time - Date.now() + 1, 60_000));
    return () => clearTimeout(timer);
  });
}

/** The token that the block sends, and whose it is; nothing until it is known. */
function useToken(config: OAuth2Credentials, filePath = '', runtimeVariables?: Record<string, unknown>) {
  const [found, setFound] = useState<{ owner?: string; token?: Token }>({});
  const active = context.helpers.useActiveEnvironment();
  // Compared as text, because a new object with the same content would otherwise start the lookup
  // again.
  const settings = JSON.stringify(config);
  // The document has the variables of the active environment, too.
  useEffect(() => {
    // Lookups can overlap when the inputs change quickly. The cleanup lowers this flag, so that an
    // older answer can't replace a newer one.
    let isCurrent = true;
    const { env, variables } = bridge();
    void Promise.all([env.forRequest(filePath), active && variables.read(null)]).then(
      async ([environment, global]) => {
        // The token is stored by owner, so the owner must be known first. Without an active
        // environment `global` is just the falsy `active`, and no second set of variables was
        // read.
        const owner = await ownerOf(config, { environment, runtimeVariables }, global);
        const token = storedToken(config.variablePrefix, owner, runtimeVariables, global);
        if (isCurrent) setFound({ owner, token });
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [settings, filePath, runtimeVariables, active]);
  return found;
}

/** The token's state with its buttons, and the folded settings. */
export function OAuth2Panel({
  config,
  ...properties
}: BlockViewProps & { config: OAuth2Credentials }): ReactNode {
  const { editor, node, updateAttributes } = properties;
  const { Action, isReadOnly } = context.blocks;
  const { data: variables, refetch } = context.helpers.useRuntimeVariables();
  const uid = String(node.attrs.uid);
  const activity = useActivities((activities) => activities[uid]);
  const [isOpen, setOpen] = useState(false);
  const filePath = editor.storage.source ?? undefined;
  const { owner, token } = useToken(config, filePath, variables);
  useAlarm(token?.expires_at);
  // The access token seen at the last draw. When it changes, the message of a finished activity no
  // longer fits, and clearing it lets the token's state show again. The first token that is found
  // after mounting counts as a change, too, because the lookup starts with none.
  const shownToken = useRef(token?.access_token);
  useEffect(() => {
    if (shownToken.current !== token?.access_token) clearFinished(uid);
    shownToken.current = token?.access_token;
  });

  const block: TokenBlock = { uid, config, filePath, refresh: refetch };
  // An activity's text comes first. Otherwise the place stays blank until the variables and the
  // owner are known, so that `No token` doesn't flash up during the lookup.
  const text = activity?.text ?? (variables && owner ? describeToken(token) : '');
  // Worked out at each draw and not stored, which is why the alarm has nothing to do but draw
  // again.
  const isValid = !activity && token && !isExpiredAt(token, Date.now());
  const color = activity?.isProblem ? 'text-error' : isValid ? 'text-success' : '';
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  return (
    <div className="border-t border-border text-ui text-text-muted">
      <div className="flex min-h-[39px] flex-wrap items-center gap-x-2 gap-y-1 px-3 py-1.5 whitespace-nowrap">
        <Action
          className="h-6 border border-border px-2 text-text"
          onClick={() => (activity?.cancel ? activity.cancel() : void getToken(block))}
        >
          {activity?.cancel ? 'Cancel' : 'Get token'}
        </Action>
        <span
          role="status"
          className={`min-w-28 flex-1 wrap-anywhere whitespace-normal select-text ${color}`}
        >
          {text}
        </span>
        {owner && token && !activity?.cancel && (
          <Action
            onClick={({ currentTarget }) => {
              // This button goes, and would take the focus with it.
              if (currentTarget.matches(':focus'))
                currentTarget.parentElement?.querySelector('button')?.focus();
              void forgetToken(block, owner);
            }}
          >
            Forget token
          </Action>
        )}
        <Action aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          <Chevron size={12} />
          Advanced
        </Action>
      </div>
      {isOpen && (
        <AdvancedSettings
          config={config}
          readOnly={isReadOnly(properties)}
          onChange={(change) => updateAttributes(changedConfig(properties, change))}
        />
      )}
    </div>
  );
}
