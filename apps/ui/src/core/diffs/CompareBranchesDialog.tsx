import { defaultFilter } from 'cmdk';
import { GitBranch, GitCompare } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { closeOverlay } from '../elements/lateOverlay';
import { Picker, PickerRow } from '../elements/Picker';
import { focusMainPanel } from '../focus/focusMainPanel';
import { rememberPlace } from '../focus/rememberPlace';
import { openBranchDiff } from '../git/data/gitTabs';
import { useGitBranches } from '../git/data/queries';

/** Asks for the base, then for the branch to compare with it, and opens their diff. */
export default function CompareBranchesDialog(): ReactNode {
  const { data: list, isLoading } = useGitBranches();
  const [base, setBase] = useState<string | null>(null);
  const [text, setText] = useState('');
  const pickBase = (name: string | null) => {
    setBase(name);
    setText('');
  };
  const pick = (name: string) => {
    if (base === null) return pickBase(name);
    closeOverlay();
    const place = rememberPlace();
    void openBranchDiff(base, name).then(() => place.isUnchanged() && focusMainPanel());
  };
  const branches = list?.branches ?? [];
  const rows = (branches.length > 1 ? branches : [])
    .map((name) => ({ name, score: text ? defaultFilter(name, text) + Number(name === text) : 1 }))
    .filter(({ name, score }) => name !== base && score > 0)
    .sort((one, other) => other.score - one.score);
  const whyEmpty = () => {
    if (isLoading) return 'Loading…';
    if (!list) return 'This project has no git repository. Start one in Source Control.';
    return branches.length > 1 ? 'No matching branches' : 'This repository has no second branch to compare.';
  };
  return (
    <Picker
      title="Compare branches"
      icon={<GitCompare size={14} className="shrink-0" />}
      subtitle={base === null ? 'Choose the base branch' : `Choose the branch to compare with "${base}"`}
      placeholder={base === null ? 'Search base branch...' : 'Search branch to compare...'}
      text={text}
      onText={setText}
      empty={whyEmpty()}
      onBack={base === null ? undefined : () => pickBase(null)}
      onClose={closeOverlay}
    >
      {rows.map(({ name }, index) => (
        <PickerRow
          // biome-ignore lint/suspicious/noArrayIndexKey: making other rows for each letter takes longer than a frame
          key={`${base} ${index}`}
          value={name}
          icon={<GitBranch size={14} />}
          label={name}
          onSelect={() => pick(name)}
        >
          {name === list?.activeBranch && <span className="text-xs text-accent">Active</span>}
        </PickerRow>
      ))}
    </Picker>
  );
}
