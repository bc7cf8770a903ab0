import { findOpenMarkers, validatePelmFile } from '@pelmor/document';
import { Check } from 'lucide-react';
import { type ReactNode, useMemo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { NearViewport } from '../../editors/pelmor/views/NearViewport';
import { counted } from '../../helpers/counted';
import { PelmPreview } from '../blocks/BlocksPreview';
import { useBlockParser } from '../blocks/useBlockParser';
import { Centered } from '../elements/TabFrame';
import { ConflictCard, SourceAdvice } from './ConflictCard';
import { choose } from './conflictActions';
import { conflictCards } from './conflictCards';
import { changeConflict } from './conflictTexts';

const CARD_HEIGHT = 160;

function problemOf(content: string): string | undefined {
  if (findOpenMarkers(content).length > 0)
    return 'A conflict marker is left. Remove it in Source before saving.';
  const { invalidBlocks } = validatePelmFile(content);
  if (invalidBlocks === 0) return undefined;
  const [verb, pronoun] = invalidBlocks === 1 ? ['is', 'it'] : ['are', 'them'];
  return `${counted(invalidBlocks, 'block')} ${verb} not valid. Fix ${pronoun} in Source before saving.`;
}

function ResolvedFilePreview({
  content,
  onShowSource,
}: {
  content: string;
  onShowSource: () => void;
}): ReactNode {
  const problem = useMemo(() => problemOf(content), [content]);
  return (
    <>
      <div className="shrink-0 border-b border-border bg-surface">
        {problem ? (
          <SourceAdvice onShowSource={onShowSource}>{problem}</SourceAdvice>
        ) : (
          <p className="flex items-center gap-2 px-3 py-2 text-sm">
            <Check size={14} className="shrink-0 text-success" /> All conflicts resolved. This is the file
            that will be saved.
          </p>
        )}
      </div>
      <PelmPreview content={content} />
    </>
  );
}

interface ConflictBlocksViewProps {
  tabId: string;
  content: string;
  /** The document before the merge. */
  base?: string | undefined;
}

/** A card for every block of a document that holds conflicts. */
export function ConflictBlocksView({ tabId, content, base }: ConflictBlocksViewProps): ReactNode {
  const parse = useBlockParser();
  const [validityCache] = useState(() => new Map<string, boolean>());
  const cards = useMemo(
    () => conflictCards(content, parse, base, validityCache),
    [content, parse, base, validityCache],
  );
  const list = useRef<HTMLDivElement>(null);
  const showSource = () => changeConflict(tabId, { view: 'source' });
  if (!cards) {
    return (
      <Centered>
        <SourceAdvice onShowSource={showSource}>
          These conflicts cannot be shown as blocks. Resolve them in Source.
        </SourceAdvice>
      </Centered>
    );
  }
  if (cards.length === 0) return <ResolvedFilePreview content={content} onShowSource={showSource} />;

  const resolve = (place: number, resolved: string) => {
    const panel = list.current?.closest('[role=tabpanel]');
    flushSync(() => choose(tabId, () => resolved));
    // The pressed button has gone with its card.
    const next =
      list.current?.children[place] ?? list.current?.lastElementChild ?? panel?.querySelector('footer');
    next?.querySelector<HTMLElement>('header button, footer > button')?.focus({ preventScroll: true });
  };
  return (
    <div ref={list} data-conflict-cards className="min-h-0 flex-1 space-y-4 overflow-y-auto p-4">
      {cards.map((card, place) => (
        <NearViewport key={card.key} height={CARD_HEIGHT} isNear={place < 2}>
          <ConflictCard
            card={card}
            content={content}
            onChange={(resolved) => resolve(place, resolved)}
            onShowSource={showSource}
          />
        </NearViewport>
      ))}
    </div>
  );
}
