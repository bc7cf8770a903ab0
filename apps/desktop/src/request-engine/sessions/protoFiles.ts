/*
 * Loads proto files with protobufjs and offers two things from them: a codec for one method, and a
 * list of the methods of all services with an example message for each. Both go through the same
 * loader, which resolves imports on disk and mends map keys before anything is encoded or decoded.
 * A missing file, import, service or method ends in an error that names it.
 */
import { statSync } from 'node:fs';
import { basename, dirname, resolve } from 'node:path';
import type { GrpcCallType, GrpcMethod } from '@pelmor/contract';
import { readTextSync } from '@pelmor/engine/node';
import protobuf, { type Field, type Method, type NamespaceBase, type Root, type Type } from 'protobufjs';
import descriptor from 'protobufjs/google/protobuf/descriptor.json' with { type: 'json' };
import { checkGrpcMessage } from './checkGrpcMessage';
import { mendMapKeys } from './mendMapKeys';

// The library reads files through this object, so its synchronous loads use the engine's text
// reader.
protobuf.util.fs = { readFileSync: readTextSync };

// Files that declare options import it; the library has the other well-known files built in.
protobuf.common('descriptor', descriptor.nested.google.nested.protobuf.nested);

/** They declare options, which no call needs, and many projects have no copy. */
const OPTION_FILES =
  /^(google\/api\/(annotations|client|field_behavior|http|resource|visibility)|(buf\/)?validate\/validate|gogoproto\/gogo|protoc-gen-(openapiv2|swagger)\/options\/annotations)\.proto$/;

/**
 * 64-bit numbers become texts, since a double is exact only up to 2^53. Bytes become base64, enums
 * their names, and unset fields show their defaults.
 */
const READ_OPTIONS = {
  longs: String,
  enums: String,
  bytes: String,
  defaults: true,
  oneofs: true,
  json: true,
};

/**
 * A missing path gives undefined instead of an exception, and a folder gives false.
 */
const isFile = (path: string) => statSync(path, { throwIfNoEntry: false })?.isFile() === true;

/** Read afresh each time. Not with `load`, which throws an unknown type's error where nobody can catch it. */
function loadProto(path: string): Root {
  if (!isFile(path))
    throw new Error(
      `Proto file not found: "${path}". Check that the file exists and the path in your request is correct.`,
    );
  const root = new protobuf.Root();
  // The first file has no origin and is taken as given; its imports are searched for. A null from
  // the search makes the library skip that import.
  root.resolvePath = (origin, imported) => (origin ? findImport(origin, imported) : imported);
  // Field names stay as the proto file writes them, instead of turning into camel case.
  root.loadSync(path, { keepCase: true });
  mendMapKeys(root);
  return root;
}

/** Beside the file that imports it, or in a folder above: imports are often written from the root of a tree of files. */
function findImport(origin: string, imported: string): string | null {
  // For "/w/a/b/x.proto" importing "a/y.proto" this tries /w/a/b/a/y.proto, /w/a/a/y.proto, then
  // /w/a/y.proto. The loop ends when a folder is its own parent, after the top folder has been
  // tried.
  for (let inside = origin; inside !== dirname(inside); inside = dirname(inside)) {
    const path = resolve(dirname(inside), imported);
    if (isFile(path)) return path;
  }
  // Tested after the search, so a copy that the project does have is used.
  if (OPTION_FILES.test(imported)) return null;
  throw new Error(`The import "${imported}" of ${basename(origin)} wasn't found.`);
}

export interface GrpcMethodCodec {
  path: string;
  /** Throws for a message that doesn't fit the method. */
  serialize(message: object): Buffer;
  deserialize(bytes: Buffer): object;
}

export function loadGrpcMethodCodec(
  protoPath: string,
  { package: packageName, service, method }: Pick<GrpcMethod, 'package' | 'service' | 'method'>,
): GrpcMethodCodec {
  // An empty package drops out, so no stray dot is left. The leading dot in the lookup makes the
  // name count from the root.
  const name = [packageName, service].filter(Boolean).join('.');
  const found = loadProto(protoPath).lookup(`.${name}`);
  if (!(found instanceof protobuf.Service))
    throw new Error(`Service "${name}" not found in proto file: "${protoPath}".`);
  // The empty object lets an unknown method end in the same error as one whose types are
  // unresolved.
  const { resolvedRequestType: request, resolvedResponseType: response } =
    found.methodsArray.find((other) => other.name === method) ?? {};
  if (!request || !response) throw new Error(`Method "${method}" not found in service "${name}".`);
  return {
    path: `/${name}/${method}`,
    serialize(message) {
      // Checks the message as given, before fromObject converts its values.
      checkGrpcMessage(request, message);
      return Buffer.from(request.encode(request.fromObject(message)).finish());
    },
    deserialize: (bytes) => response.toObject(response.decode(bytes), READ_OPTIONS),
  };
}

export function listGrpcMethods(protoPath: string): GrpcMethod[] {
  const methodsIn = (namespace: NamespaceBase): GrpcMethod[] =>
    namespace.nestedArray.flatMap((child) => {
      // A service is itself a namespace in this library, so it has to be recognised first.
      // Messages are namespaces too, and the walk passes through them.
      if (!(child instanceof protobuf.Service))
        return child instanceof protobuf.Namespace ? methodsIn(child) : [];
      // Full names start with a dot, which the request's package doesn't have.
      return child.methodsArray.map((method) => ({
        package: namespace.fullName.slice(1),
        service: child.name,
        method: method.name,
        callType: callTypeOf(method),
        example: JSON.stringify(
          method.resolvedRequestType && exampleOf(method.resolvedRequestType, []),
          null,
          2,
        ),
      }));
    });
  return methodsIn(loadProto(protoPath));
}

function callTypeOf({ requestStream, responseStream }: Method): GrpcCallType {
  if (requestStream) return responseStream ? 'bidirectional_streaming' : 'client_streaming';
  return responseStream ? 'server_streaming' : 'unary';
}

const DEEPEST_EXAMPLE = 3;

/** A message with its fields, and the first member of each oneof. */
function exampleOf(type: Type, around: Type[]): object {
  // Stops at a type that contains itself and at the fourth level: with three types around it, a
  // message is shown as {}.
  if (around.includes(type) || around.length >= DEEPEST_EXAMPLE) return {};
  // A message type recurses with the current type added to those around it, and an enum gives its
  // first name. Numbers of any width give 0.
  const sampleOf = ({ resolvedType, type: name }: Field): unknown => {
    if (resolvedType instanceof protobuf.Type) return exampleOf(resolvedType, [...around, type]);
    if (resolvedType) return Object.keys(resolvedType.values)[0];
    return name === 'bool' ? false : name === 'string' || name === 'bytes' ? '' : 0;
  };
  // Maps stay empty and repeated fields get one sample. Of a oneof just the first field is kept,
  // as setting several would contradict it.
  return Object.fromEntries(
    type.fieldsArray
      .filter((field) => !field.partOf || field.partOf.fieldsArray[0] === field)
      .map((field) => [field.name, field.map ? {} : field.repeated ? [sampleOf(field)] : sampleOf(field)]),
  );
}
