import type { ReactNode } from 'react';

/** A command breaks between its words or after a slash, not after a hyphen. */
export const CommandText = ({ command }: { command: string }): ReactNode =>
  command.split(/(?<=[ /])/).map((part, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the parts of one text
    <span key={index} className="inline-block max-w-full whitespace-pre-wrap">
      {part}
    </span>
  ));
