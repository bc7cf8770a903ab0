// What every reader makes of its source. It knows no blocks, file names or secrets: those are the writer's.

/** A header, parameter, field or variable, with its value as it is before any encoding. */
export interface Row {
  key: string;
  value: string;
  isOff?: boolean;
  /** The value is a file's path. */
  isFile?: boolean;
  isSecret?: boolean;
  /** As in `Scope`, if it is inherited. */
  origin?: string;
}

/** Kinds and field names are those of the `auth` block. */
export interface Auth {
  kind: string;
  fields: Record<string, string>;
  oauth2?: Record<string, string>;
  origin?: string;
}

export type Body =
  | { kind: 'text'; text: string; contentType: string }
  | { kind: 'form' | 'multipart'; rows: Row[] }
  | { kind: 'file'; path: string; contentType: string }
  | { kind: 'graphql'; query: string; variables: string }
  | { kind: 'grpc'; text: string; method: string; callType: string; protoPath: string };

export interface Item {
  name: string;
  /** Markdown. */
  description?: string;
  headers?: Row[];
  /** Absent where it is inherited. */
  auth?: Auth;
  variables?: Row[];
  followsRedirects?: boolean;
  scripts?: { when: string; code: string }[];
  /** Lists that follow the description; an entry is one line of markdown. */
  lists?: { title: string; entries: string[] }[];
  /** What was left out or needs a hand, as sentences without values. */
  notes?: string[];
}

export interface SourceRequest extends Item {
  /** What the tags of other requests call it. */
  id?: string;
  protocol?: 'websocket' | 'grpc';
  method: string;
  /** As it is sent, with `{name}` for each of `pathValues`. */
  url: string;
  pathValues?: Row[];
  /** These follow the query of `url`. */
  query?: Row[];
  cookies?: Row[];
  body?: Body;
  assertions?: Row[];
  /** Messages that were saved for a WebSocket. */
  messages?: string[];
}

export interface Folder extends Item {
  items: (Folder | SourceRequest)[];
}

export interface Environment {
  name: string;
  variables: Row[];
  children?: Environment[];
}

export interface Collection extends Folder {
  environments: Environment[];
  /** The source has nothing but `variables`. */
  isEnvironment?: boolean;
  /** The order of its requests means nothing. */
  isUnordered?: boolean;
  /** Its texts may hold `{% tags %}`. */
  hasTags?: boolean;
  /** Texts that the source holds itself, by the `protoPath` that names them. */
  protoFiles?: Map<string, string>;
}
