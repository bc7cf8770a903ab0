import { type ProxyEntry, type ProxyInfo, settingsTable, type UserSettingsPatch } from '@pelmor/contract';

export type TransportSettings = Pick<UserSettingsPatch, 'requests' | 'proxy'>;

export interface Proxy {
  host: string;
  port: number;
  /** User name and password, joined by a colon. They go to the proxy alone. */
  credentials?: string;
}

/** How a connection to one URL is made. */
export interface Dispatcher {
  /** The longest silence, in milliseconds, before and inside a response; 0 means no limit. */
  timeout: number;
  verifyCertificates: boolean;
  proxy?: Proxy;
}

export interface DispatcherChoice {
  dispatcher: Dispatcher;
  proxyInfo?: ProxyInfo;
}

export function buildDispatcher(settings: TransportSettings, url: string): DispatcherChoice {
  const seconds = settings.requests?.timeout ?? settingsTable.requests.timeout.default;
  const direct: Dispatcher = {
    timeout: seconds > 0 ? seconds * 1000 : 0,
    verifyCertificates: settings.requests?.disable_tls_verification !== true,
  };
  const entry = activeProxy(settings);
  if (!entry || isExcluded(entry, url)) return { dispatcher: direct };
  const { name, host, port } = entry;
  const credentials = entry.auth && entry.username ? `${entry.username}:${entry.password ?? ''}` : undefined;
  return {
    dispatcher: { ...direct, proxy: { host: host.replace(/^\[|\]$/g, ''), port: Number(port), credentials } },
    proxyInfo: { name, host, port },
  };
}

function activeProxy({ proxy }: TransportSettings): ProxyEntry | undefined {
  if (proxy?.enabled !== true || !proxy.activeProxyId) return undefined;
  return proxy.proxies?.find((entry) => entry.id === proxy.activeProxyId);
}

function isExcluded(entry: ProxyEntry, url: string): boolean {
  if (!URL.canParse(url)) return false;
  // Only the names of http and ws addresses come in lower case.
  const hostname = new URL(url).hostname.toLowerCase();
  return (entry.excludedDomains ?? []).some((excluded) => {
    const domain = excluded.toLowerCase();
    return domain.startsWith('*.')
      ? hostname.endsWith(domain.slice(1)) || hostname === domain.slice(2)
      : hostname === domain;
  });
}
