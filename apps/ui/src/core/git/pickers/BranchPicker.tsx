import type { GitBranchList } from '@pelmor/contract';
import { defaultFilter } from 'cmdk';
import { ArrowLeft, Check, GitBranch, GitBranchPlus, Plus } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { IconButton } from '../../elements/Button';
import { Picker, PickerRow } from '../../elements/Picker';
import { useGitBranches } from '../data/queries';
import { useBranchActions } from './useBranchActions';
import {
  type BranchPickerMode,
  closeBranchPicker,
  setBranchPickerMode,
  useBranchPickerStore,
} from './useBranchPickerStore';

/** A name that begins with the text, or has a word that does, goes before creating a branch; a scattered match after it. */
const CREATE_SCORE = 0.5;

/** The values of rows that are no branch hold a space, which no branch name can. */
type Row = ComponentProps<typeof PickerRow> & { score: number };

const scoreOf = (name: string, text: string): number =>
  text ? defaultFilter(name, text) + Number(name === text) : 1;

function useRows({ activeBranch, branches }: GitBranchList, mode: BranchPickerMode, text: string): Row[] {
  const { checkoutBranch, createBranch } = useBranchActions();
  const create = {
    value: 'create branch',
    icon: <Plus size={14} />,
    isDimmed: !text,
    score: text ? CREATE_SCORE : 1,
  };
  const branchRows = (choose: (name: string) => void) =>
    branches.map(
      (name): Row => ({
        value: name,
        icon: <GitBranch size={14} />,
        label: name,
        score: scoreOf(name, text),
        onSelect: () => choose(name),
        children: name === activeBranch && (
          <span className="flex items-center gap-1 text-xs text-accent">
            <Check size={12} /> Active
          </span>
        ),
      }),
    );

  if (mode.name === 'enter-name') {
    const label = text ? `Create "${text}"` : 'Type a branch name';
    const hint = text ? `From "${mode.source}" · Press Enter` : `Will branch from "${mode.source}"`;
    return [{ ...create, label, hint, onSelect: () => createBranch(text, mode.source) }];
  }
  if (mode.name === 'pick-source')
    return branchRows((source) => setBranchPickerMode({ name: 'enter-name', source }));
  return [
    text && !branches.includes(text)
      ? {
          ...create,
          label: `Create branch "${text}"`,
          hint: 'From current branch · Press Enter',
          onSelect: () => createBranch(text),
        }
      : { ...create, label: 'Create new branch', hint: 'From current branch · Type a name above' },
    {
      value: 'create branch from',
      icon: <GitBranchPlus size={14} />,
      label: 'Create branch from…',
      hint: 'Pick a source branch first',
      score: scoreOf('create branch from source', text),
      onSelect: () => setBranchPickerMode({ name: 'pick-source' }),
    },
    ...branchRows(checkoutBranch),
  ];
}

function wordsOf(mode: BranchPickerMode): { title: string; placeholder: string } {
  if (mode.name === 'enter-name')
    return { title: `New branch from "${mode.source}"`, placeholder: 'New branch name...' };
  return mode.name === 'main'
    ? { title: 'Checkout Branch', placeholder: 'Search or create branch...' }
    : { title: 'Select source branch', placeholder: 'Search source branch...' };
}

export default function BranchPicker(): ReactNode {
  const { data: list, isLoading } = useGitBranches();
  if (isLoading || list?.branches.length === 0) return null;
  return <Branches list={list ?? { activeBranch: '', branches: [] }} />;
}

function Branches({ list }: { list: GitBranchList }): ReactNode {
  const { mode, text } = useBranchPickerStore();
  const rows = useRows(list, mode, text)
    .filter(({ score }) => score > 0)
    .sort((one, other) => other.score - one.score);
  const goBack = mode.name === 'main' ? undefined : () => setBranchPickerMode({ name: 'main' });
  return (
    <Picker
      label="Git Branches"
      {...wordsOf(mode)}
      icon={
        <>
          {goBack && (
            <IconButton label="Back" onClick={goBack}>
              <ArrowLeft size={14} />
            </IconButton>
          )}
          <GitBranch size={14} className="shrink-0" />
        </>
      }
      text={text}
      onText={(typed) => useBranchPickerStore.setState({ text: typed })}
      empty="No matching branches"
      onBack={goBack}
      onClose={closeBranchPicker}
    >
      {rows.map(({ score: _score, ...row }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: making other rows for each letter takes longer than a frame
        <PickerRow key={`${mode.name} ${index}`} {...row} />
      ))}
    </Picker>
  );
}
