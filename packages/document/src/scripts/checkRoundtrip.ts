import { documentJsonToMarkdown, parseMarkdown } from '../index';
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

/** Writes a document back and tells what that changed of its content; nothing when all is well. */
export function checkRoundtrip(text: string, write = documentJsonToMarkdown): string | undefined {
  const document = parseMarkdown(text);
  const written = write(document, undefined, { savedText: text });
  const again = parseMarkdown(written);
  const body = (whole: string) =>
    whole.replaceAll('\r\n', '\n').slice(findBodyStart(whole.replaceAll('\r\n', '\n')));
  const difference = firstDifference(readMeaning(body(text)), readMeaning(body(written)));
  if (difference) return difference;
  if (!haveSameContent(document.content, again.content)) {
    return firstDifference(document.content, again.content) ?? '    the document reads differently';
  }
  const second = write(again, undefined, { savedText: written });
  return second === written ? undefined : `${firstDifference([written], [second])}\n    on the second save`;
}
