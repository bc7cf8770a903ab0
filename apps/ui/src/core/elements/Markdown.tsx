import type { ComponentProps, ReactNode } from 'react';
import ReactMarkdown, { type ExtraProps, type Options } from 'react-markdown';
import remarkGfm from 'remark-gfm';
import { externalLinkHandler } from './externalLinkHandler';
import { ForeignPicture } from './ForeignPicture';

/** Without an `href`, so that no kind of click or drag can lead the page away. */
export function ExternalLink({ href, title, children }: ComponentProps<'a'> & ExtraProps): ReactNode {
  if (!href) return children;
  return (
    <button
      type="button"
      title={title ?? href}
      className="inline cursor-pointer text-left text-accent select-text hover:underline"
      onClick={externalLinkHandler(href)}
    >
      {children}
    </button>
  );
}

const Picture = ({ src = '', alt, title }: ComponentProps<'img'>) => (
  <ForeignPicture src={src} alt={alt} title={title} referrerPolicy="no-referrer" />
);

/**
 * The one renderer for other people's markdown, with tables and task lists. Raw HTML is shown as text: give it no
 * plugin that parses it. It is large, so import it from lazy screens only, and put `proseClasses` around it.
 */
export function Markdown({ components, ...options }: Omit<Options, 'remarkPlugins'>): ReactNode {
  return (
    <ReactMarkdown
      {...options}
      remarkPlugins={[remarkGfm]}
      components={{ a: ExternalLink, img: Picture, ...components }}
    />
  );
}
