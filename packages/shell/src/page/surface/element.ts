/**
 * Makes page elements without parsing markup: strings among the children become text. `element`
 * assigns DOM properties, so names are `className` or `ariaLabel` and handlers are functions,
 * while `icon` sets attributes.
 */
type Properties<Name extends keyof HTMLElementTagNameMap> = Partial<
  Omit<HTMLElementTagNameMap[Name], 'style' | 'children'>
>;

export function element<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  properties: Properties<Name> = {},
  ...children: (Node | string)[]
): HTMLElementTagNameMap[Name] {
  const made = Object.assign(document.createElement(name), properties);
  made.append(...children);
  return made;
}

/** A line drawing of 16 by 16 units in the colour of its text. */
export function icon(path: string): SVGSVGElement {
  const make = (name: string, attributes: Record<string, string>) => {
    // Without the SVG namespace the browser would make unknown HTML elements and draw nothing.
    const made = document.createElementNS('http://www.w3.org/2000/svg', name);
    for (const [attribute, value] of Object.entries(attributes)) made.setAttribute(attribute, value);
    return made;
  };
  const drawing = make('svg', { viewBox: '0 0 16 16', 'aria-hidden': 'true' }) as SVGSVGElement;
  drawing.append(make('path', { d: path }));
  return drawing;
}
