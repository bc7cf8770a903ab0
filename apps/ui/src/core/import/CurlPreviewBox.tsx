/*
 * Shows what importing a curl command would create: the request, its target file, and the
 * variables that take over its host and secrets. The parsed preview comes from the caller, and the
 * variable names from `planImportedVariables` for the target environment. The checkbox writes
 * straight to the import dialog's store, so the choice is shared with other users of that store.
 * `ImportBox` is the titled frame, which the import dialog also uses on its own.
 */
import { Lock, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { HttpMethod } from '../elements/HttpMethod';
import type { RequestPreview } from './parseCurlPreview';
import { planImportedVariables } from './planImportedVariables';
import { useImportDialogStore } from './useImportDialogStore';
import { resolveImportTargetEnvironment } from './writeImportedVariables';

export function ImportBox({ title, children }: { title: string; children: ReactNode }): ReactNode {
  // The title serves twice, as the visible heading and as the accessible name of the section.
  return (
    <section
      aria-label={title}
      className="flex flex-col gap-2 rounded-md border border-border p-3 wrap-anywhere"
    >
      <h3 className="text-xs font-semibold tracking-[.06em] text-text-muted uppercase">{title}</h3>
      {children}
    </section>
  );
}

/**
 * Expects at least one name, since an empty list would still read as one secret; the caller checks
 * for that. One name gives "a secret. It'll", two give "2 secrets. They'll".
 */
function secretsNote(names: string[]): string {
  const found = names.length > 1 ? `${names.length} secrets. They'll` : "a secret. It'll";
  // The outer braces are literal: `token` becomes {{token}}, and several references are joined
  // with commas.
  const references = names.map((name) => `{{${name}}}`).join(', ');
  return `We found ${found} be moved to env-private.yaml as ${references}, which is git-ignored, so it never lands in a commit.`;
}

export function CurlPreviewBox({ preview }: { preview: RequestPreview }): ReactNode {
  const movesValues = useImportDialogStore((store) => store.movesValues);
  const { method, origin, path, title, chips, notes, host } = preview;
  // Only the names and the environment label are used here. The secrets themselves never reach the
  // text.
  const { baseUrlVar, envLabel, secretVars } = planImportedVariables(
    preview,
    resolveImportTargetEnvironment(),
  );
  // Chips and notes serve as their own React keys, so each text must occur once within its list.
  // The note on secrets appears only while the checkbox is ticked, because only then are values
  // moved.
  return (
    <ImportBox title="Will create">
      <p className="flex flex-wrap gap-x-2 font-mono">
        <HttpMethod method={method} />
        <span className="line-clamp-3">
          <span className="text-text-muted">{origin}</span>
          {path}
        </span>
        <span>→ {title}.pelm</span>
      </p>
      {chips.length > 0 && (
        <ul className="flex flex-wrap gap-1">
          {chips.map((chip) => (
            <li key={chip} className="rounded-[3px] border border-border px-1.5 text-sm text-text-muted">
              {chip}
            </li>
          ))}
        </ul>
      )}
      <label className="flex items-start gap-2">
        <input
          type="checkbox"
          className="mt-0.5 accent-accent"
          checked={movesValues}
          onChange={({ target }) => useImportDialogStore.setState({ movesValues: target.checked })}
        />
        {`Host ${host} becomes {{${baseUrlVar}}} in env-public.yaml (${envLabel} environment).`}
      </label>
      {movesValues && secretVars.length > 0 && (
        <p className="flex gap-2 text-sm text-text-muted">
          <Lock size={13} className="mt-0.5 shrink-0" />
          {secretsNote(secretVars.map(({ name }) => name))}
        </p>
      )}
      {notes.map((note) => (
        <p key={note} className="flex gap-2 text-sm text-warning">
          <TriangleAlert size={13} className="mt-0.5 shrink-0" />
          {note}
        </p>
      ))}
    </ImportBox>
  );
}
