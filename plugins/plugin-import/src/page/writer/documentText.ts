import type { BlockNode, DocumentFormat } from '@pelmor/sdk';
import { NO_VALUE, type Point } from '../ImportPlan';
import { withoutHtml } from '../readers/withoutHtml';
import { heading, list, PROSE, paragraph } from './nodes';

/** Text with the mark `source` is written as it stands, and could open a fence or hide the blocks after it. */
function defuse(node: BlockNode): BlockNode {
  const isBlock = node.type === 'codeBlock' && String(node.attrs?.language).trim() === 'pelm';
  return {
    ...node,
    ...(isBlock && { attrs: { ...node.attrs, language: 'text' } }),
    ...(node.marks && { marks: node.marks.filter(({ type }) => type !== 'source') }),
    ...(node.content && { content: node.content.map(defuse) }),
  };
}

/** A description is a stranger's markdown: a `pelm` fence in it stays text, and it has no front matter. */
function readProse(text: string, format: DocumentFormat): BlockNode[] {
  const plain = withoutHtml(text).trim();
  if (/^\p{L}[\p{L}\p{N} ,;'"?()/-]*\.?$/u.test(plain)) return [paragraph(plain)];
  return format
    .read(`\n${plain.replace(/(?<=```|~~~)\s*?pelm(?=\s|$)/g, (word) => word.replace('pelm', 'text'))}`)
    .filter((node) => node.type !== 'paragraph' || node.content?.length)
    .map(defuse);
}

const withProse = (nodes: BlockNode[], format: DocumentFormat): BlockNode[] =>
  nodes.flatMap((node) => {
    if (node.type === PROSE) return readProse(node.text ?? '', format);
    const isList = node.type === 'bulletList' || node.type === 'listItem';
    return isList ? { ...node, content: withProse(node.content ?? [], format) } : node;
  });

export function documentText(path: string, nodes: string, format: DocumentFormat): string {
  const content = withProse(JSON.parse(nodes), format);
  return path.endsWith('.pelm') ? format.write(content) : format.writeMarkdown(content);
}

/** As many places are named beside a point that they share. */
const FEW = 3;

/** What several places share stands once, then each place has what is its own. */
export function reportSections(points: Point[]): [title: string, entries: string[]][] {
  const nameOf = (place: string) => place || 'The collection';
  const places = new Map<string, Set<string>>();
  for (const { place, text, isOwn } of points)
    if (!isOwn) places.set(text, (places.get(text) ?? new Set()).add(nameOf(place)));
  const shared = new Map([...places].filter(([, { size }]) => size > 1));
  const byPlace = new Map<string, string[]>();
  for (const { place, text } of points)
    if (!shared.has(text)) byPlace.set(place, [...(byPlace.get(place) ?? []), text]);
  const inSeveral = [...shared]
    .sort(([, one], [, other]) => other.size - one.size)
    .map(
      ([text, names]) => `${text} (${names.size > FEW ? `${names.size} documents` : [...names].join(', ')})`,
    );
  const own = [...byPlace].sort(([one], [other]) => one.localeCompare(other));
  const sections = own.map(([place, entries]): [string, string[]] => [nameOf(place), entries]);
  return [['In several documents', inSeveral], ...sections];
}

/** A document's path stands as code, since a folder that is named after a host would be a link. */
function sectionHeading(title: string): BlockNode {
  if (!title.endsWith('.pelm')) return heading(2, title);
  return {
    type: 'heading',
    attrs: { level: 2 },
    content: [{ type: 'text', text: title, marks: [{ type: 'code' }] }],
  };
}

/** The editor of `.md` files doesn't wrap. No line begins with a sign that could end its paragraph. */
const inLines = (text: string): string =>
  text.replace(/^(?!#)(\* )?.{91,}$/gm, (line, bullet) =>
    line.replace(/(?=.{89})(.{1,88}) (?=[\p{L}{"(])/gu, `$1\n${bullet ? '  ' : ''}`),
  );

/** In pieces, one for each section, so that a long report needn't be made at once. */
export function* reportTexts(
  name: string,
  points: Point[],
  format: DocumentFormat,
  environment?: string,
): Generator<string> {
  const summary = points.length
    ? 'These points have no counterpart in Pelmor, or need a hand.'
    : 'Everything came along.';
  const advice = points.some(({ text }) => text.startsWith(NO_VALUE))
    ? ' Give variables their values in the Environments tab, or import an environment that has them: drop its file on the explorer, open it there and press "Import". Then delete that copy, since it may hold secrets.'
    : '';
  const choice = environment
    ? [paragraph(`Its variables are in the environment "${environment}". Choose that to send its requests.`)]
    : [];
  yield inLines(
    format.writeMarkdown([heading(1, `Import of ${name}`), ...choice, paragraph(summary + advice)]),
  );
  for (const [title, texts] of reportSections(points)) {
    const entries = texts.map((text) => paragraph(text.replace(/\s+/g, ' ')));
    if (entries.length > 0) yield inLines(format.writeMarkdown([sectionHeading(title), list(entries)]));
  }
}
