// Plain functions that read blocks and requests; they run in the page, the core and the command line alike.
export {
  /** Changes a text, except its `{{name}}` references. */
  aroundReferences,
  /** The path of the file that a table cell or a block holds, or the empty text. */
  attachedFile,
  /** What curl would send for a command. */
  type CurlRequest,
  /** The child nodes of a node; none for a text or an absent node. */
  childrenOf,
  /** The fields of a Cookie header, where a table of them sends that text again. */
  cookieFields,
  /** What is shown in a credential's place. */
  credentialMask,
  /** The `TextDecoder` for the charset that a text's type names or, where it is given, the text itself; else for UTF-8. */
  decoderFor,
  /** A key and its value. */
  type Field,
  /** A field of a multipart body. */
  type FormPart,
  /** The first direct child of a type. */
  findNode,
  /** All direct children of a type. */
  findNodes,
  /** The values that a section takes from variables whose names say that they are secret. */
  findSecrets,
  /** Whether a table's cell gives a text back as it is. */
  fitsCell,
  /** A size as "353 B", "1.50 KB" or "6.00 MB". */
  formatBytes,
  /** The fields of a form's body, where a table of them sends that text again. */
  formFields,
  /** The content type of a form. */
  formType,
  /** The enabled rows of a section's tables of one type; its own rows replace inherited ones of the same key. */
  getTable,
  /** The value at a path such as `items[0].id` in a response's data. */
  getValueAtPath,
  /** Whether a request's body is JSON by its content type. */
  hasJsonBody,
  /** Whether a value that a server sent under a name is a secret, and not "is too short" under "password". */
  isReceivedSecret,
  /** Whether a value is a record, and no list or null. */
  isRecord,
  /** Whether the name of a header, variable or field says that its value is secret. */
  isSecretName,
  /** Whether a value that stands under a name gives a secret away; a reference or a placeholder doesn't. */
  isSecretValue,
  /** Whether the browser takes long to lay out a line or paragraph. */
  isSlowToDraw,
  /** Marks a server's text, so that a `{{name}}` in it is never filled. */
  keepLiteral,
  /** Names something of a curl command that gets lost, for the user. */
  type LeaveOut,
  /** Longer lines are shown in parts. */
  LONGEST_LINE,
  /** A copy of a record or list in which every text has gone through a function. */
  mapTexts,
  /** The invisible characters that a code editor marks. */
  markedCharacters,
  /** The functions that mask a request's credentials in addresses, headers and texts. */
  maskerOf,
  /** What a failure says; anything can be thrown. */
  messageOf,
  /** The credentials that a section's `auth` block describes. */
  parseAuthNode,
  /** The fields of a query, where a table of them sends that text again. */
  queryFields,
  /** A response's body as data or text, for assertions and scripts. */
  readableBody,
  /** Builds something of each request that a text's curl commands send; nothing is run or expanded. */
  readCurl,
  /** A text as the JSON it holds, or else as it stands. */
  readLeniently,
  /** A finished text without the marks that keep a server's `{{name}}` from being filled. */
  readLiteral,
  /** The protocol and the address of a section's WebSocket or gRPC request. */
  readSocketRequest,
  /** The names of all `{{name}}` references in a text, each once. */
  referenceNames,
  /** Fills the `{{name}}` references of a text; unknown names stay as written. For JSON, it escapes between quotes. */
  replaceReferences,
  /** Fills `{{name}}` from one flat record, once; unknown names stay as written. */
  replaceTemplateVariables,
  /** Table rows as one record, in which a later row of the same key wins. */
  rowsToRecord,
  /** The variables of one request of a run, for `replaceReferences`. */
  runnerSources,
  /** What is said of a second request in a section. */
  severalRequests,
  /** The beginning of a text that is read at a glance: a stranger's may be endless, and slow to draw. */
  shorten,
  /** Whether any text inside a record or list passes a test. */
  someText,
  /** The texts before and behind the first separator; the second is absent without one. */
  splitAtFirst,
  /** Whether a text begins like a curl command. */
  startsWithCurl,
  /** JSON of a value that may hold long whole numbers as BigInt, as `readLeniently` gives them. */
  stringifyExactJson,
  /** A node's attribute as text, empty when it is absent. */
  textAttribute,
  /** The block for a text of a content type, and the type that this block sends. */
  textBodyBlock,
  /** All text inside a node, trimmed. */
  textOf,
  /** Turns the tables and credentials that every protocol shares into the fields of a request. */
  toSharedState,
  /** Any value as the text that it is sent as; records and lists become JSON. */
  valueToText,
  /** JSON without its comments and the commas that they leave dangling; all else stays as typed. */
  withoutJsonComments,
} from '@pelmor/engine';
