import { format } from 'jsonc-parser';

export interface JsonPlaceholder {
  /** The quoted text that stands for the template, quotes included. */
  placeholder: string;
  template: string;
}

function uniqueTemplatePrefix(text: string): string {
  let prefix = '__pelmor_template_';
  while (text.includes(prefix)) prefix = `_${prefix}`;
  return prefix;
}

/** The end of the string or comment that starts at a place; the place itself when none does. */
function skipJsonStringOrComment(text: string, at: number): number {
  if (text[at] === '"') {
    let end = at + 1;
    while (end < text.length && text[end] !== '"') end += text[end] === '\\' ? 2 : 1;
    return Math.min(end + 1, text.length);
  }
  if (text.startsWith('//', at)) {
    const end = text.indexOf('\n', at);
    return end < 0 ? text.length : end;
  }
  if (!text.startsWith('/*', at)) return at;
  const end = text.indexOf('*/', at + 2);
  return end < 0 ? text.length : end + 2;
}

/** Puts a JSON string in the place of every `{{name}}` that stands outside strings and comments. */
export function maskJsonTemplates(text: string): { masked: string; placeholders: JsonPlaceholder[] } {
  const prefix = uniqueTemplatePrefix(text);
  const lastEnd = text.lastIndexOf('}}');
  const placeholders: JsonPlaceholder[] = [];
  let masked = '';
  let copied = 0;
  let at = 0;
  while (at + 2 <= lastEnd) {
    if (!text.startsWith('{{', at)) {
      at = Math.max(skipJsonStringOrComment(text, at), at + 1);
      continue;
    }
    const end = text.indexOf('}}', at + 2) + 2;
    const placeholder = `"${prefix}${placeholders.length}__"`;
    placeholders.push({ placeholder, template: text.slice(at, end) });
    masked += text.slice(copied, at) + placeholder;
    copied = end;
    at = end;
  }
  return { masked: masked + text.slice(copied), placeholders };
}

export function restoreJsonTemplates(text: string, placeholders: readonly JsonPlaceholder[]): string {
  const templates = new Map(placeholders.map(({ placeholder, template }) => [placeholder, template]));
  return text.replace(/"_+pelmor_template_\d+__"/g, (found) => templates.get(found) ?? found);
}

/** Indents JSON that may hold comments and `{{name}}`. Only white space changes, also in broken JSON. */
export function formatJsonWithTemplates(text: string): string {
  const { masked, placeholders } = maskJsonTemplates(text);
  // The library's `applyEdits` copies the whole text for every edit.
  let formatted = '';
  let copied = 0;
  for (const edit of format(masked, undefined, { insertSpaces: true, tabSize: 2 })) {
    // A template that isn't closed is no object in an object.
    if (masked.startsWith('{{', edit.offset - 1)) continue;
    formatted += masked.slice(copied, edit.offset) + edit.content;
    copied = edit.offset + edit.length;
  }
  return restoreJsonTemplates(formatted + masked.slice(copied), placeholders);
}
