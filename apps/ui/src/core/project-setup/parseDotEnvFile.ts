/**
 * Turns the text of a dotenv file into variables line by line, skipping lines that assign nothing
 * and marking a key as secret by its name alone.
 */
export interface EnvTemplate {
  path: string;
  vars: { key: string; value: string; secret: boolean }[];
}

/**
 * `KEY` by itself counts only at the end, as the whole name or after `_`: `PAYMENT_KEY` is secret,
 * `MONKEY` isn't.
 */
const SECRET_ENV_KEY_PATTERN = /SECRET|TOKEN|PASSWORD|PASSWD|PRIVATE|CREDENTIAL|API_?KEY|(^|_)KEY$/i;
const ASSIGNMENT = /^\s*(?:export\s+)?([A-Za-z_]\w*)\s*=(.*)$/;
/** A comment begins only outside the quotes. */
const QUOTED = /^\s*(?:"((?:[^"\\]|\\.)*\\?)"|'([^']*)')(?:\s+#.*|\s*)$/;

export function parseDotEnvFile(path: string, text: string): EnvTemplate {
  const vars = text.split(/\r?\n/).flatMap((line) => {
    const [, key, written = ''] = ASSIGNMENT.exec(line) ?? [];
    if (!key) return [];
    const [, double, single] = QUOTED.exec(written) ?? [];
    const value = double ?? single ?? written.replace(/\s#.*/, '').trim();
    return { key, value, secret: SECRET_ENV_KEY_PATTERN.test(key) };
  });
  return { path, vars };
}
