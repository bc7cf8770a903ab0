/*
 * Draws the advanced settings of an OAuth 2 login: two choices, three text fields and a checkbox.
 * Each control reports its one key through `onChange` and shows what comes back in `config`, so
 * the caller owns the values. The text fields alone hold something of their own, a draft that
 * lasts while the user types.
 */
import type { OAuth2Credentials } from '@pelmor/sdk';
import { type ReactNode, useId, useState } from 'react';
import { context } from '../pluginContext';
import { customFields } from './TokenClient';

interface Props {
  config: OAuth2Credentials;
  readOnly: boolean;
  /**
   * Gets only the key that has changed, so the receiver must merge it into the rest of the
   * configuration.
   */
  onChange(change: Partial<OAuth2Credentials>): void;
}

/**
 * In both records the keys are the values that the configuration stores, and the texts are what
 * the list shows.
 */
const places = { header: 'Header', query: 'Query' };
const clientMethods = { client_secret_post: 'In the body', client_secret_basic: 'As Basic header' };

interface TextProps {
  label: string;
  value: string;
  /**
   * The placeholder, seen while the field is empty.
   */
  hint: string;
  readOnly: boolean;
  onChange(text: string): void;
}

function TextSetting({ label, value, hint, readOnly, onChange }: TextProps): ReactNode {
  const id = useId();
  // What is typed shows as typed: an emptied setting is read back as its default.
  const [draft, setDraft] = useState<string>();
  return (
    <>
      <label htmlFor={id}>{label}</label>
      <input
        id={id}
        className="h-6 min-w-0 rounded border border-border bg-editor px-1.5 font-mono text-text placeholder:text-text-muted"
        value={draft ?? value}
        placeholder={hint}
        readOnly={readOnly}
        spellCheck={false}
        onChange={({ target }) => {
          // The draft keeps the raw text while the caller gets it trimmed. Without the draft, a
          // space typed at the end would vanish at once, and two words could hardly be written.
          // Leaving the field drops the draft and shows the configuration's value again.
          setDraft(target.value);
          onChange(target.value.trim());
        }}
        onBlur={() => setDraft(undefined)}
      />
    </>
  );
}

export function AdvancedSettings({ config, readOnly, onChange }: Props): ReactNode {
  const { Select } = context.blocks;
  const choice = (
    label: string,
    name: 'addTokenTo' | 'clientAuthMethod',
    options: Record<string, string>,
  ) => (
    <>
      <span>{label}</span>
      <span className="text-text">
        <Select
          {...{ label, options, readOnly }}
          value={config[name]}
          onChange={(value) => onChange({ [name]: value })}
        />
      </span>
    </>
  );
  const text = (label: string, name: keyof OAuth2Credentials, value: string, hint: string) => (
    <TextSetting {...{ label, value, hint, readOnly }} onChange={(typed) => onChange({ [name]: typed })} />
  );
  const { customParams } = config;
  // Text is shown as it was written, and a record is turned into the same form first. Only the
  // characters that have a meaning in that form are encoded: `{ a: 'x&y' }` reads `a=x%26y`, while
  // the braces of a `{{variable}}` stay legible. An edit reports text, so a record becomes text
  // with the first change.
  const custom =
    typeof customParams === 'string'
      ? customParams
      : customFields(config)
          .map((field) => field.map((part) => part.replace(/[%&+=]/g, encodeURIComponent)).join('='))
          .join('&');
  return (
    <div className="grid grid-cols-[auto_minmax(0,1fr)] items-center gap-x-4 gap-y-1.5 px-3 pb-3">
      {choice('Add token to', 'addTokenTo', places)}
      {text('Header prefix', 'headerPrefix', config.headerPrefix, "the token's type")}
      {choice('Client credentials', 'clientAuthMethod', clientMethods)}
      {text('Custom parameters', 'customParams', custom, 'audience=api&prompt=login')}
      {text('Variable prefix', 'variablePrefix', config.variablePrefix, 'oauth2')}
      <label className="col-span-2 flex items-center gap-2">
        <input
          type="checkbox"
          className="accent-accent"
          checked={config.autoRefresh}
          disabled={readOnly}
          onChange={({ target }) => onChange({ autoRefresh: target.checked })}
        />
        Renew an expired token before sending
      </label>
    </div>
  );
}
