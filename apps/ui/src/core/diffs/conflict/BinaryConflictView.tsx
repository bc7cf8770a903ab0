import { formatBytes } from '@pelmor/engine';
import { type ReactNode, useState } from 'react';
import { FileCard } from '../../blobs/BinaryFileCard';
import type { FileVersion } from '../../blobs/classifyBlobs';
import { ImageDiff } from '../../blobs/ImageDiff';
import { Button } from '../../elements/Button';
import { Spinner } from '../../git/elements/Spinner';
import { TabFrame } from '../elements/TabFrame';
import { shortRef } from '../tab/shortRef';
import { ConflictName } from './ConflictName';
import { keepVersion } from './conflictActions';
import type { ConflictFile } from './conflictTexts';

const SIDES = [
  ['current', 'Current'],
  ['incoming', 'Incoming'],
] as const;
type Side = (typeof SIDES)[number][0];
type Versions = Record<Side, FileVersion>;

function sizeOf(version: FileVersion): string {
  if (!version?.exists) return 'Deleted on this side';
  return version.commit ? `Commit ${shortRef(version.commit)}` : formatBytes(version.size);
}

const shownOf = ({ current, incoming }: Versions) => [current, incoming].find((blob) => blob?.exists);

function VersionsCard(versions: Versions): ReactNode {
  const shown = shownOf(versions);
  const [title, advice] =
    versions.current?.exists && versions.incoming?.exists
      ? [
          `Both branches changed this ${shown?.label.toLowerCase() || 'file'}.`,
          "Changes to this file type can't be merged. Keep one version.",
        ]
      : [shown ? 'Only one branch has this file.' : 'Neither branch has this file.', 'Keep one version.'];
  return (
    <FileCard category={shown?.category}>
      <p className="text-ui font-medium text-text">{title}</p>
      <p>{advice}</p>
      <div className="mt-3 grid grid-cols-2 gap-3">
        {SIDES.map(([side, name]) => (
          <div key={side} className="rounded bg-active px-4 py-2">
            <p className="font-medium text-text">{name}</p>
            <p>{sizeOf(versions[side])}</p>
          </div>
        ))}
      </div>
    </FileCard>
  );
}

/** For a file that is resolved by keeping one whole version. */
export function BinaryConflictView({
  conflict,
  ...versions
}: Versions & { conflict: ConflictFile }): ReactNode {
  const { current, incoming } = versions;
  const [running, setRunning] = useState<Side | null>(null);
  const keep = async (side: Side) => {
    setRunning(side);
    await keepVersion(conflict, side);
    setRunning(null);
  };
  const header = (
    <>
      <ConflictName file={conflict.file} />
      <span className="text-sm text-text-muted">{shownOf(versions)?.label ?? 'Binary file'}</span>
    </>
  );
  const footer = SIDES.map(([side, name]) => (
    <Button
      key={side}
      look="secondary"
      className="first:ml-auto"
      disabled={running !== null}
      onClick={() => void keep(side)}
    >
      {running === side && <Spinner />} Keep {name}
    </Button>
  ));
  return (
    <TabFrame header={header} footer={footer}>
      {current?.dataUrl || incoming?.dataUrl ? (
        <ImageDiff
          base={current}
          compare={incoming}
          baseLabel="Current"
          compareLabel="Incoming"
          mode="split"
          notes={['your branch', 'being merged in']}
          title="Both branches changed this image. Keep one version."
        />
      ) : (
        <VersionsCard {...versions} />
      )}
    </TabFrame>
  );
}
