/*
 * Draws a searchable list of generator names with a sample value for each, from the library object
 * that its caller hands in. The list is made once, and typing only filters it.
 */
import { type ReactNode, useState } from 'react';
import { listFakerNames } from '../shared/listFakerNames';

export function FakerHelp({ faker }: { faker: object }): ReactNode {
  // Kept in state because listing calls the generators: doing so at each key would be slow and
  // would change the examples under the reader's eyes.
  const [names] = useState(() => listFakerNames(faker));
  const [search, setSearch] = useState('');
  // Case and outer blanks don't count, so " FIRSTN" finds `person.firstName`. An empty search is
  // part of every name and shows them all.
  const found = names.filter(({ name }) => name.toLowerCase().includes(search.trim().toLowerCase()));
  return (
    <div className="space-y-3">
      <p>
        Write <code className="font-mono text-sm text-accent">{'{{$faker.person.firstName}}'}</code> in a
        request, a variable or a stream's message. Each reference gets a new value at every send.
      </p>
      <input
        type="search"
        aria-label="Search the names"
        placeholder="Search the names"
        // biome-ignore lint/a11y/noAutofocus: it loads after its dialog has placed the focus
        autoFocus
        className="h-7 w-full rounded border border-border bg-editor px-2 placeholder:text-text-muted"
        value={search}
        onChange={({ target }) => setSearch(target.value)}
      />
      <dl className="grid h-80 max-h-[50vh] grid-cols-2 content-start gap-x-4 overflow-y-auto font-mono text-sm/6">
        {found.map(({ name, example }) => (
          <div key={name} className="contents">
            <dt className="wrap-anywhere select-all">{`{{$faker.${name}}}`}</dt>
            <dd className="truncate text-text-muted">{example}</dd>
          </div>
        ))}
        {found.length === 0 && <p className="font-sans text-text-muted">No name matches.</p>}
      </dl>
    </div>
  );
}
