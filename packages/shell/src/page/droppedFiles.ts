import type { CoreConnection } from './CoreConnection';

declare global {
  /** Files whose paths the core is asked for; it reaches them through the browser. */
  var pelmorFiles: File[] | undefined;
}

const paths = new WeakMap<object, string>();
export const pathForFile = (file: unknown): string => paths.get(file as object) ?? '';

/** A file's path is known only to the browser, so a drop waits for it before anybody handles the drop. */
export function watchDroppedFiles(connection: CoreConnection): void {
  const resolved = new WeakSet<Event>();

  const learn = async (files: File[]) => {
    globalThis.pelmorFiles = files;
    const found = (await connection.invoke('shell:pathsOfFiles', [files.length]).catch(() => [])) as string[];
    globalThis.pelmorFiles = undefined;
    files.forEach((file, index) => void paths.set(file, found[index] ?? ''));
  };

  addEventListener(
    'drop',
    (event) => {
      const { dataTransfer, target } = event;
      if (resolved.has(event) || !dataTransfer?.files.length || !target) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      const files = [...dataTransfer.files];
      // What was dropped is gone once this handler returns.
      const copy = new DataTransfer();
      for (const file of files) copy.items.add(file);
      for (const type of dataTransfer.types) {
        if (type !== 'Files') copy.setData(type, dataTransfer.getData(type));
      }
      const { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey } = event;
      void learn([...copy.files]).then(() => {
        const again = new DragEvent('drop', {
          ...{ clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey },
          bubbles: true,
          cancelable: true,
          composed: true,
          dataTransfer: copy,
        });
        resolved.add(again);
        target.dispatchEvent(again);
      });
    },
    true,
  );
  addEventListener(
    'change',
    (event) => {
      const { target } = event;
      if (resolved.has(event) || !(target instanceof HTMLInputElement) || !target.files?.length) return;
      event.stopImmediatePropagation();
      void learn([...target.files]).then(() => {
        const again = new Event('change', { bubbles: true });
        resolved.add(again);
        target.dispatchEvent(again);
      });
    },
    true,
  );
}
