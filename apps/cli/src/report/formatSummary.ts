import { formatDuration } from './formatMeasures';
import type { Paint } from './terminalPaint';

export function formatSummary(passed: number, failed: number, durationMs: number, paint: Paint): string[] {
  const total = passed + failed;
  const rule = paint.dim('─'.repeat(64));
  const counts = [
    `${total} request${total === 1 ? '' : 's'}`,
    paint.count(passed, 'green', 'passed'),
    paint.count(failed, 'red', 'failed'),
    paint.dim(`${formatDuration(durationMs)} total`),
  ];
  return ['', rule, `  Summary  ${counts.join('  ·  ')}`, rule, ''];
}
