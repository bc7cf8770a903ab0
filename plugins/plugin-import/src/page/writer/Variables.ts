import { type EnvAddition, fitsCell, isSecretName, referenceNames } from '@pelmor/sdk';
import type { Collection, Environment, Folder, Row, SourceRequest } from '../Collection';
import { lookUp, variableName } from '../readers/values';
import { environmentName, freeName, titleOf } from './names';
import { adviceFor, clocks, fakerName, madeUpBy } from './templateTags';

/** One place in the collection: what its variables are called here, and where its notes go. */
export interface Scope {
  renames: ReadonlyMap<string, string>;
  /** The path of names to where a text stands. */
  origin: string;
  /** The server that the text goes to, if the document names it. Others come from the environment that has the secrets. */
  server: string;
  note(text: string): void;
  noteSecret(holder: string): void;
}

const plainReference = (name: string) =>
  name
    .trim()
    .replace(/^(_\.|process\.env\.)/, '')
    .replace(/^_\[(["'])(.*?)\1\]/, '$2');

const allEnvironments = (environments: Environment[] = []): Environment[] =>
  environments.flatMap((environment) => [environment, ...allEnvironments(environment.children)]);

const allRows = ({ items, variables = [] }: Partial<Folder>): Row[] => [
  ...variables,
  ...(items ?? []).flatMap((item) => allRows(item)),
];

const allRequests = ({ items }: Folder): SourceRequest[] =>
  items.flatMap((item) => ('items' in item ? allRequests(item) : item));

/** Six digits that are the same for the same text. */
const digitsOf = (text: string): string =>
  [...text]
    .reduce((sum, letter) => (sum * 31 + (letter.codePointAt(0) ?? 0)) % 0x1000000, 7)
    .toString(16)
    .padStart(6, '0');

/** The variables of one import: the source's own, and those that are made for its secrets. */
export class Variables {
  /** Of the collection's environment. */
  private readonly own = new Map<string, Row>();
  private readonly inEnvironments: Set<string>;
  private readonly newNames = new Set<string>();
  /** By server, wanted name and value. */
  private readonly made = new Map<string, string>();
  private readonly usedInValues: Set<string>;
  /** The source's names of secrets, and of what is made of them. */
  private readonly secrets: Set<string>;
  /** What stands for a tag without a counterpart, by the tag's text. */
  private readonly unconverted = new Map<string, string>();
  /** The variables that hold times, by the code that sets them. */
  private readonly clocks = new Map<string, string>();
  /** All that the environments give a variable. */
  private readonly environmentValues = new Map<string, string>();
  private readonly titles: Map<string | undefined, string>;
  private readonly title: string;

  constructor(private readonly collection: Collection) {
    const shared = allEnvironments(collection.environments).flatMap(({ variables }) => variables);
    const namesIn = (value: unknown) => referenceNames(JSON.stringify(value)).map(plainReference);
    this.inEnvironments = new Set(shared.flatMap(({ key, isOff }) => (isOff ? [] : key)));
    this.usedInValues = new Set(namesIn([shared, collection.variables]));
    const rows = [...shared, ...allRows(collection)].filter(({ isOff }) => !isOff);
    this.secrets = new Set(rows.flatMap(({ key, isSecret }) => (isSecret || isSecretName(key) ? key : [])));
    const users = new Map<string, string[]>();
    for (const { key, value } of rows)
      for (const name of namesIn(value)) {
        const keys = users.get(name) ?? [];
        keys.push(key);
        users.set(name, keys);
      }
    for (const name of this.secrets) for (const user of users.get(name) ?? []) this.secrets.add(user);
    this.title = variableName(titleOf(collection.name), 20);
    this.titles = new Map(allRequests(collection).map(({ id, name }) => [id, titleOf(name)]));
  }

  /**
   * A later export has the same name for the same thing, so that its requests can be sent with this one's environment.
   * No other may have it, not even in a collection with the same name: its value would be sent to the wrong server.
   */
  private makeUpName(wanted: string, { server, origin }: Pick<Scope, 'server' | 'origin'>): string {
    const digits = digitsOf([this.collection.name, server, origin].join('\n'));
    const whole = `${this.title}_${digits}_${wanted}`;
    const name = freeName(whole, '_', (other) => this.newNames.has(other));
    this.newNames.add(name);
    return name;
  }

  /** Adds the variables of the collection, a folder or a request, and gives the scope inside it. */
  enter(rows: Row[] = [], outer: Scope, isCollection = false): Scope {
    const renames = new Map(outer.renames);
    const scope = { ...outer, renames };
    const added = switchedOn(rows, outer).map((row) => {
      const { key } = row;
      const value = this.translate(row.value, scope);
      const clashes =
        this.inEnvironments.has(key) || (this.own.has(key) && this.own.get(key)?.value !== value);
      const isSecret = row.isSecret || isSecretName(key);
      // An environment can't override a folder's: with that of another import, its secret would be sent.
      const isWritten = isSecret && /\S/.test(value) && !value.includes('{{') && !this.usedInValues.has(key);
      let name = key;
      if (!isCollection && isWritten) name = this.nameFor(key, value, scope);
      else if (!isCollection && clashes) name = this.makeUpName(key, scope);
      if (this.secrets.has(key)) this.secrets.add(name);
      renames.set(key, name);
      if (name !== key && this.usedInValues.has(key))
        outer.note(
          `The variable ${key} is called ${name} here. Variables that are made of ${key} don't see it.`,
        );
      this.own.set(name, {
        key: name,
        value,
        isSecret: isSecret || this.own.get(name)?.isSecret,
      });
      return { name, row };
    });
    // Now that all have their names: one may be made of a later one.
    for (const { name, row } of added)
      this.own.set(name, { ...this.own.get(name), key: name, value: this.translate(row.value, scope) });
    return scope;
  }

  /**
   * With the environment of another collection, a server that a document names would get that one's `token`. So there it
   * refers to a name that only this collection's environment has, which leads to `token` there and in the environments below.
   */
  private nameHere(given: string, { renames, server }: Scope): string {
    const key = renames.get(given) ?? given;
    if (!server || !this.secrets.has(key)) return key;
    const value = `{{${key}}}`;
    const name = this.nameFor(given, value, { server, origin: value });
    this.own.set(name, { key: name, value });
    return name;
  }

  /** A text with our references in place of the source's. */
  translate(text: string, scope: Scope): string {
    const { note } = scope;
    const withoutValue = (kind: string, tag: string, rest = '') => {
      const name = this.unconverted.get(tag) ?? this.makeUpName(`unconverted_${kind}`, scope);
      this.unconverted.set(tag, name);
      const reference = `{{${name}}}`;
      note(adviceFor(reference, kind, rest, (id) => this.titles.get(id)));
      return reference;
    };
    const { hasTags } = this.collection;
    const pattern = hasTags ? /\{\{([^{}]+)\}\}|\{%-?\s*(\w*)((?:(?!\{%)[\s\S])*?)%\}/g : /\{\{([^{}]+)\}\}/g;
    return text.replace(pattern, (whole, inner: string | undefined, tag: string, rest: string) => {
      if (inner === undefined)
        return this.madeUp(madeUpBy(tag, rest), scope) ?? withoutValue(tag, whole, rest);
      const name = plainReference(inner);
      if (hasTags && /[|()]/.test(name)) return withoutValue('expression', whole);
      if (!name.startsWith('$')) return `{{${this.nameHere(name, scope)}}}`;
      return this.madeUp(name.slice(1), scope) ?? withoutValue(/\w+/.exec(name)?.[0] ?? '', name);
    });
  }

  private madeUp(name: string, scope: Scope): string | undefined {
    const made = fakerName(name);
    if (made) return `{{$faker.${made}}}`;
    const code = lookUp(clocks, name);
    if (!code) return undefined;
    const variable = this.clocks.get(code) ?? this.makeUpName(name, scope);
    this.clocks.set(code, variable);
    return `{{${variable}}}`;
  }

  /** A made-up name, the same one for the same value. */
  nameFor(wanted: string, value: string, scope: Pick<Scope, 'server' | 'origin'>): string {
    const stem = variableName(wanted, 40);
    const id = `${scope.server} ${stem} ${value}`;
    const name = this.made.get(id) ?? this.makeUpName(stem, scope);
    this.made.set(id, name);
    return name;
  }

  private reference(wanted: string, value: string, scope: Scope, isSecret: boolean): string {
    const key = this.nameFor(wanted, value, scope);
    this.own.set(key, { key, value, isSecret: isSecret || this.own.get(key)?.isSecret });
    return `{{${key}}}`;
  }

  /** Moves a literal credential into a private variable. */
  hide(name: string, value: string, scope: Scope): string {
    const scheme = /^(bearer|basic|token) +/i.exec(value)?.[0] ?? '';
    const credential = value.slice(scheme.length);
    const isLiteral = /[^\s:]/.test(credential.replace(/\{\{[^{}]+\}\}/g, ''));
    return isLiteral ? scheme + this.reference(name, credential, scope, true) : value;
  }

  /** A cell loses the blanks around its text; a variable keeps them. */
  fitCell(name: string, text: string, scope: Scope): string {
    return fitsCell(text) ? text : this.reference(`${name}_text`, text, scope, isSecretName(name));
  }

  /** The names that a text refers to, also through the variables of the collection and its environments. */
  private namesBehind(text: string): Set<string> {
    const names = new Set(referenceNames(text));
    for (const name of names)
      for (const value of [this.own.get(name)?.value, this.environmentValues.get(name)])
        for (const inner of referenceNames(value ?? '')) names.add(inner);
    return names;
  }

  /** Those of them that nothing gives a value. */
  withoutValue(text: string): string[] {
    // An environment alone has no request whose script could set them.
    const clockNames = this.collection.isEnvironment ? [] : this.clocks.values();
    const explained = new Set([...clockNames, ...this.unconverted.values()]);
    return [...this.namesBehind(text)].filter(
      (name) =>
        !this.own.has(name) &&
        !this.inEnvironments.has(name) &&
        !name.startsWith('$faker.') &&
        !explained.has(name),
    );
  }

  /** The script that sets the times which a text refers to, also through variables. */
  clockScript(text: string): string {
    if (this.clocks.size === 0) return '';
    const names = this.namesBehind(text);
    return [...this.clocks]
      .filter(([, name]) => names.has(name))
      .map(([code, name]) => `pelmor.env.set("${name}", ${code});`)
      .join('\n');
  }

  /** Nothing where the source has neither variables nor environments. */
  toAddition(scope: Scope): EnvAddition | undefined {
    const addition = (name: string, rows: Row[], children: Environment[] = []): EnvAddition => {
      const half = (isPrivate: boolean) =>
        Object.fromEntries(
          rows
            .filter(({ isSecret }) => Boolean(isSecret) === isPrivate)
            .map(({ key, value }) => [key, value]),
        );
      return {
        path: [environmentName(name)],
        isNew: true,
        displayName: titleOf(name),
        publicVars: half(false),
        privateVars: half(true),
        children: children.map(({ name, variables, children }) => {
          const rows = switchedOn(variables, scope).map((row) => ({
            ...row,
            value: this.translate(row.value, scope),
            isSecret: row.isSecret || isSecretName(row.key),
          }));
          for (const { key, value } of rows)
            this.environmentValues.set(key, (this.environmentValues.get(key) ?? '') + value);
          return addition(name, rows, children);
        }),
      };
    };
    const { name, environments, isEnvironment } = this.collection;
    const isNeeded = this.own.size > 0 || environments.length > 0 || isEnvironment;
    return isNeeded ? addition(name, [...this.own.values()], environments) : undefined;
  }
}

function switchedOn(rows: Row[], { note }: Scope): Row[] {
  for (const { key, isOff } of rows)
    if (key && isOff) note(`The variable ${key} was switched off, and was left out.`);
  return rows.filter(({ key, isOff }) => key && !isOff);
}
