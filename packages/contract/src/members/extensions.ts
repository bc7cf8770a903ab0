import { askAll, subscribe } from '../bridge';

export const extensionMembers = askAll(
  'extensions:',
  'getAll',
  'updateCoreMeta',
  'install',
  'installFromZip',
  'uninstall',
  'uninstallCore',
  'reinstallCore',
  'setEnabled',
  'openDetails',
  'update',
  'fetchReadme',
  'fetchChangelog',
  'fetchManifest',
);

export const coreExtensionMembers = {
  ...askAll(
    'coreExtensions:',
    'getLocalManifest',
    'checkForUpdates',
    'getBundledPlugins',
    'getCachedPlugins',
    'checkAndUpdate',
    'readPluginFile',
    'restart',
    'fetchRegistry',
    'deleteCache',
    'getChangelog',
    'getMainProcessResults',
  ),
  onMainProcessExtensionLoaded: subscribe('coreExtensions:mainProcessLoaded'),
};
