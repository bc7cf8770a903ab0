const credentialName =
  /authorization|cookie|token(?!iz)|secret(?!ar)|pass(w|phrase)|credential|session|jwt|auth(entication)?$|key$|(^|[^a-z])pw$/i;
/** "TOKEN_URL", "token_type" and "SESSION_TIMEOUT" only tell of a secret, and "pageToken" and "sort_key" of a list. */
const harmlessNames =
  /^access-control-allow-credentials$|(public|websocket|idempotency|sort|partition|row|cache)[-_ ]?key$|(next|page|sync|continuation)[-_ ]?token$|(token|session|cookie|pass(w(or)?d|phrase)|key|auth(\w+tion)?)[-_ ]?(type|symbol|address|ur[il]|endpoint|name|domain|host|path|count|length|limit|policy|expir\w*|lifetime|timeout|ttl)$/i;

/**
 * Whether a header's value lets its holder act for the user. Such values are masked wherever a request or
 * response is reported or written to a file, and don't follow a redirect to another origin.
 */
export const isCredentialHeader = (name: string): boolean =>
  credentialName.test(name) && !harmlessNames.test(name);

/** The same for the name of a variable or field, where `DB_PASS`, `pwd` and `apiKeyProd` are secret too. */
export const isSecretName = (name: string): boolean =>
  !harmlessNames.test(name) &&
  (credentialName.test(name) || name.split(wordBorder).some((word) => /^(pass|pwd|key)$/i.test(word)));

const wordBorder = /[^A-Za-z]+|(?<=[a-z])(?=[A-Z])|(?<=[A-Z])(?=[A-Z][a-z])/;

/** Shells' variables in capitals only: `$ecret1` is a password. */
const reference = /^(\{\{[^{}]*\}\}|\$[A-Z][A-Z\d_]+|\$\{[^{}]*\}|\$\(.*\)|%[A-Z][A-Z\d_]+%|<[^<>]*>)?$/s;
const exampleWords = /^(?=[a-z _-]+$)(.*[ _-])?(example|placeholder|string|your)([ _-]|$)/i;

/** Whether a text only stands where a value will be: a reference, also one for a shell, or "your-api-key". */
export const isPlaceholder = (value: string): boolean =>
  reference.test(value.trim()) || exampleWords.test(value.trim());

/** Whether a value that stands under a name gives a secret away. The number under `max_tokens` doesn't. */
export const isSecretValue = (name: string, value: string | number): boolean =>
  isSecretName(name) &&
  (typeof value === 'number' ? /(pass\w*|pwd|secret|token)$/i.test(name) : !isPlaceholder(value));

/** What is shown in a credential's place. */
export const credentialMask = '••••••';
