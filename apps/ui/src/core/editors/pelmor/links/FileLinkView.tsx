import { useQuery } from '@tanstack/react-query';
import { NodeViewWrapper, type ReactNodeViewProps } from '@tiptap/react';
import type { MouseEvent, ReactNode } from 'react';
import { bridge } from '../../../bridge';
import { cacheKeys } from '../../../cache/cacheKeys';
import { classes } from '../../../elements/classes';
import { Tip } from '../../../elements/Tip';
import { fileName } from '../../../helpers/paths';
import { useActiveProject } from '../../../project/useAppState';
import { type FileLinkAttrs, fileLinkName, openFileLink, resolveFileLinkPath } from './openFileLink';

/** Undefined until the core has answered. */
export function useFileExists(link: FileLinkAttrs): boolean | undefined {
  const project = useActiveProject();
  return useQuery({
    queryKey: cacheKeys.fileExists(link.isExternal ? `${link.filePath}` : `${project}/${link.filePath}`),
    queryFn: async () => {
      const path = await resolveFileLinkPath(link);
      return path !== undefined && bridge.fileLink.exists(path);
    },
  }).data;
}

export function FileLinkView({ node }: ReactNodeViewProps): ReactNode {
  const link = node.attrs as FileLinkAttrs;
  const exists = useFileExists(link);
  const name = fileLinkName(link);
  const open = (event: MouseEvent) => {
    event.preventDefault();
    // The name is the document's own text, and need not be the file's.
    if (exists) void openFileLink(link, fileName(String(link.filePath)));
  };
  const missing = exists === false && `File not found: ${name}`;
  return (
    <NodeViewWrapper as="span">
      <Tip label={missing || (link.isExternal ? `Outside the project: ${link.filePath}` : link.filePath)}>
        <button
          type="button"
          tabIndex={-1}
          aria-description={missing || undefined}
          onClick={open}
          className={classes(
            'rounded-[3px] px-1',
            missing
              ? 'cursor-default bg-error/15 text-error'
              : 'cursor-pointer bg-accent/12 text-accent hover:underline',
            link.isExternal && 'italic',
          )}
        >
          @{name}
        </button>
      </Tip>
    </NodeViewWrapper>
  );
}
