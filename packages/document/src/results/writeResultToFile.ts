import { type RecordableResult, type RecordOptions, recordResult } from './recordResult';

export interface ResultFiles<Result> {
  readFile(path: string): Promise<string>;
  writeFile(path: string, text: string): Promise<unknown>;
  /** Documents are shared through git, so no credential may get into one. */
  maskCredentialHeaders(result: Result): Result;
}

/** Records a request's result in the document it came from; throws when the document holds no such request. */
export async function writeResultToFile<Result extends RecordableResult>(
  path: string,
  requestUid: string,
  result: Result,
  files: ResultFiles<Result>,
  options: RecordOptions = {},
): Promise<void> {
  const text = await files.readFile(path);
  const written = recordResult(text, requestUid, files.maskCredentialHeaders(result), options);
  if (written === undefined) throw new Error(`No block with uid "${requestUid}" found in ${path}`);
  await files.writeFile(path, written);
}
