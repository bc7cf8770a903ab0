import type { ProxyEntry, UserSettings } from '@pelmor/contract';
import { shell } from '../shell';

type StoredProxy = ProxyEntry & { protected_password?: string };

const withProxies = async (
  settings: UserSettings,
  change: (proxy: StoredProxy) => Promise<StoredProxy>,
): Promise<UserSettings> => {
  if (!Array.isArray(settings.proxy?.proxies)) return settings;
  return {
    ...settings,
    proxy: { ...settings.proxy, proxies: await Promise.all(settings.proxy.proxies.map(change)) },
  };
};

/** The settings as they may stand in a file: passwords only in their protected form. */
export const protectPasswords = (settings: UserSettings): Promise<UserSettings> =>
  withProxies(settings, async ({ password, ...proxy }) =>
    password ? { ...proxy, protected_password: await shell.secrets.protect(password) } : proxy,
  );

export const revealPasswords = (settings: UserSettings): Promise<UserSettings> =>
  withProxies(settings, async ({ protected_password, ...proxy }) => {
    if (proxy.password || !protected_password) return proxy;
    const password = await shell.secrets.reveal(protected_password);
    return password === null ? proxy : { ...proxy, password };
  });
