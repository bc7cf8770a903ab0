/**
 * Ties each event name to the payload its handlers get, so `events.on` can type a handler from the
 * name alone; the file and directory events share one shape.
 */
interface FileEvent {
  filePath: string;
  name: string;
  type: 'file' | 'directory';
}

/** What the page tells plugins, and a few of its own components. */
export interface PluginEvents {
  'request:sent': { request: unknown };
  'response:received': { response: unknown };
  'file:saved': { filePath: string; tabId: string };
  'file:created': FileEvent;
  'file:deleted': FileEvent;
  'directory:created': FileEvent;
  'directory:deleted': FileEvent;
  'tab:changed': {
    tabId: string;
    title: string;
    type: string;
    /**
     * Each of the three can be null, so a handler checks before reading.
     */
    previousTabId: string | null;
    previousTitle: string | null;
    previousType: string | null;
  };
  'environment:changed': { envPath: string | null };
  'project:changed': { projectPath: string };
}
