import { Node } from '@tiptap/core';
import { type ReactNodeViewProps, ReactNodeViewRenderer } from '@tiptap/react';
import type { ComponentType } from 'react';
import { BodyPart } from './BodyPart';
import { RequestHeadersPart, ResponseHeadersPart, SecurityPart } from './HeaderParts';
import { AssertionsPart, CapturesPart, ScriptResultsPart } from './ResultParts';

/** None is written into the page's HTML: they hold credentials, and would be copied with a selection. */
const attributesOf = (defaults: Record<string, unknown>) =>
  Object.fromEntries(
    Object.entries(defaults).map(([name, value]) => [name, { default: value, rendered: false }]),
  );

const responseDoc = Node.create({
  name: 'response-doc',
  group: 'block',
  content: '(responsePart | block)*',
  selectable: false,
  isolating: true,
  addAttributes: () =>
    attributesOf({
      statusCode: null,
      statusMessage: null,
      elapsedTime: null,
      url: null,
      problem: null,
      protocol: null,
      wsId: null,
      grpcId: null,
      sectionIndex: null,
      sectionColorIndex: null,
      sectionLabel: null,
      openNodes: ['response-body'],
      activeNode: null,
    }),
  renderHTML: () => ['div', { 'data-type': 'response-doc' }, 0],
  // Without a view of its own, folding one child would draw all of them anew.
  addNodeView: () => () => {
    const dom = document.createElement('div');
    dom.dataset.type = 'response-doc';
    return { dom, contentDOM: dom, update: ({ type }) => type.name === 'response-doc' };
  },
});

/** A child of `response-doc`. The editor leaves all its events and selections to it. */
export const responsePart = (
  name: string,
  defaults: Record<string, unknown>,
  View: ComponentType<ReactNodeViewProps>,
) =>
  Node.create({
    name,
    group: 'responsePart',
    atom: true,
    selectable: false,
    addAttributes: () => attributesOf(defaults),
    renderHTML: () => ['div', { 'data-type': name }],
    addNodeView: () => ReactNodeViewRenderer(View, { stopEvent: () => true, ignoreMutation: () => true }),
  });

export const responseNodes = [
  responseDoc,
  responsePart(
    'response-body',
    { bodyId: null, contentType: null, size: 0, fileName: 'response', problem: null },
    BodyPart,
  ),
  responsePart('response-headers', { headers: [] }, ResponseHeadersPart),
  responsePart(
    'request-headers',
    { headers: [], body: null, bodyContentType: null, masked: null },
    RequestHeadersPart,
  ),
  responsePart(
    'request-headers-security',
    { method: null, url: '', maskedUrl: null, httpVersion: null, tlsInfo: null, proxy: null },
    SecurityPart,
  ),
  responsePart('assertion-results', { entries: [] }, AssertionsPart),
  responsePart('script-assertion-results', { entries: [] }, ScriptResultsPart),
  responsePart('capture-results', { entries: [] }, CapturesPart),
];
