/*
 * Draws the settings that plugins have registered, one section for each registration, and reads
 * and writes their values over the bridge. A section loads the stored values of its plugin, lays
 * the defaults under them and picks a control by the type of each field. A change shows at once
 * and is then saved; when saving fails, the stored values are read again.
 */
import { messageOf } from '@pelmor/contract';
import type { PluginSettingsField } from '@pelmor/sdk/ui';
import { memo, type ReactNode, useCallback, useEffect, useState } from 'react';
import { type PluginSettingsRegistration, usePluginStore } from '../../plugins/usePluginStore';
import { bridge } from '../bridge';
import { ErrorBoundary } from '../elements/ErrorBoundary';
import { renderStatusIcon } from '../elements/NamedIcon';
import {
  SettingsCaption,
  SettingsCard,
  SettingsError,
  SettingsRow,
  SettingsTextInput,
  ToggleSwitch,
} from './atoms';
import { Choice } from './controls/Choice';

interface FieldProps {
  field: PluginSettingsField;
  value: unknown;
  /** Without a value, the default holds again. */
  onChange: (value: unknown) => void;
}

/**
 * Deleting the last digit reports `undefined`, so the default becomes the value, yet the field
 * stays empty until it loses focus. With a stored 5 and a default of 30, it shows nothing after
 * the deletion and 30 after the blur.
 */
function NumberField({ field: { placeholder, min, max, step }, value, onChange }: FieldProps): ReactNode {
  // Else the default would jump in as soon as the last digit is deleted.
  const [isEmptied, setIsEmptied] = useState(false);
  return (
    <SettingsTextInput
      type="number"
      {...{ placeholder, min, max, step }}
      value={isEmptied ? '' : String(value ?? '')}
      onChange={({ target }) => {
        setIsEmptied(target.value === '');
        // A typed 0 is passed on as a number; just the empty text stands for "no value".
        onChange(target.value === '' ? undefined : target.valueAsNumber);
      }}
      onBlur={() => setIsEmptied(false)}
    />
  );
}

function FieldControl({ field, value, onChange }: FieldProps): ReactNode {
  switch (field.type) {
    case 'toggle':
      // A stored value other than the boolean `true`, such as the text "true", shows as off.
      return <ToggleSwitch checked={value === true} onChange={onChange} />;
    case 'text':
      // An emptied text is passed on as '' and not as `undefined`, so it is stored and wins over
      // the default.
      return (
        <SettingsTextInput
          placeholder={field.placeholder}
          value={String(value ?? '')}
          onChange={({ target }) => onChange(target.value)}
        />
      );
    case 'number':
      return <NumberField field={field} value={value} onChange={onChange} />;
    case 'select':
      // The value is compared as text, and the choice comes back as text too. If it is not among
      // the options, `Choice` adds it as one more.
      return (
        <Choice
          value={String(value ?? '')}
          options={field.options?.map((option) => [option.value, option.label] as const) ?? []}
          onChange={onChange}
        />
      );
    // A field of another type keeps its label and description but gets no control.
    default:
      return null;
  }
}

function PluginSettingsSection({
  section: { pluginId, fields },
}: {
  section: PluginSettingsRegistration;
}): ReactNode {
  // Null until the first read succeeds; meanwhile nothing is drawn.
  const [values, setValues] = useState<Record<string, unknown> | null>(null);
  // With a `key`, the problem belongs to one field and shows below its row. Without one, reading
  // failed and the message replaces the whole section.
  const [problem, setProblem] = useState<{ key?: string; text: string } | null>(null);
  const load = useCallback(
    () =>
      bridge.pluginSettings
        .getAll(pluginId)
        .then(setValues, (failure) =>
          setProblem({ text: `The settings could not be read: ${messageOf(failure)}` }),
        ),
    [pluginId],
  );
  useEffect(() => void load(), [load]);

  const change = async (key: string, value: unknown) => {
    // Shown before it is saved, so that typing doesn't wait for the bridge.
    setValues((before) => ({ ...before, [key]: value }));
    setProblem(null);
    try {
      // `undefined` deletes the entry, so that the field's default takes over again.
      if (value === undefined) await bridge.pluginSettings.delete(pluginId, key);
      else await bridge.pluginSettings.set(pluginId, key, value);
    } catch (failure) {
      setProblem({ key, text: `Not saved: ${messageOf(failure)}` });
      // Brings back what is really stored in place of the unsaved value. A successful read leaves
      // the message standing, since `load` touches `problem` just on failure.
      await load();
    }
  };

  if (problem && problem.key === undefined) return <SettingsError>{problem.text}</SettingsError>;
  return (
    values && (
      <SettingsCard>
        {fields.map((field) => (
          <SettingsRow
            key={field.key}
            title={field.label}
            description={field.description}
            control={
              <FieldControl
                field={field}
                value={values[field.key] ?? field.defaultValue}
                onChange={(value) => change(field.key, value)}
              />
            }
          >
            {problem?.key === field.key && <SettingsError>{problem.text}</SettingsError>}
          </SettingsRow>
        ))}
      </SettingsCard>
    )
  );
}

/** The settings that plugins have registered. */
export const PluginSections = memo(function PluginSections(): ReactNode {
  // A plugin can register several sections, hence both ids in the key. Each has its own boundary,
  // so that an error while one is drawn doesn't take the others along.
  return usePluginStore((store) => store.settingsPageSections).map((section) => (
    <ErrorBoundary key={`${section.pluginId}:${section.id}`}>
      <SettingsCaption>
        {section.icon && renderStatusIcon(section.icon, 13)}
        {section.title}
      </SettingsCaption>
      <PluginSettingsSection section={section} />
    </ErrorBoundary>
  ));
});
