/*
 * Lets plugins supply values for references under a namespace of their own. `register` ties a
 * namespace to one extension, and `resolve` later finds the references in a text, asks the
 * matching providers and collects their answers by full name. Both work on one map, from which a
 * registration leaves singly or with its whole extension.
 */
import { messageOf } from '@pelmor/contract';
import { valueToText } from '../capture/valueToText';
import { referenceNames } from './replaceReferences';

export interface VariableProviderContext {
  projectPath: string;
  activeEnv: string | null;
  /** The variables of the request's environment. */
  env: Readonly<Record<string, unknown>>;
}

/**
 * The result is awaited, so a provider may answer with a value or a promise.
 */
export type ResolveVariable = (key: string, context: VariableProviderContext) => unknown;
export type ProviderLog = (level: 'info' | 'warning', message: string, details?: { error: string }) => void;

interface VariableProvider {
  extensionId: string;
  resolve: ResolveVariable;
}

/** The namespaces that plugins fill: `{{vault.api.key}}` asks the provider of "vault" for "api.key". */
export class VariableProviders {
  readonly #providers = new Map<string, VariableProvider>();

  constructor(private readonly log: ProviderLog = () => {}) {}

  /** Gives back the function that takes this very registration out again. */
  register(extensionId: string, namespace: string, resolve: ResolveVariable): () => void {
    // A dot can't be allowed, because `resolve` takes all before the first dot as the namespace.
    if (!/^[A-Za-z][A-Za-z0-9_-]*$/.test(namespace))
      throw new Error(
        `Invalid variable provider namespace "${namespace}" — use letters, digits, "_" or "-", starting with a letter.`,
      );
    if (namespace === 'process' || namespace === 'env')
      throw new Error(`Variable provider namespace "${namespace}" is reserved by Pelmor.`);
    const holder = this.#providers.get(namespace)?.extensionId;
    // The same extension may register again, which replaces its earlier provider.
    if (holder !== undefined && holder !== extensionId)
      throw new Error(`Variable provider namespace "${namespace}" is already registered by "${holder}".`);

    const provider = { extensionId, resolve };
    this.#providers.set(namespace, provider);
    this.log('info', `[VariableProviders] ${extensionId} registered namespace "${namespace}"`);
    return () => {
      // Compares the object itself, so an old function called after a new registration doesn't
      // remove the newer provider.
      if (this.#providers.get(namespace) === provider) this.#providers.delete(namespace);
    };
  }

  unregisterExtension(extensionId: string): void {
    for (const [namespace, provider] of this.#providers)
      if (provider.extensionId === extensionId) this.#providers.delete(namespace);
  }

  /** The values of the references in a text that the environment doesn't have, by their whole names. */
  async resolve(text: string, context: VariableProviderContext): Promise<Map<string, string>> {
    const values = new Map<string, string>();
    if (this.#providers.size === 0 || !text.includes('{{')) return values;
    const ask = async (name: string) => {
      const dot = name.indexOf('.');
      const provider = this.#providers.get(name.slice(0, dot));
      const key = name.slice(dot + 1);
      // A value in the environment goes before the provider, even null; only undefined leaves the
      // name open.
      const isKnown = Object.hasOwn(context.env, name) && context.env[name] !== undefined;
      // Without a dot, `dot` is -1 and the slice cuts off the last letter, so `vaults` would find
      // the provider of `vault`. The check on `dot` stops that.
      if (dot < 1 || key === '' || !provider || isKnown) return;
      try {
        const value = await provider.resolve(key, context);
        // Undefined and null mean no answer, and the name stays out of the map.
        if (value !== undefined && value !== null) values.set(name, valueToText(value));
      } catch (error) {
        // The failure is logged and ends here, so the other references still get their values.
        const message = messageOf(error);
        this.log('warning', `[VariableProviders] ${provider.extensionId} failed to resolve {{${name}}}`, {
          error: message,
        });
      }
    };
    // The providers are asked side by side, so one slow answer doesn't delay the start of the
    // next.
    await Promise.all(referenceNames(text).map(ask));
    return values;
  }
}
