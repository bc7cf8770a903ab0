import { pushed, request } from '../channel';

export type ReleaseChannel = 'stable' | 'early-access';
export type UpdaterState = 'idle' | 'checking' | 'downloading' | 'installing' | 'ready' | 'error';

export interface UpdateProgress {
  status: UpdaterState;
  /** The rest only while downloading. */
  percent?: number;
  bytesPerSecond?: number;
  transferred?: number;
  total?: number;
}

export interface ToastPayload {
  title: string;
  description?: string;
  /** Milliseconds. */
  duration?: number;
}

export const updaterChannels = {
  'app:checkForUpdates':
    request<(channel: ReleaseChannel) => { available: boolean; version?: string; inProgress?: true }>(),
  'app:getUpdateState': request<() => { state: UpdaterState }>(),
  'app:getUpdaterLogPath': request<() => string>(),
  'app:readUpdaterLog': request<() => string>(),
  'update:progress': pushed<[progress: UpdateProgress]>(),
};

export const toastChannels = {
  'toast:show': pushed<[toast: ToastPayload]>(),
  'toast:info': pushed<[toast: ToastPayload]>(),
  'toast:success': pushed<[toast: ToastPayload]>(),
  'toast:warning': pushed<[toast: ToastPayload]>(),
  'toast:error': pushed<[toast: ToastPayload]>(),
  'toast:channelSwitch': pushed<[offer: { version: string; targetChannel: ReleaseChannel }]>(),
};
