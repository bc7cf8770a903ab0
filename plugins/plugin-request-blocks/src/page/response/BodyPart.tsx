import type { ReactNodeViewProps } from '@tiptap/react';
import {
  type CSSProperties,
  type KeyboardEvent,
  type PointerEvent,
  type ReactNode,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { context } from '../pluginContext';
import { useBodyView } from './body/useBodyView';
import { Fold, Note } from './Fold';

const NO_BYTES = new Uint8Array();
const LOWEST = 48;
const STEP = 40;

export function BodyPart(view: ReactNodeViewProps): ReactNode {
  const { bodyId, contentType, size, fileName, problem } = view.node.attrs;
  // The store drops them when the next request starts, and this view stays until that is answered.
  const bytes = useMemo(() => context.response.getBody(bodyId), [bodyId]);
  const { summary, controls, content, hasHeight } = useBodyView(bytes ?? NO_BYTES, contentType, fileName);
  // From the right, and each only where there is room for all of it.
  const marked = (
    <span className="whole-parts flex-row-reverse gap-x-1">
      {problem && <span className="ml-1 font-medium text-error">{problem}</span>}
      {summary.map((part, place) => (
        <span key={part}>
          {part}
          {place > 0 && ' ·'}
        </span>
      ))}
    </span>
  );
  return (
    <Fold view={view} title="Body" summary={marked} controls={controls} className="response-body-node">
      {!bytes && size > 0 ? (
        <Note>The body wasn't kept. Send the request again to see it.</Note>
      ) : hasHeight ? (
        <Resizable>{content}</Resizable>
      ) : (
        content
      )}
    </Fold>
  );
}

/** Its lower edge is dragged, or moved with the arrow keys. */
function Resizable({ children }: { children: ReactNode }): ReactNode {
  const { height, setHeight } = context.ui.hooks.useResponseBodyHeight();
  const box = useRef<HTMLDivElement>(null);
  const [shown, setShown] = useState(LOWEST);
  useEffect(() => {
    const observer = new ResizeObserver(([entry]) => setShown(Math.round(entry?.contentRect.height ?? 0)));
    if (box.current) observer.observe(box.current);
    return () => observer.disconnect();
  }, []);
  const resize = (wanted: number) => setHeight(Math.round(Math.max(LOWEST, wanted)));
  const drag = ({ currentTarget, pointerId, clientY }: PointerEvent) => {
    if (currentTarget.hasPointerCapture(pointerId))
      resize(clientY - (box.current?.getBoundingClientRect().top ?? 0));
  };
  const press = (event: KeyboardEvent) => {
    const step = { ArrowUp: -STEP, ArrowDown: STEP }[event.key];
    if (!step) return;
    event.preventDefault();
    resize((height ?? box.current?.offsetHeight ?? 0) + step);
  };
  const dragged =
    height &&
    ({ '--response-body-height': `${height}px`, '--response-editor-height': `${height}px` } as CSSProperties);
  return (
    <div ref={box} className="response-body-editor relative" style={dragged || undefined}>
      {children}
      {/* biome-ignore lint/a11y/useSemanticElements: an `hr` takes the margins and rule of the document's prose. */}
      <div
        role="separator"
        aria-label="Height of the body"
        aria-valuenow={shown}
        aria-valuetext={`${shown} pixels`}
        tabIndex={0}
        onPointerDown={(event) => {
          event.preventDefault();
          event.currentTarget.setPointerCapture(event.pointerId);
        }}
        onPointerMove={drag}
        onKeyDown={press}
        className="absolute inset-x-0 -bottom-[3px] z-10 h-[5px] cursor-row-resize hover:bg-accent/50"
      />
    </div>
  );
}
