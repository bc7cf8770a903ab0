import { decoderFor, formatBytes } from '@pelmor/sdk';
import { Copy, Download } from 'lucide-react';
import { type ReactNode, useMemo, useState } from 'react';
import { context } from '../../pluginContext';
import { BarButton, BarIconButton, Note } from '../Fold';
import { type BodyKind, bodyKindOf, mediaTypeOf } from './bodyKindOf';
import { LateTextView } from './LateTextView';
import { frameClasses, ImageView, PdfView } from './MediaViews';

const MEGABYTE = 1024 * 1024;
const LARGEST_TEXT = 200 * MEGABYTE;
/** HTML is parsed in one piece. */
const LARGEST_PREVIEW = 5 * MEGABYTE;

/** The button for the other view of a text. */
const OTHER_VIEWS: Partial<Record<BodyKind, string>> = { json: 'Raw', xml: 'Raw', html: 'Preview' };
const NAMES: Partial<Record<BodyKind, string>> = { json: 'JSON', xml: 'XML', html: 'HTML', pdf: 'PDF' };

/** The pieces of a body's view; whoever shows it puts the first two into a bar. */
export interface BodyView {
  /** Size and type. */
  summary: string[];
  /** The other view, Copy and Save. */
  controls: ReactNode;
  content: ReactNode;
  /** The content takes the height in `--response-body-height`, and at most `--response-editor-height`. */
  hasHeight: boolean;
}

/** Shows any bytes by their type: the body of a response, or a message of a stream. Save writes `saved`. */
export function useBodyView(
  bytes: Uint8Array,
  contentType: string | null,
  fileName: string,
  saved = bytes,
): BodyView {
  const kind = useMemo(() => bodyKindOf(bytes, contentType), [bytes, contentType]);
  /** The bytes that were switched to their other view. */
  const [switched, setSwitched] = useState<WeakRef<Uint8Array>>();
  const isText = ['json', 'xml', 'html', 'text'].includes(kind) && bytes.length <= LARGEST_TEXT;
  const otherView = isText && OTHER_VIEWS[kind];
  const isOther = switched?.deref() === bytes;
  const type = mediaTypeOf(contentType);
  const size = formatBytes(bytes.length);
  if (kind === 'none')
    return { summary: [], controls: null, content: <Note>The response has no body.</Note>, hasHeight: false };

  const save = () => attempt("Couldn't save the body", () => context.response.saveBody(fileName, saved));
  const copy = () =>
    attempt("Couldn't copy the body", async () => {
      await navigator.clipboard.writeText(decoderFor(contentType, bytes).decode(bytes));
      context.ui.showToast('Copied the body', 'success');
    });
  const controls = (
    <>
      {otherView && (
        <BarButton isChosen={isOther} onClick={() => setSwitched(isOther ? undefined : new WeakRef(bytes))}>
          {otherView}
        </BarButton>
      )}
      {isText && <BarIconButton label="Copy" icon={Copy} onClick={copy} />}
      <BarIconButton label="Save" icon={Download} onClick={save} />
    </>
  );
  const view = { summary: [size, NAMES[kind] ?? type].filter(Boolean), controls, hasHeight: true };

  if (kind === 'image') return { ...view, content: <ImageView bytes={bytes} type={type} /> };
  if (kind === 'pdf') return { ...view, content: <PdfView bytes={bytes} /> };
  if (isOther && otherView === 'Preview')
    return { ...view, content: <HtmlPreview bytes={bytes} contentType={contentType} /> };
  if (isText) {
    const language = kind === 'json' ? 'json' : kind === 'text' ? 'text' : 'xml';
    const text = { bytes, contentType, isFormatted: otherView === 'Raw' && !isOther };
    return { ...view, content: <LateTextView {...text} language={language} label="Response body" /> };
  }
  const content = (
    <div className="flex flex-col items-center gap-3 p-6 text-center text-text-muted">
      <span className="wrap-anywhere">
        {type || 'Data of an unknown type'} · {size}
      </span>
      <button
        type="button"
        onClick={save}
        className="h-7 rounded bg-button-secondary px-3 text-button-secondary-fg hover:opacity-85"
      >
        Save…
      </button>
    </div>
  );
  return { ...view, content, hasHeight: false };
}

function HtmlPreview({ bytes, contentType }: { bytes: Uint8Array; contentType: string | null }): ReactNode {
  const { ForeignHtml } = context.ui.components;
  const html = useMemo(
    () => (bytes.length > LARGEST_PREVIEW ? null : decoderFor(contentType, bytes).decode(bytes)),
    [bytes, contentType],
  );
  if (html === null) return <Note>This page is too large for a preview.</Note>;
  return <ForeignHtml html={html} title="Preview of the response" className={frameClasses} />;
}

const attempt = (problem: string, action: () => Promise<unknown>) =>
  action().catch((failure: Error) => context.ui.showToast(`${problem}: ${failure.message}`, 'error'));
