/*
 * Reveals the left panel and activates its extension browser view, dropping the answer whether
 * there was one.
 */
import { showLeftView } from './showLeftView';

export const openExtensionBrowser = async (): Promise<void> => void (await showLeftView('extensionBrowser'));
