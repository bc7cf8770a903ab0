import { type HeaderEntry, maskerOf, type RequestMeta } from '@pelmor/sdk';
import type { ReactNodeViewProps } from '@tiptap/react';
import { TriangleAlert } from 'lucide-react';
import { Fragment, type ReactNode, useMemo, useState } from 'react';
import { bodyKindOf } from './body/bodyKindOf';
import type { Language } from './body/colorLines';
import { LateTextView } from './body/LateTextView';
import { BarButton, Fold } from './Fold';

/** A response that was saved in a document may hold anything in its attributes. */
const headersOf = (value: unknown): HeaderEntry[] => (Array.isArray(value) ? value.filter(Boolean) : []);
const linesOf = (headers: HeaderEntry[]) => headers.map(({ key, value }) => `${key}: ${value}`).join('\n');

function Code({
  text,
  language,
  label,
  className,
}: {
  text: string;
  language: Language;
  label: string;
  className: string;
}) {
  const bytes = useMemo(() => new TextEncoder().encode(text), [text]);
  return (
    <div className={className}>
      <LateTextView bytes={bytes} language={language} label={label} />
    </div>
  );
}

/** Credentials show only for the response on which "Show" was pressed. */
function useShowing(
  { node }: ReactNodeViewProps,
  hasCredentials: boolean,
): [isShown: boolean, button: ReactNode] {
  const [shownFor, setShownFor] = useState<unknown>();
  const isShown = shownFor === node;
  return [
    isShown,
    hasCredentials && (
      <BarButton onClick={() => setShownFor(isShown ? null : node)}>{isShown ? 'Hide' : 'Show'}</BarButton>
    ),
  ];
}

export function ResponseHeadersPart(view: ReactNodeViewProps): ReactNode {
  const headers = headersOf(view.node.attrs.headers);
  return (
    <Fold view={view} title="Response Headers" summary={headers.length} className="response-headers-node">
      <Code
        text={linesOf(headers)}
        language="headers"
        label="Response headers"
        className="response-headers-editor"
      />
    </Fold>
  );
}

export function RequestHeadersPart(view: ReactNodeViewProps): ReactNode {
  const { headers, body, bodyContentType, masked } = view.node.attrs;
  const sent = { headers: linesOf(headersOf(headers)), body: String(body ?? '') };
  const { header } = maskerOf();
  const hidden = {
    headers: linesOf(
      headersOf(masked?.headers ?? headers).map(({ key, value }) => ({
        key,
        value: header(String(key), String(value)),
      })),
    ),
    body: String(masked?.body ?? sent.body),
  };
  const [isShown, button] = useShowing(view, hidden.headers !== sent.headers || hidden.body !== sent.body);
  const shown = isShown ? sent : hidden;
  const kind = bodyKindOf(new Uint8Array(1), bodyContentType);
  return (
    <Fold
      view={view}
      title="Request Headers"
      summary={headersOf(headers).length}
      controls={button}
      className="request-headers-node"
    >
      <Code
        text={shown.headers}
        language="headers"
        label="Request headers"
        className="request-headers-editor"
      />
      {shown.body && (
        <>
          <div className="flex h-7 items-center justify-between gap-2 border-y border-border-subtle px-3 text-sm text-text-muted">
            <span className="shrink-0 font-medium">Body sent</span>
            <span className="truncate">{bodyContentType}</span>
          </div>
          <Code
            text={shown.body}
            language={kind === 'json' || kind === 'xml' ? kind : 'text'}
            label="Body sent"
            className="request-body-sent-editor"
          />
        </>
      )}
    </Fold>
  );
}

export function SecurityPart(view: ReactNodeViewProps): ReactNode {
  const { method, url = '', httpVersion, tlsInfo, proxy } = view.node.attrs as Partial<RequestMeta>;
  const maskedUrl: string = view.node.attrs.maskedUrl ?? maskerOf().url(String(url));
  const [isShown, button] = useShowing(view, maskedUrl !== url);
  const isUnverified = tlsInfo && !tlsInfo.isSecure;
  const rows = Object.entries({
    Method: method,
    URL: isShown ? url : maskedUrl,
    'HTTP version': httpVersion,
    Encryption: tlsInfo ? tlsInfo.protocol : url.startsWith('http:') && 'None',
    Cipher: tlsInfo?.cipher,
    Certificate: tlsInfo && (isUnverified ? <span className="text-warning">Not verified</span> : 'Verified'),
    Proxy: proxy && `${proxy.name} (${proxy.host}:${proxy.port})`,
  }).filter(([, value]) => value);
  const summary = (
    <span className="whole-parts before:h-lh before:content-['']">
      {isUnverified && (
        <span className="mr-2 text-warning">
          <TriangleAlert size={12} className="mr-1 inline align-[-1px]" />
          Unverified
        </span>
      )}
      {[httpVersion, tlsInfo?.protocol].filter(Boolean).join(' · ')}
    </span>
  );
  return (
    <Fold
      view={view}
      title="Request and Security"
      summary={summary}
      controls={button}
      className="request-summary-node"
    >
      <dl className="grid grid-cols-[auto_1fr] gap-x-4 gap-y-1 px-3 py-2">
        {rows.map(([name, value]) => (
          <Fragment key={name}>
            <dt className="text-text-muted">{name}</dt>
            <dd className="font-mono wrap-anywhere">{value}</dd>
          </Fragment>
        ))}
      </dl>
    </Fold>
  );
}
