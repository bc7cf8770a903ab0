/*
 * Draws the start screen: the tour button, the paste form, the cards, commands to copy, recent
 * projects and footer links. Clicks go to the start actions, to named commands or to the project
 * switch. What comes back is store state: while `running` is not null, the tour button and the
 * cards are disabled. As long as the tour button is mounted, a key listener on the window starts
 * the same tour from the keyboard.
 */
import { FileCode, FolderOpen, GitBranch, Import, LoaderCircle, Play } from 'lucide-react';
import { type ComponentProps, type ReactNode, useEffect } from 'react';
import { runNamed } from '../commands/commands';
import { matchesShortcut, shortcutLabel } from '../commands/keyboardShortcuts';
import { Button } from '../elements/Button';
import { CommandText } from '../elements/CommandText';
import { classes } from '../elements/classes';
import { KeyCombo } from '../elements/KeyCombo';
import { showFailure } from '../elements/showFailure';
import { allStepsDone } from '../getting-started/gettingStartedSteps';
import { useGettingStartedStore } from '../getting-started/useGettingStartedStore';
import { fileName } from '../helpers/paths';
import { useImportDialogStore } from '../import/useImportDialogStore';
import { switchActiveProject, useProjects } from '../project/useProjects';
import { useSettingsStore } from '../settings/settingsStore';
import { MissingCommandHint } from '../tour/MissingCommandHint';
import { AGENT_COMMAND, copyRunnerCommand, useRunCommand } from '../tour/runnerCommands';
import { PasteForm } from './PasteForm';
import { openFolder, openImport, pickSpec, showCloneForm, startTour, useStartStore } from './startActions';

/**
 * An upper bound: the first five projects are shown in the order in which they arrive, and a list
 * of three shows three.
 */
const RECENT_COUNT = 5;

/**
 * Each action is called without arguments, so `openImport` opens without a command and can't
 * mistake the click event for its `curl` parameter. The title also serves as React key and must
 * therefore stay unique.
 */
const CARDS = [
  {
    title: 'OpenAPI spec',
    text: 'Pick a spec file. Every endpoint becomes a runnable request, linted and documented.',
    Icon: FileCode,
    action: pickSpec,
  },
  {
    title: 'Import',
    text: "Postman, Insomnia, Bruno or HAR. Your originals aren't changed.",
    Icon: Import,
    action: openImport,
  },
  {
    title: 'Clone a Git repo',
    text: "Paste a repo URL. Your team's .pelm files open ready to run.",
    Icon: GitBranch,
    action: showCloneForm,
  },
  {
    title: 'Open a folder',
    text: 'Any folder or repo works. Bring your existing .pelm files.',
    Icon: FolderOpen,
    action: openFolder,
  },
];

/**
 * The second row has no `command`: StartTab fills it in with the value of `useRunCommand`, a hook
 * that can't be called at module level. The label is the React key and also ends up in the copy
 * button's accessible name, as in "Copy CI command".
 */
const COMMAND_ROWS = [
  {
    title: 'Use Pelmor from Claude Code or Codex (MCP)',
    text: 'Let your AI editor list, run and record your .pelm requests. Run this in your project folder, or click Initialize MCP in the status bar.',
    command: AGENT_COMMAND,
    label: 'MCP setup command',
  },
  {
    title: 'Run .pelm files in CI',
    text: 'The same files run headless in GitHub Actions, GitLab CI or any terminal where Pelmor is installed. A failed request fails the build.',
    label: 'CI command',
  },
];

/**
 * Shared by the tour button and the cards, which add their own layout and border colour. The hover
 * colour is bound to `enabled:`, so a disabled card doesn't react to the pointer.
 */
const cardClasses = 'rounded-md border text-left enabled:hover:bg-hover disabled:opacity-60';

const Section = ({ title, children }: { title: string; children: ReactNode }): ReactNode => (
  <section className="flex flex-col gap-2">
    <h2 className="text-xs font-semibold tracking-[.06em] text-text-muted uppercase">{title}</h2>
    {children}
  </section>
);

/**
 * The properties are spread last, so a `className` from a caller would replace these classes, not
 * add to them. The children arrive through the same spread.
 */
const Link = (properties: ComponentProps<'button'>): ReactNode => (
  <button type="button" className="flex items-center gap-1.5 text-accent hover:underline" {...properties} />
);

/**
 * Sees the key presses that reach the window while the tour button is mounted. It gives way when
 * another handler has already claimed the event and while the import dialog is open. As a plain
 * function outside React, it reads that dialog's state with `getState` at the moment of the key
 * press.
 */
function startTourByKey(event: KeyboardEvent): void {
  if (
    event.defaultPrevented ||
    !matchesShortcut('SendRequest', event) ||
    useImportDialogStore.getState().open
  )
    return;
  // The paste box, the commit message and dialogs have their own use for the key.
  if (
    event.target instanceof Element &&
    event.target.closest('input, textarea, [role="dialog"], [data-shell]')
  )
    return;
  // Besides stopping the browser's own reaction, this marks the key as used for later listeners
  // that check `defaultPrevented`, as this one does.
  event.preventDefault();
  // No check for a running action is needed here: `run` returns at once when one is under way, so
  // a key held down doesn't start a second tour.
  void startTour();
}

function TourButton(): ReactNode {
  // Whichever action runs, the button is disabled, but the spinner belongs to the tour alone:
  // while a spec is being picked, `running` is 'import' and the play icon stays.
  const running = useStartStore((store) => store.running);
  // Undefined while there are no settings. The text below uses `||`, so an empty directory also
  // falls back to "your projects folder".
  const folder = useSettingsStore((store) => store.settings?.projects?.default_directory);
  // The listener is a module-level function, so adding and removing refer to the same one. The
  // empty dependency list registers it once per mount, and the cleanup ends the shortcut together
  // with the screen.
  useEffect(() => {
    window.addEventListener('keydown', startTourByKey);
    return () => window.removeEventListener('keydown', startTourByKey);
  }, []);
  return (
    <button
      type="button"
      data-takes-focus
      disabled={running !== null}
      className={classes(cardClasses, 'flex items-center gap-3 border-accent/60 bg-accent/10 p-4')}
      onClick={() => void startTour()}
    >
      <span className="flex size-9 shrink-0 items-center justify-center rounded-full bg-button-primary text-bg">
        {running === 'sample' ? <LoaderCircle size={16} className="animate-spin" /> : <Play size={16} />}
      </span>
      <span className="min-w-0 flex-1">
        <span className="block text-lg font-semibold">Send your first request</span>
        <span className="block wrap-anywhere text-text-muted">
          A guided tour of five short .pelm files in a playground project under{' '}
          {folder || 'your projects folder'}.
        </span>
      </span>
      <KeyCombo keys={shortcutLabel('SendRequest')} />
    </button>
  );
}

/**
 * The full path is the React key, the tooltip and what is passed on when switching, so two
 * projects with equal names stay distinct.
 */
function RecentProjects(): ReactNode {
  const { data } = useProjects();
  // Without this, the message for an empty list would flash up before the projects have been read.
  if (!data) return null;
  if (data.projects.length === 0)
    return <p className="text-text-muted">Projects you open will show up here.</p>;
  // The entry of the active project is marked for the eye by its colour and for screen readers by
  // `aria-current`. A switch that fails is reported with the project's name.
  return (
    <div className="-mx-2 flex flex-col">
      {data.projects.slice(0, RECENT_COUNT).map((path) => (
        <button
          key={path}
          type="button"
          title={path}
          aria-current={path === data.activeProject}
          className="flex h-7 items-center gap-4 rounded px-2 hover:bg-hover"
          onClick={() =>
            void switchActiveProject(path).catch(showFailure(`${fileName(path)} could not be opened`))
          }
        >
          <span
            className={classes(
              'max-w-2/3 shrink-0 truncate',
              path === data.activeProject && 'font-semibold text-accent',
            )}
          >
            {fileName(path)}
          </span>
          <span className="ml-auto truncate text-sm text-text-muted">{path}</span>
        </button>
      ))}
    </div>
  );
}

/** The quickest ways in. */
export default function StartTab(): ReactNode {
  // The selector yields a boolean, so this screen renders again when busy turns on or off, but not
  // for each character typed into the paste box, which lives in the same store.
  const isBusy = useStartStore((store) => store.running !== null);
  // Stands in for the command of each row in COMMAND_ROWS that brings none.
  const runCommand = useRunCommand();
  // Decides the wording of one footer link and nothing else: both labels run the same command,
  // `showTips`.
  const isTourDone = useGettingStartedStore((store) => allStepsDone(store.done));
  return (
    <div className="@container h-full overflow-y-auto bg-editor">
      <div className="mx-auto flex max-w-3xl flex-col gap-5 px-6 py-8">
        <header className="flex flex-col gap-1.5">
          <p className="font-mono text-accent">pelmor</p>
          <h1 className="text-2xl font-semibold">Send your first request in under a minute.</h1>
          <p className="text-text-muted">
            Requests, docs and tests live as plain .pelm files on your machine. No account, no sync. Pick
            where to start. You can change any of it later.
          </p>
        </header>
        <TourButton />
        <div className="flex flex-col gap-2">
          <PasteForm />
          <div className="grid grid-cols-2 gap-2 @2xl:grid-cols-4">
            {CARDS.map(({ title, text, Icon, action }) => (
              <button
                key={title}
                type="button"
                disabled={isBusy}
                className={classes(cardClasses, 'flex flex-col gap-1 border-border p-3')}
                onClick={() => void action()}
              >
                <span className="flex gap-1.5 font-medium">
                  <Icon size={14} className="h-[1lh] shrink-0 text-accent" />
                  {title}
                </span>
                <span className="text-sm text-text-muted">{text}</span>
              </button>
            ))}
          </div>
        </div>
        <Section title="Use Pelmor outside the app">
          <div className="grid gap-x-6 gap-y-3 @2xl:grid-cols-2">
            {COMMAND_ROWS.map(({ title, text, command = runCommand, label }) => (
              <div key={label} className="flex min-w-0 flex-col gap-1">
                <h3 className="font-medium">{title}</h3>
                <p className="text-sm text-text-muted">{text}</p>
                <div className="flex items-start gap-2">
                  <code className="min-w-0 flex-1 rounded bg-code-bg px-2 py-1 font-mono leading-5 wrap-anywhere select-text">
                    <CommandText command={command} />
                  </code>
                  <Button
                    aria-label={`Copy ${label}`}
                    onClick={() => void copyRunnerCommand(command, `Copied ${label}`)}
                  >
                    Copy
                  </Button>
                </div>
              </div>
            ))}
          </div>
          <MissingCommandHint />
        </Section>
        <Section title="Recent">
          <RecentProjects />
        </Section>
        <footer className="flex flex-wrap gap-x-5 gap-y-2 border-t border-border pt-4 text-sm">
          <Link onClick={() => runNamed('documentation')}>Docs</Link>
          <Link onClick={() => runNamed('open-settings')}>Theme, fonts and settings</Link>
          <Link onClick={() => runNamed('showGettingStarted')}>Getting started checklist</Link>
          <Link onClick={() => runNamed('showTips')}>{isTourDone ? 'Replay the tour' : 'Show next tip'}</Link>
          <Link onClick={() => runNamed('commandPalette')}>
            Command palette <KeyCombo keys={shortcutLabel('CommandPaletteCommands')} size="sm" />
          </Link>
        </footer>
      </div>
    </div>
  );
}
