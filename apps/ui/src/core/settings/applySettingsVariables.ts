/*
 * Turns the appearance settings and the editor's code block limit into CSS custom properties on
 * the root element. Numbers go into the px strings unchecked, so the settings have to be sanitized
 * before they get here.
 */
import type { UserSettings } from '@pelmor/contract';
import { codeFontStack, fontStack } from './fonts';

/** Brings the settings that only change how things look to the style sheet. */
export function applySettingsVariables({ appearance, editor }: UserSettings): void {
  const { font_size, font_family, ui_font_size, content_width, separator_alignment, code_wrap } = appearance;
  // A content width of 860 becomes '860px' and 0 lifts the limit. Alignment 'left' gives margins
  // '0' and 'auto', 'center' gives 'auto' twice. A limit of 50 lines becomes '1050px'.
  const variables: Record<string, string> = {
    '--font-size-base': `${font_size}px`,
    '--font-size-ui': `${ui_font_size}px`,
    '--font-family-base': fontStack(font_family),
    '--font-family-mono': codeFontStack(font_family),
    '--prose-max-width': content_width === 0 ? '100%' : `${content_width}px`,
    '--content-align-ml': separator_alignment === 'left' ? '0' : 'auto',
    '--content-align-mr': separator_alignment === 'right' ? '0' : 'auto',
    '--separator-alignment': separator_alignment,
    // Empty gives the style sheet's own value back.
    '--cm-whitespace': code_wrap ? 'pre-wrap' : '',
    '--cm-wordbreak': code_wrap ? 'break-word' : '',
    '--cm-wrapwidth': code_wrap ? 'calc(100% - 35px)' : '',
    '--code-block-max-height':
      editor.code_block_max_lines === 0 ? '' : `${editor.code_block_max_lines * 21}px`,
  };
  // Every variable is written on each call, so nothing of the earlier settings stays behind.
  for (const [name, value] of Object.entries(variables)) {
    document.documentElement.style.setProperty(name, value);
  }
}
