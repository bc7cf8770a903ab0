const TEXTS = ['name', 'version', 'description', 'author', 'repo', 'icon', 'pelmorVersion'] as const;

type Texts = Partial<Record<(typeof TEXTS)[number], string>>;

/** The texts of a registry entry or manifest. It is other people's JSON, and one wrong value would break the list of all. */
export function recordTexts(entry: { id: string } & { [Name in keyof Texts]?: unknown }) {
  const texts: Texts = {};
  for (const name of TEXTS) {
    const value = entry[name];
    if (typeof value === 'string') texts[name] = value;
  }
  return { id: entry.id, name: entry.id, version: '0.0.0', ...texts };
}
