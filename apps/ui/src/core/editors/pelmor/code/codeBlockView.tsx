import type { CodeEditorProps } from '@pelmor/sdk/ui';
import type { ReactNode } from 'react';
import { RequestBlockHeader } from '../blocks/RequestBlockHeader';
import { type BlockBody, type BlockViewProps, blockView } from '../views/blockView';
import { BlockCode } from './BlockCode';

const LANGUAGES: Record<string, string> = {
  plaintext: 'Plain Text',
  javascript: 'JavaScript',
  typescript: 'TypeScript',
  json: 'JSON',
  html: 'HTML',
  css: 'CSS',
  python: 'Python',
  java: 'Java',
  cpp: 'C++',
  c: 'C',
  csharp: 'C#',
  php: 'PHP',
  ruby: 'Ruby',
  go: 'Go',
  rust: 'Rust',
  sql: 'SQL',
  shell: 'Shell',
  bash: 'Bash',
  yaml: 'YAML',
  markdown: 'Markdown',
  xml: 'XML',
};

const languageOf = ({ attrs }: BlockViewProps['node']) => String(attrs.language || 'plaintext');

function Header({ editor, node, updateAttributes }: BlockViewProps): ReactNode {
  const language = languageOf(node);
  // A fence may name any language.
  const choices = Object.entries({
    ...LANGUAGES,
    ...(!Object.hasOwn(LANGUAGES, language) && { [language]: language }),
  });
  const select = (
    <select
      aria-label="Language"
      className="field-sizing-content h-6 max-w-40 rounded bg-block-header-bg px-1 enabled:hover:bg-hover enabled:hover:text-text disabled:appearance-none"
      value={language}
      disabled={!editor.isEditable}
      onChange={({ target }) => updateAttributes({ language: target.value })}
    >
      {choices.map(([value, label]) => (
        <option key={value} value={value} className="bg-panel text-text">
          {label}
        </option>
      ))}
    </select>
  );
  return <RequestBlockHeader title="CODE BLOCK" actions={select} />;
}

function createBody({ editor, node, getPos }: BlockViewProps): BlockBody {
  const propertiesOf = (shown: typeof node): CodeEditorProps => ({
    tiptapProps: { editor, node: shown, getPos },
    lang: languageOf(shown),
  });
  const code = new BlockCode({ ...propertiesOf(node), autofocus: !node.attrs.body });
  return {
    dom: code.dom,
    near: () => code.ensure(),
    update: (changed) => code.update(propertiesOf(changed)),
    destroy: () => code.destroy(),
  };
}

export const codeBlockView = blockView({ Header, createBody, className: 'code-block-view' });
