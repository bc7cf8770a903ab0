/*
 * Defines the block that shows a recorded response: one line with the outcome, which opens into
 * the recorded headers and bodies. What it shows comes from the node's attributes, and the only
 * state of its own is whether it is open. The keys of `texts` serve twice, as declared attributes
 * and as the sections of the open card, so a new section needs just an entry there.
 */
import { formatBytes, valueToText } from '@pelmor/sdk';
import type { BlockDefinition, BlockKit, BlockViewProps } from '@pelmor/sdk/ui';
import { ChevronDown, ChevronRight } from 'lucide-react';
import { type ReactNode, useState } from 'react';

/**
 * The keys are attribute names, the values their titles. The sections stand in the order of this
 * record.
 */
const texts = {
  error: 'Error',
  body: 'Body',
  responseHeaders: 'Response Headers',
  requestHeaders: 'Request Headers',
  requestBody: 'Request Body',
};
/**
 * The attributes that get no section of their own. With the keys of `texts` they make up all that
 * the node declares.
 */
const facts = [
  'requestUid',
  'capturedAt',
  'success',
  'status',
  'statusText',
  'durationMs',
  'size',
  'truncated',
];

function asLines(value: unknown): string {
  // Only a record becomes lines: `{ Accept: 'a', Host: 'b' }` gives `Accept: a` and `Host: b`.
  // Text, null and arrays are converted whole.
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return valueToText(value);
  return Object.entries(value)
    .map(([name, text]) => `${name}: ${valueToText(text)}`)
    .join('\n');
}

function dotColor(status: number, success: unknown): string {
  // An assertion may have failed in spite of the status.
  if (success === false) return 'bg-error';
  if (status >= 200 && status < 300) return 'bg-success';
  // So 204 gives `bg-success`, 304 `bg-warning` and 404 `bg-error`. A status of null arrives as 0
  // and a missing one as NaN; both fail each comparison and end as an error.
  return status > 0 && status < 400 ? 'bg-warning' : 'bg-error';
}

function Card({ node: { attrs } }: BlockViewProps): ReactNode {
  const [isOpen, setOpen] = useState(false);
  const { status, statusText, success, durationMs, size, capturedAt, truncated } = attrs;
  // `new Date(null)` would be a day in 1970. NaN makes an invalid date instead, which the check
  // below shows as nothing.
  const time = new Date(capturedAt ?? Number.NaN);
  // A measure that isn't a number becomes `false` and is filtered out before the join, so no
  // separator is left over. A duration of 0 stays, as `0ms` is a text that isn't empty.
  const measures = [
    typeof durationMs === 'number' && `${durationMs}ms`,
    typeof size === 'number' && formatBytes(size),
  ];
  // Null and empty text get no section. An empty record counts as present and shows its title
  // above an empty box.
  const parts = Object.entries(texts).filter(([name]) => attrs[name]);
  return (
    <div className="text-ui">
      <button
        type="button"
        aria-expanded={isOpen}
        className="flex h-8 w-full items-center gap-2 px-3 whitespace-nowrap -outline-offset-1 hover:bg-hover"
        onClick={() => setOpen(!isOpen)}
      >
        {isOpen ? <ChevronDown size={14} /> : <ChevronRight size={14} />}
        <span className={`size-2 shrink-0 rounded-full ${dotColor(Number(status), success)}`} />
        <span className="font-semibold">{status ? `${status} ${statusText ?? ''}` : 'Failed'}</span>
        <span className="text-sm text-text-muted">{measures.filter(Boolean).join(' · ')}</span>
        <span className="ml-auto truncate text-xs text-text-muted">
          {!Number.isNaN(time.getTime()) && time.toLocaleString()}
        </span>
      </button>
      {isOpen &&
        parts.map(([name, title]) => (
          <section
            key={name}
            // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, and its text is selected apart from the document's
            tabIndex={0}
            aria-label={title}
            className="border-t border-border-subtle -outline-offset-1"
          >
            <div className="px-3 text-sm/7 text-text-muted">
              {title}
              {name === 'body' && truncated && ' (only its beginning was recorded)'}
            </div>
            <pre className="max-h-80 overflow-auto bg-code-bg px-3 py-1.5 font-mono whitespace-pre-wrap select-text">
              {asLines(attrs[name])}
            </pre>
          </section>
        ))}
    </div>
  );
}

/** A result that an agent has written into the document. */
export const recordedResponseBlock = (kit: BlockKit): BlockDefinition => ({
  node: kit.node({
    name: 'response',
    attributes: Object.fromEntries([...facts, ...Object.keys(texts)].map((name) => [name, null])),
    Body: Card,
    bodyHeight: 32,
  }),
  label: 'Recorded Response',
  singleton: false,
  icon: 'MessageSquareReply',
  outline: { getPreview: ({ status }) => String(status ?? 'Failed') },
  help: {
    text: [
      "What a request answered when an agent ran it. Sending doesn't change it; the next record of that request replaces it.",
    ],
    example: '201 Created   142ms · 353 B',
  },
});
