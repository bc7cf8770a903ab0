/*
 * Downloads the plugin registry as parsed JSON and falls back to a second address when the first
 * one fails. The exported function keeps one promise while a fetch runs. Activity headers go only
 * to the first address, and the day is recorded in the settings only after that address has
 * answered with a document that parses.
 */
import { serverAddresses } from '@pelmor/contract';
import { buildActivityHeaders, utcDate } from '../../activity/activityHeaders';
import { getInstallCode } from '../../activity/installCode';
import { userAgent } from '../../activity/userAgent';
import { getUserSettings, updateUserSettings } from '../../settings/userSettings';

export const NO_CACHE = { 'Cache-Control': 'no-cache', Pragma: 'no-cache' };

async function fetchDocument(address: string, activity: Record<string, string> = {}): Promise<unknown> {
  const { fetchHttps, HttpStatusError } = await import('@pelmor/engine/node/download');
  const headers = { 'User-Agent': userAgent(':'), ...NO_CACHE, ...activity };
  const body = await fetchHttps(address, { headers, redirects: 1, idleMs: 10_000 }).catch((failure) => {
    // Only a status failure is reworded to its bare number; timeouts and connection errors pass on
    // unchanged.
    throw failure instanceof HttpStatusError ? new Error(`HTTP ${failure.status}`) : failure;
  });
  return JSON.parse(body.toString());
}

async function fetchRegistryWithActivity(): Promise<unknown> {
  const { registry, registryCopy } = serverAddresses();
  if (!registry) return undefined;
  const now = new Date();
  const { activity } = getUserSettings();
  const headers = buildActivityHeaders(activity, now);
  // The presence of this header decides two things: whether an install code is asked for, and
  // whether `last_active` is written after the fetch.
  const isFirstToday = 'X-Pelmor-Active' in headers;
  const installCode = isFirstToday && activity?.install_code !== false && (await getInstallCode());
  if (installCode) headers['X-Pelmor-Install'] = installCode;
  try {
    const document = await fetchDocument(registry, headers);
    // Uses the same `now` as the headers, so a fetch that runs past midnight records the day it
    // began. A failed write is swallowed, or it would land in the catch below and fetch the copy
    // although the document is already here.
    if (isFirstToday) await updateUserSettings({ activity: { last_active: utcDate(now) } }).catch(() => {});
    return document;
  } catch (failure) {
    if (!registryCopy) throw failure;
    return fetchDocument(registryCopy);
  }
}

let pending: Promise<unknown> | undefined;

/** The registry's document, or nothing in a build without a registry. Concurrent callers share one request. */
export function fetchPluginRegistry(): Promise<unknown> {
  // Cleared after a failure too; otherwise every later call would get the same rejection.
  pending ??= fetchRegistryWithActivity().finally(() => {
    pending = undefined;
  });
  return pending;
}
