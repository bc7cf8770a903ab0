import type { DocumentJson } from '@pelmor/contract';
import { documentJsonToMarkdown, parseMarkdown, typesWithTopLevelUid } from '../index';
import { haveSameContent } from '../markdown/haveSameContent';
import { findBodyStart } from '../text/frontMatter';
import { readMeaning } from './readMeaning';

function firstDifference(one: readonly unknown[], other: readonly unknown[]): string | undefined {
  for (let index = 0; index < Math.max(one.length, other.length); index += 1) {
    const [before, after] = [one[index], other[index]].map((value) => JSON.stringify(value) ?? 'nothing');
    if (before === undefined || after === undefined || before === after) continue;
    let at = 0;
    while (before[at] === after[at]) at += 1;
    const from = Math.max(0, at - 40);
    return `    was ${before.slice(from, at + 80)}\n    now ${after.slice(from, at + 80)}`;
  }
  return undefined;
}

/** The editor gives ids to the blocks at the top, and these decide what is written as a block. */
function withUids(document: DocumentJson): DocumentJson {
  const content = document.content.map((node, index) =>
    typesWithTopLevelUid.has(node.type) ? { ...node, attrs: { uid: `${index}`, ...node.attrs } } : node,
  );
  return { ...document, content };
}

/** Writes a document back and tells what that changed of its content; nothing when all is well. */
export function checkRoundtrip(text: string, write = documentJsonToMarkdown): string | undefined {
  const body = (whole: string) =>
    whole.replaceAll('\r\n', '\n').slice(findBodyStart(whole.replaceAll('\r\n', '\n')));
  const read = parseMarkdown(text);
  for (const document of [read, withUids(read)]) {
    const written = write(document, undefined, { savedText: text });
    // HTML and definitions that became blocks are no longer seen as what they are by other readers of markdown.
    const difference =
      document === read ? firstDifference(readMeaning(body(text)), readMeaning(body(written))) : undefined;
    if (difference) return difference;
    const again = parseMarkdown(written);
    if (!haveSameContent(document.content, again.content)) {
      return firstDifference(document.content, again.content) ?? '    the document reads differently';
    }
    const second = write(again, undefined, { savedText: written });
    if (second !== written) return `${firstDifference([written], [second])}\n    on the second save`;
  }
  return undefined;
}
