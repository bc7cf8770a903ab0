import type { EnvVariables } from '@pelmor/contract';
import { referenceNames, valueToText } from '@pelmor/engine';
import { appLogger, messageOf } from '../log/appLogger';

export interface VariableContext {
  projectPath: string;
  activeEnv: string | null;
  /** The variables that apply to the request. */
  env: EnvVariables;
}

/** Gives the value of `{{namespace.key}}`, or nothing. */
export type ResolveVariable = (key: string, context: VariableContext) => unknown;

interface VariableProvider {
  extensionId: string;
  resolve: ResolveVariable;
}

const providers = new Map<string, VariableProvider>();
const RESERVED = ['process', 'env'];

/** Gives back what takes this very registration away again. */
export function registerVariableProvider(
  extensionId: string,
  namespace: string,
  resolve: ResolveVariable,
): () => void {
  if (!/^[A-Za-z][A-Za-z0-9_-]*$/.test(namespace)) {
    throw new Error(
      `Invalid variable provider namespace "${namespace}" — use letters, digits, "_" or "-", starting with a letter.`,
    );
  }
  if (RESERVED.includes(namespace)) {
    throw new Error(`Variable provider namespace "${namespace}" is reserved by Pelmor.`);
  }
  const holder = providers.get(namespace)?.extensionId;
  if (holder !== undefined && holder !== extensionId) {
    throw new Error(`Variable provider namespace "${namespace}" is already registered by "${holder}".`);
  }
  const provider = { extensionId, resolve };
  providers.set(namespace, provider);
  appLogger.info('plugin', `[VariableProviders] ${extensionId} registered namespace "${namespace}"`);
  return () => {
    if (providers.get(namespace) === provider) providers.delete(namespace);
  };
}

export function unregisterVariableProviders(extensionId: string): void {
  for (const [namespace, provider] of providers) {
    if (provider.extensionId === extensionId) providers.delete(namespace);
  }
}

/** The values that plugins have for the references of a text, by the references' whole names. */
export async function resolveProviderVariables(
  text: string,
  context: VariableContext,
): Promise<Map<string, string>> {
  const values = new Map<string, string>();
  if (providers.size === 0 || !text.includes('{{')) return values;
  await Promise.all(
    referenceNames(text).map(async (name) => {
      const [, namespace = '', key = ''] = /^([^.]+)\.(.+)$/s.exec(name) ?? [];
      const provider = providers.get(namespace);
      if (!provider || (Object.hasOwn(context.env, name) && context.env[name] !== undefined)) return;
      try {
        const value = await provider.resolve(key, context);
        if (value !== null && value !== undefined) values.set(name, valueToText(value));
      } catch (failure) {
        const message = `[VariableProviders] ${provider.extensionId} failed to resolve {{${name}}}`;
        appLogger.warn('plugin', message, { error: messageOf(failure) });
      }
    }),
  );
  return values;
}
