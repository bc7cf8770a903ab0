import type { ExtensionPermission } from '@pelmor/contract';
import { extensionLogger } from '../../../core/log/Logger';
import type { Unregister } from '../../Registry';
import { usePluginStore } from '../../usePluginStore';

export class PluginPermissionError extends Error {
  override name = 'PluginPermissionError';

  constructor(
    readonly extensionId: string,
    readonly permission: ExtensionPermission,
  ) {
    super(
      `Plugin "${extensionId}" requires the "${permission}" permission. Add "${permission}" to the permissions array in its manifest.json.`,
    );
  }
}

export interface PluginOptions {
  isCore?: boolean;
  permissions?: ExtensionPermission[];
}

/** One load of one plugin: what it may do, and how to take back all that it registered. */
export class PluginScope {
  readonly #registrations = new Set<Unregister>();
  #hasEnded = false;

  constructor(
    readonly id: string,
    readonly options: PluginOptions,
  ) {}

  require(permission: ExtensionPermission): void {
    if (this.options.isCore || this.options.permissions?.includes(permission)) return;
    const refusal = new PluginPermissionError(this.id, permission);
    usePluginStore.getState().addPluginError(this.id, refusal.message, 'permission');
    throw refusal;
  }

  /**
   * Runs a registration and keeps what undoes it. After the end it does nothing: an `onload` that was given up on, or a
   * timer of an unloaded plugin, may still come.
   */
  register(what: string, registration: () => Unregister): Unregister {
    if (this.#hasEnded) return () => {};
    const undo = registration();
    const unregister = () => {
      if (this.#registrations.delete(unregister)) undo();
    };
    this.#registrations.add(unregister);
    extensionLogger.info(`Plugin "${this.id}" registered ${what}`);
    return unregister;
  }

  end(): void {
    this.#hasEnded = true;
    for (const unregister of [...this.#registrations].reverse()) unregister();
  }
}
