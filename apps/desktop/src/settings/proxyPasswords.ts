import type { ProxyEntry, UserSettingsPatch } from '@pelmor/contract';
import { shell } from '../shell';

type StoredProxy = ProxyEntry & { protected_password?: string };

const withProxies = async (
  settings: UserSettingsPatch,
  change: (proxy: StoredProxy) => Promise<StoredProxy>,
): Promise<UserSettingsPatch> => {
  if (!Array.isArray(settings.proxy?.proxies)) return settings;
  // A file that was edited by hand may hold anything.
  const proxies = settings.proxy.proxies.filter((proxy) => typeof proxy === 'object' && proxy !== null);
  return { ...settings, proxy: { ...settings.proxy, proxies: await Promise.all(proxies.map(change)) } };
};

/** The settings as they may stand in a file: passwords only in their protected form. */
export const protectPasswords = (settings: UserSettingsPatch): Promise<UserSettingsPatch> =>
  withProxies(settings, async ({ password, protected_password, ...proxy }) => {
    const hidden = password ? await shell.secrets.protect(String(password)) : undefined;
    // A password that could not be read stays until another one, or none, is typed.
    const kept = password === undefined ? protected_password : hidden;
    return kept ? { ...proxy, protected_password: kept } : proxy;
  });

export const revealPasswords = (settings: UserSettingsPatch): Promise<UserSettingsPatch> =>
  withProxies(settings, async ({ protected_password, ...proxy }) => {
    // One that was written into the file by hand may be a number.
    if (proxy.password) return { ...proxy, password: String(proxy.password) };
    if (!protected_password) return proxy;
    const password = await shell.secrets.reveal(String(protected_password));
    // The keyring may be locked now, and open at the next start.
    return password === null ? { ...proxy, protected_password } : { ...proxy, password };
  });
