import { Agent, type AgentOptions } from 'node:http';
import type { Dispatcher } from './buildDispatcher';

const agents = new Map<string, Promise<Agent>>();

/** The connections to use. Shared ones let TLS sessions and open connections be used again. */
export function agentFor(
  secure: boolean,
  { proxy, verifyCertificates }: Dispatcher,
  isShared = true,
): Promise<Agent> {
  // A plain request is handed to the proxy itself, which needs no tunnel.
  const tunnel = secure ? proxy : undefined;
  if (!isShared) return createAgent(secure, verifyCertificates, tunnel);
  const key = secure ? JSON.stringify([verifyCertificates, tunnel]) : 'plain';
  let agent = agents.get(key);
  if (!agent) {
    agent = createAgent(secure, verifyCertificates, tunnel);
    agents.set(key, agent);
  }
  return agent;
}

async function createAgent(secure: boolean, verify: boolean, tunnel: Dispatcher['proxy']): Promise<Agent> {
  const options: AgentOptions = { keepAlive: true };
  if (!secure) return new Agent(options);
  if (!tunnel) return new (await import('node:https')).Agent({ ...options, rejectUnauthorized: verify });
  return tunnelAgent(tunnel, options);
}

/** Connections through a tunnel that the proxy opens. */
export async function tunnelAgent(
  tunnel: NonNullable<Dispatcher['proxy']>,
  options: AgentOptions = {},
): Promise<Agent> {
  const { HttpsProxyAgent } = await import('https-proxy-agent');
  const host = tunnel.host.includes(':') ? `[${tunnel.host}]` : tunnel.host;
  return new HttpsProxyAgent(`http://${host}:${tunnel.port}`, {
    ...options,
    headers: tunnel.credentials ? { 'Proxy-Authorization': basicCredentials(tunnel.credentials) } : {},
  });
}

export const basicCredentials = (pair: string): string => `Basic ${Buffer.from(pair).toString('base64')}`;
