import { showLeftView } from './showLeftView';

export const openExtensionBrowser = (): Promise<void> => showLeftView('extensionBrowser');
