/*
 * Shows the form for adding a proxy or editing an existing one. The text stays in `form` as
 * strings until submit, which validates it, turns it into an entry with `proxyEntry` and hands
 * that to `saveProxy`. The dialog closes once the save succeeds; after a failure it stays open
 * with the input and the message.
 */
import type { ProxyEntry } from '@pelmor/contract';
import { useMutation } from '@tanstack/react-query';
import { type ComponentProps, type FormEvent, type ReactNode, useId, useState } from 'react';
import { Button } from '../../elements/Button';
import { Dialog, DialogContent, DialogFooter, DialogTitle } from '../../elements/Dialog';
import { SettingsError, SettingsTextInput, ToggleSwitch } from '../atoms';
import { saveProxy } from './proxyActions';
import { type ProxyErrors, type ProxyTextField, proxyEntry, proxyForm, validateProxyForm } from './proxyForm';

export function ProxyDialog({ edited, onClose }: { edited?: ProxyEntry; onClose: () => void }): ReactNode {
  // Filled from `edited` on the first render only, so a later change to the stored entry does not
  // overwrite what is being typed.
  const [form, setForm] = useState(() => proxyForm(edited));
  const [errors, setErrors] = useState<ProxyErrors>({});
  const {
    mutate: save,
    isPending,
    error: failure,
  } = useMutation({ mutationFn: saveProxy, onSuccess: onClose });
  // Prefix that keeps the ids of inputs and error texts unique in the page. `submit` finds an
  // input by the same prefix and its field name.
  const formId = useId();

  const submit = (event: FormEvent) => {
    // Keeps the browser from submitting the form itself and loading a page.
    event.preventDefault();
    const found = validateProxyForm(form);
    setErrors(found);
    // Errors are added in the order in which the fields are shown, so the first key is the topmost
    // wrong field. With a bad host and port, the host gets the focus.
    const [wrong] = Object.keys(found);
    // Pressing Enter again during a save does nothing. An edited proxy keeps its id, which makes
    // `saveProxy` replace it, while a new one gets an id from the current time.
    if (wrong) document.getElementById(`${formId}${wrong}`)?.focus();
    else if (!isPending) save(proxyEntry(edited?.id ?? `proxy-${Date.now()}`, form));
  };
  // Called as a function and not used as a component: a component defined in here would be a new
  // one on each render, and its input would lose the focus at every key.
  const field = (name: ProxyTextField, label: string, properties?: ComponentProps<'input'>) => (
    <div className="flex flex-col gap-1">
      <label htmlFor={`${formId}${name}`} className="text-sm font-medium">
        {label}
      </label>
      <SettingsTextInput
        id={`${formId}${name}`}
        className="w-full"
        aria-invalid={errors[name] !== undefined}
        aria-describedby={errors[name] && `${formId}${name}-error`}
        value={form[name]}
        onChange={({ target }) => {
          setForm({ ...form, [name]: target.value });
          // Clears this field's error while typing; it is checked again at the next submit.
          setErrors({ ...errors, [name]: undefined });
        }}
        {...properties}
      />
      {errors[name] && <SettingsError id={`${formId}${name}-error`}>{errors[name]}</SettingsError>}
    </div>
  );
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent
        className="max-w-sm"
        aria-describedby={undefined}
        // A stray click would drop what was typed.
        onInteractOutside={(event) => event.preventDefault()}
      >
        <DialogTitle>{edited ? 'Edit Proxy' : 'Add Proxy'}</DialogTitle>
        <form noValidate onSubmit={submit} className="flex flex-col gap-3">
          {field('name', 'Name', { placeholder: 'My Proxy' })}
          {field('host', 'Host', { placeholder: 'proxy.example.com' })}
          {field('port', 'Port', { type: 'number', min: 1, max: 65_535 })}
          <div className="flex items-center justify-between text-sm font-medium">
            Authentication
            <ToggleSwitch
              label="Authentication"
              checked={form.auth}
              onChange={(auth) => setForm({ ...form, auth })}
            />
          </div>
          {form.auth && field('username', 'Username')}
          {form.auth && field('password', 'Password', { type: 'password' })}
          {field('excludedDomains', 'Excluded Domains (optional)', {
            placeholder: 'localhost, 127.0.0.1, *.internal',
          })}
          <p className="-mt-2 text-xs text-text-muted">Comma-separated list of domains to bypass proxy</p>
          {failure && <SettingsError>The proxy could not be saved: {failure.message}</SettingsError>}
          <DialogFooter className="mt-1">
            <Button onClick={onClose}>Cancel</Button>
            <Button type="submit" look="primary">
              {edited ? 'Save' : 'Add'}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  );
}
