/*
 * Turns a collection into an import plan: folders, documents, proto files, an environment, and the
 * points to report. The constructor of `Planner` does it all in a fixed order: proto files, then
 * the tree of folders and requests, then a pass over the written requests once the variables of
 * the whole tree have been entered. Documents stay arrays of nodes until that pass has inserted
 * its scripts, and only then become JSON. Auth, headers and the redirect setting flow down the
 * tree through `inherit`.
 */
import { type BlockNode, messageOf } from '@pelmor/sdk';
import type { Collection, Folder, Item, SourceRequest } from '../Collection';
import { type ImportPlan, NO_VALUE, REPORT_NAME } from '../ImportPlan';
import { createNamer, plainName, titleOf } from './names';
import { block, fence, heading, list, paragraph, prose } from './nodes';
import { RequestWriter } from './RequestWriter';
import { seemsSecret } from './seemsSecret';
import { type Scope, Variables } from './Variables';

const README = 'README.md';
const PROTOS = 'protos';

type Inherited = Pick<Item, 'auth' | 'headers' | 'followsRedirects'>;

/**
 * An enabled header of the item replaces outer ones of the same name, whatever their case; one
 * that is off replaces nothing. With `Accept: a` outside and `accept: b` here, only `b` is left,
 * but if `b` is off, both stay in the list. Auth comes whole from the nearest level that has it
 * and keeps that level's origin. An own `followsRedirects` of false also wins, since only null and
 * undefined fall through.
 */
function inherit(item: Item, outer: Inherited, origin: string): Inherited {
  const own = (item.headers ?? []).map((row) => ({ ...row, origin }));
  const replaced = new Set(own.flatMap(({ key, isOff }) => (isOff ? [] : key.toLowerCase())));
  return {
    auth: item.auth ? { ...item.auth, origin } : outer.auth,
    followsRedirects: item.followsRedirects ?? outer.followsRedirects,
    headers: [...(outer.headers ?? []).filter(({ key }) => !replaced.has(key.toLowerCase())), ...own],
  };
}

function scriptNodes({ scripts = [] }: Item, { note, noteSecret }: Scope): BlockNode[] {
  // Blank scripts don't count, so an item with nothing else gets neither a heading nor a note.
  const kept = scripts.filter(({ code }) => code.trim());
  if (kept.length === 0) return [];
  note('Its scripts were kept as text. They do not run.');
  if (kept.some(({ code }) => seemsSecret(code))) noteSecret('A script');
  return [
    heading(2, 'Script (not converted)'),
    ...kept.flatMap(({ when, code }) => [paragraph(`${when}:`), fence('javascript', code)]),
  ];
}

function messageNodes({ messages = [] }: SourceRequest, { note, noteSecret }: Scope): BlockNode[] {
  const kept = messages.filter((message) => message.trim());
  if (kept.length === 0) return [];
  note('Its saved messages were kept as text.');
  if (kept.some(seemsSecret)) noteSecret('A message');
  return [heading(2, 'Saved messages'), ...kept.map((message) => fence('text', message))];
}

/** Reading markdown is the slowest step of an import, so only entries with its signs go through it. */
const listNodes = ({ lists = [] }: Item): BlockNode[] =>
  lists
    .filter(({ entries }) => entries.length > 0)
    .flatMap(({ title, entries }) => [
      heading(2, title),
      list(entries.flatMap((entry) => (/[`*<&]|\]\(/.test(entry) ? prose(entry) : paragraph(entry)))),
    ]);

/** Requests that share a name are told apart by their methods. */
function fileNames(items: Folder['items']): string[] {
  // Names are counted as `plainName` returns them, and folders count too, so a request that shares
  // its name with a folder also gets its method.
  const counts = new Map<string, number>();
  const names = items.map(({ name }) => plainName(name));
  for (const name of names) counts.set(name, (counts.get(name) ?? 0) + 1);
  return names.map((name, index) => {
    const item = items[index];
    if (counts.get(name) === 1 || !item || 'items' in item || item.protocol) return name;
    // Two requests called "Users" with the methods `get` and `post` ask for "GET Users" and "POST
    // Users"; an empty method counts as GET. Equal methods still give equal names here, which then
    // go through the namer of `addFolder`.
    const method = item.method.toUpperCase() || 'GET';
    return name.startsWith(`${method} `) ? name : plainName(`${method} ${item.name}`);
  });
}

/** Without positions, which change when a later export has more. */
const originOf = (place: string): string => place.replace(/(?<=^|\/)\d+ /g, '');

class Planner {
  readonly plan: ImportPlan;
  private readonly variables: Variables;
  /**
   * From the path a proto file has in the collection to its new one, which starts with the plan's
   * folder.
   */
  private readonly protoPaths = new Map<string, string>();
  /** Judged at the end: a variable of a later request gives its value, too. */
  private readonly written: { place: string; nodes: BlockNode[]; blocks: BlockNode[] }[] = [];
  /**
   * Holds the same `nodes` arrays as `written`, so a script inserted through one shows up in the
   * other.
   */
  private readonly documents: { path: string; nodes: BlockNode[] }[] = [];

  constructor(
    private readonly collection: Collection,
    existing: string[],
  ) {
    this.variables = new Variables(collection);
    this.plan = {
      name: titleOf(collection.name),
      folder: createNamer(existing)(plainName(collection.name)),
      folders: [],
      documents: [],
      protoFiles: [],
      isEnvironment: collection.isEnvironment === true,
      points: [],
    };
    // Has to come before `addFolder`, because `addRequest` looks up the new paths in `protoPaths`.
    this.addProtoFiles();
    const scope = this.addFolder(collection, '', new Map(), {});
    const environment = this.variables.toAddition(scope);
    this.plan.environment = environment;
    const { points } = this.plan;
    const noValue = (name: string) => `${NO_VALUE} {{${name.slice(0, 60)}}}.`;
    for (const { place, nodes, blocks } of this.written) {
      // Only the blocks of the request itself are searched. A reference in its description, its
      // saved messages or its kept scripts raises no point.
      const text = JSON.stringify(blocks);
      for (const name of this.variables.withoutValue(text)) points.push({ place, text: noValue(name) });
      const body = this.variables.clockScript(text);
      // The last block is found by identity, so `nodes` must hold the very objects of `blocks`.
      // The script lands right behind it, ahead of the lists, messages and scripts kept as text.
      const end = nodes.indexOf(blocks.at(-1) as BlockNode) + 1;
      if (body) nodes.splice(end, 0, block('pre_request_block', { language: 'javascript', body }));
    }
    // Made into text only now, since the loop above still inserts nodes.
    this.plan.documents = this.documents.map(({ path, nodes }) => ({ path, nodes: JSON.stringify(nodes) }));
    if (collection.isEnvironment)
      for (const variable of this.variables.withoutValue(JSON.stringify(environment)))
        points.push({ place: '', variable, text: noValue(variable) });
  }

  private addProtoFiles(): void {
    const { folders, protoFiles, folder } = this.plan;
    const name = createNamer([]);
    for (const [given, text] of this.collection.protoFiles ?? []) {
      const parts = [PROTOS, ...given.split('/').map(plainName)];
      // If `plainName` leaves the parts alone, "a/b.proto" has the parents `protos` and
      // `protos/a`, outermost first. The filter below keeps a folder that several files share from
      // being listed twice.
      const parents = parts.slice(1).map((_, index) => parts.slice(0, index + 1).join('/'));
      folders.push(...parents.filter((parent) => !folders.includes(parent)));
      const path = name(parts.join('/').replace(/\.proto$/, ''), '.proto');
      protoFiles.push({ path, text });
      this.protoPaths.set(given, `${folder}/${path}`);
    }
  }

  private enter(item: Item, place: string, renames: Scope['renames']): Scope {
    // Belongs to this one item: a text raised several times within it is reported once, while
    // another item can report the same text again.
    const noted = new Set<string>();
    const note = (text: string, isOwn = false) => {
      if (!noted.has(text)) this.plan.points.push({ place, text, isOwn });
      noted.add(text);
    };
    const noteSecret = (holder: string) =>
      note(`${holder} seems to hold a secret. Move that to a private variable.`, true);
    for (const text of item.notes ?? []) note(text);
    const scope = { renames, origin: originOf(place), server: '', note, noteSecret };
    return this.variables.enter(item.variables, scope, item === this.collection);
  }

  /**
   * Returns the very array that it stores, because the constructor inserts scripts into it later.
   */
  private addDocument(path: string, item: Item, own: BlockNode[]): BlockNode[] {
    const nodes = [heading(1, titleOf(item.name)), ...prose(item.description), ...own];
    this.documents.push({ path, nodes });
    return nodes;
  }

  /**
   * `place` is empty for the collection and otherwise ends in a slash, so names can be appended
   * directly. A folder gets a README only if it has a description, lists or scripts to show.
   */
  private addFolder(folder: Folder, place: string, renames: Scope['renames'], outer: Inherited): Scope {
    const scope = this.enter(folder, place, renames);
    const inherited = inherit(folder, outer, scope.origin);
    const scripts = scriptNodes(folder, scope);
    const own = [...listNodes(folder), ...scripts];
    if (folder.description?.trim() || own.length > 0) this.addDocument(place + README, folder, own);

    const name = createNamer([README, REPORT_NAME]);
    // Padding keeps the order of the collection when names are sorted as text: with 7 items the
    // first is "01 ", with 120 it is "001 ".
    const digits = Math.max(2, String(folder.items.length).length);
    const names = fileNames(folder.items);
    for (const [index, item] of folder.items.entries()) {
      const position = this.collection.isUnordered ? '' : `${String(index + 1).padStart(digits, '0')} `;
      const path = place + name(position + names[index], 'items' in item ? '' : '.pelm');
      // An item that fails becomes a point of this folder, and its siblings are still imported.
      // What it added to the plan before failing stays there.
      try {
        if ('items' in item) {
          // Listed before its contents are visited, so that a parent precedes its subfolders.
          this.plan.folders.push(path);
          this.addFolder(item, `${path}/`, scope.renames, inherited);
        } else this.addRequest({ ...item, ...inherit(item, inherited, originOf(path)) }, path, scope.renames);
      } catch (failure) {
        scope.note(`"${titleOf(item.name)}" was left out: ${messageOf(failure)}`);
      }
    }
    return scope;
  }

  private addRequest(request: SourceRequest, place: string, renames: Scope['renames']): void {
    const scope = this.enter(request, place, renames);
    // A proto file that came with the collection is referred to by its new path. Any other path
    // stays as the collection gave it.
    const ownProto = request.body?.kind === 'grpc' ? this.protoPaths.get(request.body.protoPath) : undefined;
    const body = ownProto && request.body ? { ...request.body, protoPath: ownProto } : request.body;
    const writer = new RequestWriter({ ...request, body }, this.variables, scope);
    const blocks = writer.write();
    if (!request.url.trim()) scope.note('It has no address.');
    // Read after `write()` has run. The plan itself brings `ownProto`, so that file isn't reported
    // as missing.
    for (const file of writer.files)
      if (file !== ownProto)
        this.plan.points.push({
          place,
          file,
          text: `The file ${file} is missing, or lies outside the project.`,
        });
    const nodes = this.addDocument(place, request, [
      ...blocks,
      ...listNodes(request),
      ...messageNodes(request, scope),
      ...scriptNodes(request, scope),
    ]);
    this.written.push({ place, nodes, blocks });
  }
}

/** The one writer. `existing` are the names in the project's folder. */
export const planImport = (collection: Collection, existing: string[]): ImportPlan =>
  new Planner(collection, existing).plan;
