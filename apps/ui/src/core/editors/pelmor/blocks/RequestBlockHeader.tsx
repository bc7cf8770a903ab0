import type { RequestBlockHeaderProps } from '@pelmor/sdk/ui';
import type { ReactNode } from 'react';
import { getBlockHelp } from '../../../../plugins/blockRegistries';
import { inheritedConfigFolderName } from '../../../helpers/inheritedConfig';
import { BlockHelpTooltip } from './BlockHelpTooltip';

/** The title bar of a block. */
export function RequestBlockHeader(props: RequestBlockHeaderProps): ReactNode {
  const { title, actions, importedDocumentId, helpContent, blockType } = props;
  const folder = inheritedConfigFolderName(String(importedDocumentId ?? ''));
  const Help = blockType ? getBlockHelp(blockType) : undefined;
  return (
    <div
      contentEditable={false}
      className="flex min-h-8 flex-wrap items-center gap-x-2 border-b border-line bg-block-header-bg pr-1.5 pl-3 font-sans whitespace-nowrap select-none @max-[420px]:gap-x-1 @max-[380px]:gap-x-0 @max-[380px]:pr-0"
    >
      <span className="max-w-full truncate text-xs/7 font-semibold tracking-[.06em] @max-[380px]:tracking-normal text-syntax-tag uppercase">
        {title}
      </span>
      {folder && (
        <span className="truncate rounded-[3px] bg-line px-1.5 text-2xs/4 text-text-muted">
          inherited from {folder}
        </span>
      )}
      <div className="ml-auto flex min-h-7 shrink-0 items-center gap-1 text-sm text-text-muted @max-[420px]:gap-0 @max-[420px]:[&_button]:px-1">
        {actions}
        <BlockHelpTooltip helpContent={helpContent ?? (Help && <Help />)} />
      </div>
    </div>
  );
}
