import { LanguageDescription, type LanguageSupport } from '@codemirror/language';
import { languages } from '@codemirror/language-data';

/** Names of the language table, by file extension. */
const NAMES: Record<string, string> = {
  js: 'JSX',
  jsx: 'JSX',
  ts: 'TSX',
  tsx: 'TSX',
  json: 'JSON',
  html: 'HTML',
  htm: 'HTML',
  css: 'CSS',
  py: 'Python',
  java: 'Java',
  c: 'C++',
  cpp: 'C++',
  cc: 'C++',
  cxx: 'C++',
  rs: 'Rust',
  sql: 'SQL',
  xml: 'XML',
  yml: 'YAML',
  yaml: 'YAML',
  sh: 'Shell',
  bash: 'Shell',
};

const FENCE_WORDS: Record<string, string> = {
  ...NAMES,
  javascript: 'JSX',
  typescript: 'TSX',
  python: 'Python',
  rust: 'Rust',
  shell: 'Shell',
  // The blocks of our own documents.
  pelm: 'YAML',
};
delete FENCE_WORDS.htm;

const named = (name: string | undefined): LanguageDescription | null =>
  name ? LanguageDescription.matchLanguageName(languages, name, false) : null;

/** The language of a fenced block, by what stands behind its opening fence. */
export const languageFromFenceInfo = (info: string): LanguageDescription | null =>
  named(FENCE_WORDS[info.trim().split(/\s/)[0]?.toLowerCase() ?? '']);

async function loadMarkdown(): Promise<LanguageSupport> {
  const [{ markdown, markdownLanguage }, { yamlFrontmatter }] = await Promise.all([
    import('@codemirror/lang-markdown'),
    import('@codemirror/lang-yaml'),
  ]);
  return yamlFrontmatter({
    content: markdown({ base: markdownLanguage, codeLanguages: languageFromFenceInfo }),
  });
}

const markdown = LanguageDescription.of({ name: 'Markdown', load: loadMarkdown });

export const extensionOf = (path: string): string => path.slice(path.lastIndexOf('.') + 1).toLowerCase();

/** A file's language, or null for plain text. */
export function languageForFile(path: string): LanguageDescription | null {
  const extension = extensionOf(path);
  return ['md', 'markdown', 'pelm'].includes(extension) ? markdown : named(NAMES[extension]);
}

/** The language of a block, by any name that the table knows it by. */
export function languageByName(name: string): LanguageDescription | null {
  if (['md', 'markdown'].includes(name.toLowerCase())) return markdown;
  return languageFromFenceInfo(name) ?? named(name);
}
