/*
 * Shows the tour's steps as a checklist that folds down to a small bar with a count. What is done,
 * whether the card is open and which tip is showing all live in the getting-started store, so the
 * rows and the card read the same state and change it through its actions. Pressing a step's label
 * asks for its tip, and pressing its circle only flips its mark. Below the steps are the commands
 * for running requests elsewhere, with a hint for when the command isn't installed.
 */
import { Check, ChevronUp, X } from 'lucide-react';
import { type ReactNode, useEffect, useRef } from 'react';
import { Button, IconButton } from '../elements/Button';
import { CommandText } from '../elements/CommandText';
import { classes } from '../elements/classes';
import { Tip } from '../elements/Tip';
import { GETTING_STARTED_STEPS, type Step } from '../getting-started/gettingStartedSteps';
import { useGettingStartedStore } from '../getting-started/useGettingStartedStore';
import { useActiveTab } from '../tabs/usePanelTabs';
import { MissingCommandHint } from './MissingCommandHint';
import { AGENT_COMMAND, copyRunnerCommand, useRunCommand } from './runnerCommands';
import { requestTip } from './tourActions';
import { isStartScreen } from './tourTabs';

/**
 * The label is also part of the button's accessible name, which tells the two Copy buttons apart
 * for a screen reader.
 */
function RunnerCommandRow({ label, command }: { label: string; command: string }): ReactNode {
  return (
    <div>
      <p className="text-xs font-semibold tracking-[.06em] text-text-muted uppercase">{label}</p>
      <div className="flex items-center gap-2">
        <code className="min-w-0 flex-1 font-mono text-sm wrap-anywhere select-text">
          <CommandText command={command} />
        </code>
        <Button
          aria-label={`Copy ${label} command`}
          className="h-6 px-2 text-sm"
          onClick={() => void copyRunnerCommand(command, 'Copied')}
        >
          Copy
        </Button>
      </div>
    </div>
  );
}

/**
 * Two buttons side by side, since a button can't hold another one: the circle marks the step by
 * hand, the label leads to its tip.
 */
function StepRow({ step: { id, label }, isNext }: { step: Step; isNext: boolean }): ReactNode {
  const { done, tipStep, toggleStep } = useGettingStartedStore();
  // A step without an entry in `done` counts as open.
  const isDone = done[id] === true;
  return (
    <li className="flex items-start gap-2 rounded px-1.5 py-1 hover:bg-hover">
      <button
        type="button"
        aria-pressed={isDone}
        aria-label={`Mark "${label}" as ${isDone ? 'not done' : 'done'}`}
        className={classes(
          'mt-px flex size-4 shrink-0 items-center justify-center rounded-full border outline-offset-1',
          isDone || isNext ? 'border-accent' : 'border-text-muted',
          isDone && 'bg-accent text-bg',
          isNext && 'ring-2 ring-accent/30',
        )}
        onClick={() => toggleStep(id)}
      >
        {isDone && <Check size={11} strokeWidth={3} />}
      </button>
      <button type="button" className="min-w-0 flex-1 text-left" onClick={() => void requestTip(id)}>
        <span
          className={classes(
            'block',
            isDone && 'line-through',
            isNext && 'font-semibold',
            tipStep === id ? 'text-accent' : isDone && 'text-text-muted',
          )}
        >
          {label}
        </span>
        {isNext && <span className="block text-sm text-accent">Show me how</span>}
      </button>
    </li>
  );
}

function collapseOnPressInEditor({ target }: MouseEvent): void {
  // The card is excluded by its id, so a press on its own buttons doesn't fold it even where it
  // sits inside the editor panel. The `instanceof` test is for targets that have no `closest`.
  if (target instanceof Element && target.closest('#main-editor') && !target.closest('#getting-started-card'))
    useGettingStartedStore.getState().setExpanded(false);
}

/** The tour's checklist, in a corner of the main panel. */
export default function GettingStartedCard(): ReactNode {
  const { done, expanded, tipStep, setExpanded, setVisible } = useGettingStartedStore();
  const list = useRef<HTMLDivElement>(null);
  const tab = useActiveTab('main');
  const runCommand = useRunCommand();
  useEffect(() => {
    // While the card is folded there is nothing to collapse, so no listener is kept.
    if (!expanded) return;
    // Listens in the capture phase, so that an editor which stops the event further down can't
    // hide the press. Removal needs the same function and the same `true`, or the listener would
    // stay.
    window.addEventListener('mousedown', collapseOnPressInEditor, true);
    return () => window.removeEventListener('mousedown', collapseOnPressInEditor, true);
  }, [expanded]);
  // The last tip asks for a command, which a low panel would leave out of sight.
  useEffect(() => {
    // Runs only when the card opens or the tip changes, so the user can scroll away afterwards.
    // The list is absent while the start screen hides the card.
    if (expanded && tipStep === 'outside') list.current?.scrollTo(0, list.current.scrollHeight);
  }, [expanded, tipStep]);
  // Has to stay below the hooks, which React needs in the same order on every render.
  if (isStartScreen(tab)) return null;

  const total = GETTING_STARTED_STEPS.length;
  // Steps can be done in any order, so the next one is the first still open, not the one after the
  // last done. With 10 steps and 3 open, the count is 7 and the bar is 70% wide.
  const open = GETTING_STARTED_STEPS.filter(({ id }) => !done[id]);
  // Undefined once everything is done; then no row is marked as next and the hint says so.
  const [next] = open;
  const count = total - open.length;
  const hint = next ? `Next: ${next.label}` : 'All done. Nice work.';
  // The folded list stays in the page so that its height can animate between 0fr and 1fr. `inert`
  // keeps its hidden buttons out of the tab order meanwhile.
  return (
    <section
      id="getting-started-card"
      aria-label="Getting started"
      style={{ width: expanded ? 300 : 'calc(15.4 * var(--font-size-ui))' }}
      className="absolute right-4 bottom-4 z-20 flex max-h-[calc(100%-32px)] max-w-[calc(100%-32px)] flex-col overflow-hidden rounded-md border border-border bg-modal-bg shadow-lg shadow-ui-shadow transition-[width] duration-200 motion-reduce:transition-none"
    >
      <div className="flex h-8 shrink-0 items-center pr-1">
        <Tip label={expanded ? null : hint} side="top">
          <button
            type="button"
            aria-expanded={expanded}
            className="flex h-full min-w-0 flex-1 items-center gap-1.5 pl-2.5 whitespace-nowrap"
            onClick={() => setExpanded(!expanded)}
          >
            <span className="truncate font-medium">Getting started</span>
            <span className="text-sm text-text-muted tabular-nums">
              {count} / {total}
            </span>
            <ChevronUp
              size={14}
              className={classes(
                'ml-auto shrink-0 text-text-muted transition-transform',
                expanded && 'rotate-180',
              )}
            />
          </button>
        </Tip>
        <IconButton label="Dismiss Getting started" onClick={() => setVisible(false)}>
          <X size={14} />
        </IconButton>
      </div>
      <div
        inert={!expanded}
        aria-hidden={!expanded}
        style={{ gridTemplateRows: expanded ? '1fr' : '0fr' }}
        className="grid min-h-0 transition-[grid-template-rows] duration-200 motion-reduce:transition-none"
      >
        <div ref={list} className="min-h-0 overflow-x-hidden overflow-y-auto">
          <div className="h-0.5 bg-border">
            <div className="h-full bg-accent" style={{ width: `${(count / total) * 100}%` }} />
          </div>
          <ol className="p-1.5">
            {GETTING_STARTED_STEPS.map((step) => (
              <StepRow key={step.id} step={step} isNext={step === next} />
            ))}
          </ol>
          <div className="flex flex-col gap-2 border-t border-border p-3">
            <RunnerCommandRow label="In CI" command={runCommand} />
            <RunnerCommandRow label="In Claude Code or Codex (MCP)" command={AGENT_COMMAND} />
            <MissingCommandHint />
          </div>
        </div>
      </div>
    </section>
  );
}
