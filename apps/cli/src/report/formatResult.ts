import { basename } from 'node:path';
import { getHeader, stringifyExactJson, unknownEncoding } from '@pelmor/engine';
import type { ReportEntry } from '@pelmor/sdk';
import type { RunResult } from '../document/RunResult';
import { formatDuration, formatSize } from './formatMeasures';
import { plainText } from './plainText';
import type { Paint } from './terminalPaint';

export interface ReportOptions {
  showReq?: boolean;
  showRes?: boolean;
}

/** One result as the lines of the console report. Credentials must be masked before. */
export function formatResult(
  result: RunResult,
  place: { file: string; number: number; total: number },
  options: ReportOptions,
  paint: Paint,
): string[] {
  const { success, error, reportEntries = [], outsideFiles = [], responseHeaders, body } = result;
  const request = (title: string) => [paint.dim(`       ↳ ${title}:`), ...formatRequest(result, paint)];
  return [
    '',
    `${paint.dim(`[${place.number}/${place.total}]`)} ${paint.strong(plainText(basename(place.file)))}`,
    formatResultLine(result, paint),
    ...(error && !success ? indent(error, 7).map(paint.red) : []),
    ...outsideFiles.flatMap((file) => indent(`file from outside the project: ${file}`, 7)),
    // Without an answer, this is the request as the document has it, which may never have left.
    ...(success ? [] : request(result.status ? 'request sent' : 'request')),
    ...formatAssertions(reportEntries, paint),
    ...readWarnings(reportEntries).flatMap((message) => indent(message, 7)),
    ...(options.showReq && success ? request('request') : []),
    ...(options.showRes
      ? [
          paint.dim('       ↳ response:'),
          ...formatHeaders(responseHeaders, paint),
          ...formatBody(body, paint, unknownEncoding(getHeader(responseHeaders ?? {}, 'Content-Encoding'))),
        ]
      : []),
  ];
}

/** Causes of what fails elsewhere: a later request for want of a value, or the server's check of a signature. */
export const readWarnings = (entries: ReportEntry[] = []): string[] =>
  entries.filter(({ type }) => type === 'capture' || type === 'warning').map(({ message }) => message);

function formatResultLine(result: RunResult, paint: Paint): string {
  const verdict = result.success ? paint.green : paint.red;
  const method = result.method ? `${paint.strong(plainText(result.method).padEnd(6))} ` : ' '.repeat(7);
  const status = [result.status, result.statusText].filter(Boolean).join(' ');
  return [
    `  ${verdict(result.success ? '✓' : '✗')}`,
    `${paint.cyan(result.protocol.toUpperCase().padEnd(4))} ${method}${paint.strong(plainText(result.url) || '—')}`,
    ...(result.status ? [verdict(plainText(status))] : []),
    paint.dim(formatDuration(result.durationMs)),
    ...(result.size ? [paint.dim(formatSize(result.size))] : []),
  ].join('  ');
}

function formatRequest(result: RunResult, paint: Paint): string[] {
  return [
    paint.dim(`           url:    ${plainText(result.url) || '—'}`),
    ...(result.method ? [paint.dim(`           method: ${plainText(result.method)}`)] : []),
    ...formatHeaders(result.requestHeaders, paint),
    ...formatBody(result.requestBody, paint),
  ];
}

function formatHeaders(headers: Record<string, string> | undefined, paint: Paint): string[] {
  const entries = Object.entries(headers ?? {});
  if (entries.length === 0) return [];
  const rows = entries.flatMap(([name, value]) => indent(`${name}: ${value}`, 11));
  return ['         headers:', ...rows].map(paint.dim);
}

function formatBody(body: string | undefined, paint: Paint, packedWith?: string): string[] {
  if (!body) return [];
  const title = packedWith ? `body, packed with "${packedWith}":` : 'body:';
  return [...indent(title, 9), ...indent(body, 11)].map(paint.dim);
}

function indent(text: string, blanks: number): string[] {
  return plainText(text)
    .split('\n')
    .map((line) => ' '.repeat(blanks) + line);
}

function formatAssertions(entries: ReportEntry[], paint: Paint): string[] {
  const assertions = entries.filter((entry) => entry.type === 'assertion');
  if (assertions.length === 0) return [];
  const passed = assertions.filter((assertion) => assertion.passed).length;
  const failed = assertions.length - passed;
  const counts = [paint.count(passed, 'green', 'passed'), ...(failed ? [paint.red(`${failed} failed`)] : [])];
  return [
    `       assertions: ${counts.join(' · ')}`,
    ...assertions.map((assertion) => {
      const mark = assertion.passed ? paint.green('✓') : paint.red('✗');
      const lines = indent(assertion.message, 12).join('\n').trimStart();
      return `         ${mark}  ${lines}${paint.dim(formatDifference(assertion))}`;
    }),
  ];
}

function formatDifference({ passed, actual, expected, operator = '==' }: ReportEntry): string {
  if (passed || actual === undefined || expected === undefined) return '';
  return `  (got ${plainText(stringifyExactJson(actual))}, expected ${operator} ${plainText(stringifyExactJson(expected))})`;
}
