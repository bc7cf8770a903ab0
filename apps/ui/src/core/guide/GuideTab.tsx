import type { ReactNode } from 'react';
import guide from '../../../../../docs/guide.md?raw';
import { proseClasses } from '../editors/pelmor/proseClasses';
import { Markdown } from '../elements/Markdown';

/** In the repository they lead to other files, which the application doesn't carry. */
const onlyWebAddresses = (address: string) => (/^https?:/.test(address) ? address : undefined);

/** The guide as it was when this version was built, for a reader without a network. */
export default function GuideTab(): ReactNode {
  return (
    <div className="h-full overflow-y-auto bg-editor select-text">
      <div className={`${proseClasses} mx-auto max-w-3xl px-6 pt-8 pb-16`}>
        <Markdown urlTransform={onlyWebAddresses}>{guide}</Markdown>
      </div>
    </div>
  );
}
