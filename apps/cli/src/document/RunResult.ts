import type { ReportEntry } from '@pelmor/sdk';

/** What came of one request. A missing field was empty. */
export interface RunResult {
  /** "unknown" when the document itself failed. */
  protocol: string;
  method?: string;
  url: string;
  success: boolean;
  status?: number;
  statusText?: string;
  durationMs: number;
  /** Bytes of the response's body. */
  size?: number;
  body?: string;
  error?: string;
  /** Headers hold live credentials: `maskCredentialHeaders` stands before every way out of the process. */
  /** Headers and query parameters that carry credentials though their names don't say so. */
  credentialNames?: string[];
  /** Values of secret variables that the request was made with. */
  secrets?: string[];
  /** Files from outside the project that were read for it: a stranger's document may have named them. */
  outsideFiles?: string[];
  requestHeaders?: Record<string, string>;
  requestBody?: string;
  responseHeaders?: Record<string, string>;
  reportEntries?: ReportEntry[];
}
