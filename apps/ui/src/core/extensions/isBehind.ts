import type { CoreUpdateInfo, ExtensionRecord } from '@pelmor/contract';

/** Each window keeps its own last check, and another window may have made the update since. */
export const isBehind = ({ version }: ExtensionRecord, info?: CoreUpdateInfo): boolean =>
  info?.hasUpdate === true && info.remoteVersion !== version;
