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
import { markElements } from './markElements';
import { context } from './pluginContext';
import { Picture, ProjectLink, SourceContext } from './projectPlaces';
import { type MarkdownPart, splitMarkdown } from './splitMarkdown';

const DEBOUNCE_MS = 120;
/** Drawn before the rest, so that a long file shows at once. */
const FIRST_PARTS = 40;

/** The application's one renderer. By its late name, since a bundle that names it plainly loads it at every start. */
const Markdown = lazy(async () => {
  const shared = await window.__pelmor_load_shim__('late-shim:@/core/elements/Markdown');
  return { default: (shared as { Markdown: ComponentType<Options> }).Markdown };
});

const components = { button: ProjectLink, img: Picture };

type ShownPart = MarkdownPart & { id: string };

const Part = memo(({ id, text }: { id: string; text: string }) => (
  <Markdown components={components} rehypePlugins={[() => markElements(id)]}>
    {text}
  </Markdown>
));

let lastId = 0;

/** A part whose text is the same keeps its id, and is then neither parsed nor drawn again. */
function withIds(parts: MarkdownPart[], before: ShownPart[] = []): ShownPart[] {
  const ids = new Map(before.map(({ key, id }) => [key, id]));
  return parts.map((part) => ({ ...part, id: ids.get(part.key) ?? String(++lastId) }));
}

/** By hand: a new line moves all that follows, and React would parse each of those parts again. */
function numberLines(article: HTMLElement, parts: ShownPart[]): void {
  const offsets = new Map(parts.map(({ id, offset }) => [id, offset]));
  for (const { dataset } of article.querySelectorAll<HTMLElement>('[data-part]')) {
    const line = String((offsets.get(dataset.part ?? '') ?? 0) + Number(dataset.partLine));
    if (dataset.line !== line) dataset.line = line;
  }
}

const Article = memo(({ parts }: { parts: ShownPart[] }) => {
  const article = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    if (article.current) numberLines(article.current, parts);
  }, [parts]);
  return (
    <article
      ref={article}
      aria-label="Preview"
      className={`${context.ui.getPreviewProseClasses()} mx-auto max-w-3xl px-6 py-4 [&_.task-list-item]:list-none`}
    >
      {parts.map(({ id, text }) => (
        <Part key={id} id={id} text={text} />
      ))}
    </article>
  );
});

/** Follows the text in the pauses of typing, in a transition that every key interrupts. */
export function Preview({ tab }: { tab: { content?: string | null; source?: string } }): ReactNode {
  const text = tab.content ?? '';
  const [parts, setParts] = useState(() => withIds(splitMarkdown(text).slice(0, FIRST_PARTS)));
  useEffect(() => {
    const timer = setTimeout(() => {
      const split = splitMarkdown(text);
      startTransition(() => setParts((before) => withIds(split, before)));
    }, DEBOUNCE_MS);
    return () => clearTimeout(timer);
  }, [text]);
  if (!text.trim()) return <p className="px-6 py-4 text-text-muted">Nothing to preview.</p>;
  return (
    <SourceContext value={tab.source}>
      <Suspense>
        <Article parts={parts} />
      </Suspense>
    </SourceContext>
  );
}
