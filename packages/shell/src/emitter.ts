/*
 * Wraps a Node EventEmitter so that event names and listener arguments are checked by type.
 * Listeners run synchronously inside emit, in the order they were added, and on returns a function
 * that removes the listener again.
 */
import { EventEmitter } from 'node:events';
import type { Release } from './index';

/** A node emitter that knows its events, and whose subscriptions give back what ends them. */
export class Emitter<Events extends { [Name in keyof Events]: unknown[] }> {
  /**
   * Zero lifts Node's limit, so many subscribers to one event cause no leak warning.
   */
  private readonly emitter = new EventEmitter().setMaxListeners(0);

  on<Name extends keyof Events>(name: Name, listener: (...args: Events[Name]) => void): Release {
    this.emitter.on(name as string, listener as (...args: unknown[]) => void);
    return () => this.off(name, listener);
  }
  off<Name extends keyof Events>(name: Name, listener: (...args: Events[Name]) => void): void {
    this.emitter.off(name as string, listener as (...args: unknown[]) => void);
  }
  emit<Name extends keyof Events>(name: Name, ...args: Events[Name]): void {
    this.emitter.emit(name as string, ...args);
  }
  count(name: keyof Events): number {
    return this.emitter.listenerCount(name as string);
  }
  removeAll(name: keyof Events): void {
    this.emitter.removeAllListeners(name as string);
  }
}
