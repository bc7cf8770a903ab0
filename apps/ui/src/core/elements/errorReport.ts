/*
 * Builds a Markdown report from an error and React's component stack, with fixed wording in place
 * of what is missing.
 */
import type { ErrorInfo } from 'react';

const fenced = (text: string) => `\`\`\`\n${text}\n\`\`\``;

/** What "Copy Error" puts on the clipboard. */
export function errorReport(error: Error | null, errorInfo: ErrorInfo | null): string {
  // `||` rather than `??`, so that an empty message or stack gets the fallback, too.
  return [
    '# Error Report',
    `**Error Message:** ${error?.message || 'Unknown error'}`,
    `**Stack Trace:**\n${fenced(error?.stack || 'No stack trace available')}`,
    `**Component Stack:**\n${fenced(errorInfo?.componentStack || 'No component stack available')}`,
    `**User Agent:** ${navigator.userAgent}\n**Timestamp:** ${new Date().toISOString()}`,
  ]
    .join('\n\n')
    .trim();
}
