/**
 * Chooses a glyph and a colour for a file from its name alone. Two tables hold the choices: one by
 * whole name, and one by extension, which is built once from the compact `choices` list when the
 * module loads. `getFileIcon` lowers the name's case and goes from the most specific rule to the
 * least, ending at the default icon, so that it has an answer for every name.
 */
export interface FileIconChoice {
  /** A glyph of the file-type icon set. */
  icon: string;
  color: string;
}

const BLUE = '#519aba';
const GREEN = '#8dc149';
const GREY = '#6d8086';
const ORANGE = '#e37933';
const PINK = '#f55385';
const PURPLE = '#a074c4';
const RED = '#cc3e44';
const YELLOW = '#cbcb41';

const environment: FileIconChoice = { icon: 'config', color: GREY };
export const defaultFileIcon: FileIconChoice = { icon: 'default', color: '#d4d7d6' };

/** Whole names in small letters. */
export const fileIconsByName: Record<string, FileIconChoice> = {
  dockerfile: { icon: 'docker', color: BLUE },
  'docker-compose.yml': { icon: 'docker', color: BLUE },
  'docker-compose.yaml': { icon: 'docker', color: BLUE },
  '.gitignore': { icon: 'git', color: '#41535b' },
  '.gitattributes': { icon: 'git', color: '#41535b' },
  'tsconfig.json': { icon: 'tsconfig', color: BLUE },
  'readme.md': { icon: 'info', color: BLUE },
  'readme.txt': { icon: 'info', color: BLUE },
  readme: { icon: 'info', color: BLUE },
  '.env': environment,
};

/**
 * One row gives its icon to each extension in the last string, which is split at single spaces. An
 * extension listed twice would get the later row's icon, since the map keeps the last entry.
 */
const choices: [icon: string, color: string, extensions: string][] = [
  ['typescript', BLUE, 'ts'],
  ['react', BLUE, 'tsx jsx'],
  ['javascript', YELLOW, 'js mjs cjs'],
  ['html', ORANGE, 'html htm'],
  ['css', BLUE, 'css'],
  ['sass', PINK, 'scss sass'],
  ['less', BLUE, 'less'],
  ['json', YELLOW, 'json'],
  ['yml', PURPLE, 'yml yaml'],
  ['config', GREY, 'toml'],
  ['xml', ORANGE, 'xml'],
  ['csv', GREEN, 'csv'],
  ['db', PINK, 'sql'],
  ['python', BLUE, 'py'],
  ['go2', BLUE, 'go'],
  ['rust', GREY, 'rs'],
  ['java', RED, 'java'],
  ['ruby', RED, 'rb'],
  ['php', PURPLE, 'php'],
  ['swift', ORANGE, 'swift'],
  ['kotlin', ORANGE, 'kt'],
  ['c', BLUE, 'c'],
  ['c', PURPLE, 'h'],
  ['cpp', BLUE, 'cpp cc'],
  ['c-sharp', BLUE, 'cs'],
  ['lua', BLUE, 'lua'],
  ['shell', GREEN, 'sh bash zsh fish'],
  ['markdown', BLUE, 'md'],
  ['pdf', RED, 'pdf'],
  ['image', PURPLE, 'png jpg jpeg gif webp'],
  ['svg', PURPLE, 'svg'],
  ['favicon', YELLOW, 'ico'],
  ['video', PINK, 'mov mp4 m4v avi mkv webm wmv flv mpg mpeg ogv'],
  ['audio', PURPLE, 'mp3 ogg wav flac m4a aac wma'],
  [defaultFileIcon.icon, defaultFileIcon.color, 'r txt lock log'],
];

/** Small letters, without the dot. */
export const fileIconsByExtension = new Map<string, FileIconChoice>(
  choices.flatMap(([icon, color, extensions]) =>
    extensions.split(' ').map((extension) => [extension, { icon, color }] as const),
  ),
);

/** The icon for a file's name: of special names, then of environment files, then of the extension. */
export function getFileIcon(name: string): FileIconChoice {
  const small = name.toLowerCase();
  // `hasOwn` keeps inherited members out: a file called `constructor` would otherwise get a
  // function of `Object.prototype` instead of an icon.
  if (Object.hasOwn(fileIconsByName, small)) return fileIconsByName[small] ?? defaultFileIcon;
  // Reached by names such as `.env.local`, whose extension `local` says nothing. `prod.env`
  // doesn't begin this way and goes on to the extension.
  if (small.startsWith('.env')) return environment;
  // Only what follows the last dot counts: `logs.tar.gz` gives `gz`. `name.` and names without a
  // dot give undefined, which finds no entry below.
  const extension = /\.([a-z0-9]+)$/.exec(small)?.[1];
  return fileIconsByExtension.get(extension ?? '') ?? defaultFileIcon;
}
