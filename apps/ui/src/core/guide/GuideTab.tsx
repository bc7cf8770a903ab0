import { type ComponentProps, type ReactNode, useState } from 'react';
import guide from '../../../../../docs/guide.md?raw';
import guideForAuthors from '../../../../../docs/plugins.md?raw';
import { proseClasses } from '../editors/pelmor/proseClasses';
import { ExternalLink, Markdown } from '../elements/Markdown';

/** As the guide's links name it. */
const FOR_AUTHORS = 'plugins.md';

/** The others lead to files of the repository, which the application doesn't carry. */
const carriedAddresses = (address: string) =>
  /^https?:/.test(address) || address === FOR_AUTHORS ? address : undefined;

/** The guides as they were when this version was built, for a reader without a network. */
export default function GuideTab(): ReactNode {
  const [isForAuthors, setIsForAuthors] = useState(false);
  const turnPage = (text: ReactNode) => (
    <button
      type="button"
      className="text-accent hover:underline"
      onClick={() => setIsForAuthors(!isForAuthors)}
    >
      {text}
    </button>
  );
  const a = (link: ComponentProps<'a'>) =>
    link.href === FOR_AUTHORS ? turnPage(link.children) : <ExternalLink {...link} />;
  return (
    <div key={String(isForAuthors)} className="h-full overflow-y-auto bg-editor select-text">
      <div className={`${proseClasses} mx-auto max-w-3xl px-6 pt-8 pb-16`}>
        {isForAuthors && turnPage('← Using Pelmor')}
        <Markdown urlTransform={carriedAddresses} components={{ a }}>
          {isForAuthors ? guideForAuthors : guide}
        </Markdown>
      </div>
    </div>
  );
}
