import {
  type ComponentProps,
  createContext,
  type MouseEvent,
  type ReactNode,
  useContext,
  useEffect,
  useState,
} from 'react';
import { isExternal } from './markElements';
import { context } from './pluginContext';

/** The path of the file that is shown. */
export const SourceContext = createContext<string | undefined>(undefined);

function decode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** From the file's folder; from the project's when it starts with a slash. It may lead out of the project. */
async function pathOf(address: string, source: string | undefined): Promise<string> {
  const path = decode(address.replace(/[?#].*/, ''));
  const start = source && !path.startsWith('/') ? `${source}/..` : await context.project.getActiveProject();
  return (start && (await window.bridge?.utils.pathJoin(start, path))) ?? '';
}

const readInProject = (path: string) => window.bridge?.files.readBlob(path, true);

const slugOf = (heading: string) =>
  heading
    .trim()
    .toLowerCase()
    .replace(/[^\p{L}\p{N} _-]/gu, '')
    .replaceAll(' ', '-');

function scrollToAnchor(link: Element, anchor: string): void {
  const places = link.closest('article')?.querySelectorAll('h1, h2, h3, h4, h5, h6, [id]') ?? [];
  const counts = new Map<string, number>();
  const nameOf = ({ id, textContent }: Element) => {
    const name = id || slugOf(textContent ?? '');
    const earlier = counts.get(name) ?? 0;
    counts.set(name, earlier + 1);
    // Tables of contents number the headings of one name: usage, usage-1.
    return earlier ? `${name}-${earlier}` : name;
  };
  [...places].find((place) => nameOf(place) === anchor)?.scrollIntoView();
}

async function openFile(address: string, source: string | undefined): Promise<void> {
  const path = await pathOf(address, source);
  if ((await readInProject(path))?.exists) await context.project.openFile(path, true);
  else context.ui.showToast(`"${decode(address)}" is no file of this project.`, 'warning');
}

export function ProjectLink({ id, value, children }: ComponentProps<'button'>): ReactNode {
  const source = useContext(SourceContext);
  const address = String(value ?? '');
  const follow = ({ currentTarget }: MouseEvent) => {
    if (address.startsWith('#')) scrollToAnchor(currentTarget, decode(address.slice(1)).toLowerCase());
    else openFile(address, source).catch(({ message }: Error) => context.ui.showToast(message, 'error'));
  };
  return (
    <button
      type="button"
      id={id}
      title={decode(address)}
      onClick={follow}
      className="inline cursor-pointer text-left text-accent select-text hover:underline"
    >
      {children}
    </button>
  );
}

/** One that can't be shown leaves its description. */
export function Picture({ src = '', alt, title }: ComponentProps<'img'>): ReactNode {
  const source = useContext(SourceContext);
  const [fromFile, setFromFile] = useState<string>();
  useEffect(() => {
    if (!src || isExternal(src)) return;
    let isCurrent = true;
    pathOf(src, source)
      .then(readInProject)
      .catch(() => null)
      .then((file) => isCurrent && setFromFile(file?.dataUrl));
    return () => {
      isCurrent = false;
    };
  }, [src, source]);
  const address = src.startsWith('https://') ? src : fromFile;
  if (!address)
    return (
      <span title={src} className="text-text-muted">
        {alt || src}
      </span>
    );
  const { ForeignPicture } = context.ui.components;
  return <ForeignPicture src={address} alt={alt} title={title} referrerPolicy="no-referrer" />;
}
