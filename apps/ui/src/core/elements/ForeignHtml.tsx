import { type ReactNode, useMemo } from 'react';

const POLICY = "default-src 'none'; style-src 'unsafe-inline'; img-src data:";
/** What could connect somewhere in spite of the policy, or bring in links of its own. */
const REMOVED = 'script, link, base, meta[http-equiv], iframe, frame, object, embed, template, set, animate';

/** A sandbox lets a clicked link load into the frame, so links lose their addresses. */
function confine(html: string): string {
  const page = new DOMParser().parseFromString(html, 'text/html');
  // Through the prototypes: the page's own elements can take the place of the document's members by their names.
  const all = (selector: string) => Document.prototype.querySelectorAll.call(page, selector);
  for (const element of all(REMOVED)) element.remove();
  for (const link of all('a, area'))
    for (const name of link.getAttributeNames())
      if (name.endsWith('href')) link.setAttribute(name, 'about:srcdoc#');
  return `<!doctype html><meta http-equiv="Content-Security-Policy" content="${POLICY}">${all(':root')[0]?.outerHTML}`;
}

/** The one way to show somebody else's HTML: a script in the page would hold the bridge. */
export function ForeignHtml({
  html,
  title,
  className,
}: {
  html: string;
  title: string;
  className?: string;
}): ReactNode {
  const confined = useMemo(() => confine(html), [html]);
  return (
    <iframe
      sandbox=""
      srcDoc={confined}
      title={title}
      className={className}
      style={{ background: 'white', colorScheme: 'light' }}
    />
  );
}
