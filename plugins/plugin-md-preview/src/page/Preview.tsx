import {
  type ComponentType,
  lazy,
  memo,
  type ReactNode,
  Suspense,
  startTransition,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import type { Options } from 'react-markdown';
import { GROUP_SIZE, groupParts, type ShownPart } from './groupParts';
import { markElements } from './markElements';
import { context } from './pluginContext';
import { Picture, ProjectLink, SourceContext } from './projectPlaces';
import { splitMarkdown } from './splitMarkdown';

const DEBOUNCE_MS = 200;

/** The application's one renderer. Loaded when a preview opens. */
const Markdown = lazy(async () => {
  const shared = await window.__pelmor_load_shim__('@/core/elements/Markdown');
  return { default: (shared as { Markdown: ComponentType<Options> }).Markdown };
});

const components = { button: ProjectLink, img: Picture };

const Part = memo(({ id, text }: { id: string; text: string }) => (
  <Markdown components={components} rehypePlugins={[() => markElements(id)]}>
    {text}
  </Markdown>
));

/** Lines are numbered by hand: a new line moves all that follows, and React would parse each of those parts again. */
function Group({ parts }: { parts: ShownPart[] }): ReactNode {
  const box = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const offsets = new Map(parts.map(({ id, offset }) => [id, offset]));
    for (const { dataset } of box.current?.querySelectorAll<HTMLElement>('[data-part]') ?? [])
      dataset.line = String((offsets.get(dataset.part ?? '') ?? 0) + Number(dataset.partLine));
  }, [parts]);
  return (
    <div ref={box} className={`${context.ui.getPreviewProseClasses()} contain-content`}>
      {parts.map(({ id, text }) => (
        <Part key={id} id={id} text={text} />
      ))}
    </div>
  );
}

const KeptGroup = memo(Group, ({ parts }, other) => {
  const isSame = ({ id, key, offset }: ShownPart, index: number) => {
    const part = other.parts[index];
    return part?.id === id && part.offset === offset && part.key === key;
  };
  return parts.length === other.parts.length && parts.every(isSame);
});

/** Follows the text in the pauses of typing, in a transition that every key interrupts. */
export function Preview({ tab }: { tab: { content?: string | null; source?: string } }): ReactNode {
  const text = tab.content ?? '';
  // The beginning first, so that a long file shows at once.
  const [groups, setGroups] = useState(() => groupParts(splitMarkdown(text).slice(0, GROUP_SIZE)));
  useEffect(() => {
    const timer = setTimeout(() => {
      const parts = splitMarkdown(text);
      startTransition(() => setGroups((before) => groupParts(parts, before)));
    }, DEBOUNCE_MS);
    return () => clearTimeout(timer);
  }, [text]);
  return (
    // The page scrolls the first element that can scroll, which must not be a block of code.
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
    <article aria-label="Preview" tabIndex={0} className="h-full overflow-auto outline-none">
      <div className="mx-auto flex max-w-3xl flex-col gap-2 px-6 py-4 [&_.task-list-item]:list-none [&_table]:block [&_table]:overflow-x-auto">
        {!/\S/.test(text) && <p className="text-text-muted">Nothing to preview.</p>}
        <SourceContext value={tab.source}>
          <Suspense>
            {groups.map(({ id, parts }) => (
              <KeptGroup key={id} parts={parts} />
            ))}
          </Suspense>
        </SourceContext>
      </div>
    </article>
  );
}
