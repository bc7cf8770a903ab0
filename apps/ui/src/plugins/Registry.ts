/** Takes back one registration, and leaves those of other plugins alone. */
export type Unregister = () => void;

/** Values by key. The latest registration of a key holds; taking it back uncovers the one before, or the default. */
export class Registry<Value> {
  readonly #defaults: Map<string, Value>;
  readonly #registered = new Map<string, { value: Value }[]>();

  constructor(defaults: Record<string, Value> = {}) {
    this.#defaults = new Map(Object.entries(defaults));
  }

  /** For the application's own entries, which outlive a reload of the plugins. */
  setDefault(key: string, value: Value): void {
    this.#defaults.set(key, value);
  }

  set(key: string, value: Value): Unregister {
    const entry = { value };
    this.#registered.set(key, [...(this.#registered.get(key) ?? []), entry]);
    return () => {
      const others = this.#registered.get(key)?.filter((other) => other !== entry) ?? [];
      if (others.length > 0) this.#registered.set(key, others);
      else this.#registered.delete(key);
    };
  }

  get(key: string): Value | undefined {
    return this.#registered.get(key)?.at(-1)?.value ?? this.#defaults.get(key);
  }

  /** The defaults first, then the others in the order they came. */
  keys(): string[] {
    return [...new Set([...this.#defaults.keys(), ...this.#registered.keys()])];
  }

  values(): Value[] {
    return this.keys().flatMap((key) => this.get(key) ?? []);
  }
}
