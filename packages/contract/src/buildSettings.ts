// The addresses that belong to whoever builds and publishes Pelmor, for page, core and command line. Each is set by an
// environment variable of the build (`scripts/defineBuildSettings.mjs`); core and command line also take it at their start.

declare const PELMOR_BUILD_SETTINGS: Settings | undefined;

type Settings = Record<string, string | undefined>;

const built: Settings = typeof PELMOR_BUILD_SETTINGS === 'undefined' ? {} : PELMOR_BUILD_SETTINGS;

/** Only a build that `npm run package` made has one. */
export const packagedVersion = built.PELMOR_PACKAGED_VERSION;

function setting(name: `PELMOR_${string}_URL` | 'PELMOR_RELEASE_SERVER'): string | undefined {
  const { process } = globalThis as { process?: { env?: Settings } };
  return (process?.env?.[name] || built[name])?.replace(/\/$/, '') || undefined;
}

/** What Pelmor itself asks. */
export const serverAddresses = () => ({
  /** The plugin registry's document. Without it, the shipped snapshot is the registry and nobody is asked. */
  registry: setting('PELMOR_REGISTRY_URL'),
  /** A public copy of that document, for when the registry fails. */
  registryCopy: setting('PELMOR_REGISTRY_COPY_URL'),
  /** Answers the records of the plugins' releases. */
  releases: setting('PELMOR_RELEASE_SERVER') ?? 'https://api.github.com',
  /** Has the pages of the plugins' repositories, and the files of their latest releases. */
  downloads: setting('PELMOR_DOWNLOADS_URL') ?? 'https://github.com',
  rawFiles: setting('PELMOR_RAW_FILES_URL') ?? 'https://raw.githubusercontent.com',
  /** The feed of the application's own updates. Without it, nobody is asked. */
  updates: setting('PELMOR_UPDATE_URL'),
});

/** Where menus and screens lead. */
export const productLinks = /* @__PURE__ */ (() => ({
  chat: setting('PELMOR_CHAT_URL') ?? 'https://pelmor.example/chat',
  /** Without it, the window shows the guide that it carries. */
  documentation: setting('PELMOR_DOCUMENTATION_URL'),
  /** A service that answers as httpbin does; the requests of the starter projects go there. */
  echo: setting('PELMOR_ECHO_URL') ?? 'https://httpbin.org',
  issues: setting('PELMOR_ISSUES_URL') ?? 'https://pelmor.example/issues',
  repository: setting('PELMOR_REPOSITORY_URL') ?? 'https://pelmor.example/source',
  website: setting('PELMOR_WEBSITE_URL') ?? 'https://pelmor.example',
}))();

/** Where the page imports the shipped bundles from, as `<id>.js`. */
export const SHIPPED_PLUGINS_PATH = '/plugins/';
