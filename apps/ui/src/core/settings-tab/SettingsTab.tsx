/*
 * Draws the settings page: a navigation with a search field beside one long scrolling pane that
 * holds the sections. The two are tied together by section ids: a click on an entry scrolls the
 * pane to its section, and scrolling marks the entry of the section in view. The search text lives
 * in a store of its own; it hides rows that don't match and brings the first one found into view.
 * Ordinary rows come from `settingsRows`, while updates, plugins and shortcuts have components of
 * their own.
 */
import type { UserSettings } from '@pelmor/contract';
import {
  Blocks,
  Bot,
  Code,
  Download,
  FilePen,
  Globe,
  Keyboard,
  type LucideIcon,
  Palette,
  Plug,
  RotateCcw,
  Search,
  SlidersHorizontal,
} from 'lucide-react';
import { memo, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { usePluginStore } from '../../plugins/usePluginStore';
import { showFailure } from '../elements/showFailure';
import { useSettings } from '../settings/useSettings';
import { useSettingsSearch } from '../settings/useSettingsSearch';
import { SettingsCard, SettingsRow, SettingsTextInput } from './atoms';
import { KeyboardSection } from './KeyboardSection';
import { matchesQuery } from './matchesQuery';
import { PluginSections } from './PluginSections';
import { ProxyList } from './proxies/ProxyList';
import { type RowDefinition, settingsRows } from './settingsRows';
import { UpdatesSection } from './UpdatesSection';

/**
 * The order of the entries, and of those sections whose rows come from `settingsRows`. An id must
 * equal the `data-section` of its section, or a click on the entry does nothing.
 */
const NAVIGATION: [id: string, label: string, icon: LucideIcon][] = [
  ['general', 'General', SlidersHorizontal],
  ['appearance', 'Appearance', Palette],
  ['editor', 'Editor', FilePen],
  ['network', 'Network', Globe],
  ['integrations', 'Integrations', Plug],
  ['ai-skills', 'AI Skills', Bot],
  ['developer', 'Developer', Code],
  ['updates', 'Updates', Download],
  ['keyboard', 'Keyboard', Keyboard],
  ['plugins', 'Plugins', Blocks],
];
/** Pixels below the pane's top: where a chosen section comes to stand, and from where on it counts as shown. */
const SCROLL_MARGIN = 24;
/**
 * Has to be larger than `SCROLL_MARGIN`, or a section just jumped to would not count as shown. One
 * at offset 1000 is scrolled to 976 and so stands at 24, which is within 80.
 */
const ACTIVE_LINE = 80;

/**
 * The highlight hangs on `aria-current`, so what is seen and what is announced can't differ. Reset
 * All shares the look but never sets it.
 */
const entryClasses =
  'flex h-7 w-full shrink-0 items-center gap-2 rounded px-2 text-text-muted hover:bg-hover hover:text-text aria-[current=true]:bg-active aria-[current=true]:font-medium aria-[current=true]:text-text';

/**
 * The `tabIndex` of -1 lets `goTo` focus the section by code without making it a stop for the Tab
 * key.
 */
function Section({ id, heading, children }: { id: string; heading: string; children: ReactNode }): ReactNode {
  return (
    <section data-section={id} aria-label={heading} tabIndex={-1} className="outline-none">
      <h2 className="mb-2 text-lg font-semibold">{heading}</h2>
      {children}
    </section>
  );
}

/**
 * Each key typed into the search draws the whole tab again. The memo spares the rows that work as
 * long as `settings` stays the same object.
 */
const DefinedRow = memo(function DefinedRow({
  row,
  settings,
}: {
  row: RowDefinition;
  settings: UserSettings;
}) {
  const { title, description, control, Row } = row;
  // A definition with a `Row` component draws the whole row itself; otherwise its `control` is
  // called with the current settings and put into a plain row.
  if (Row) return <Row title={title} description={description} settings={settings} />;
  return <SettingsRow title={title} description={description} control={control?.(settings)} />;
});

export function SettingsTab(): ReactNode {
  const { settings, reset } = useSettings();
  const hasPlugins = usePluginStore((store) => store.settingsPageSections.length > 0);
  const query = useSettingsSearch((store) => store.query);
  // The query is kept outside the component and would outlive it, so it is emptied when the tab
  // goes away.
  useEffect(() => () => useSettingsSearch.setState({ query: '' }), []);
  const [active, setActive] = useState('general');
  const pane = useRef<HTMLDivElement>(null);
  // Else the pane could stand below all that was found.
  useLayoutEffect(() => {
    if (!query || !pane.current) return;
    // Back to the top first, then down just as far as the first visible row of a searched card
    // requires. If that row is already in view from the top, `nearest` moves nothing. As a layout
    // effect this runs after the rows were hidden and before the browser paints.
    pane.current.scrollTop = 0;
    pane.current.querySelector('[data-searched] > :not([hidden])')?.scrollIntoView({ block: 'nearest' });
  }, [query]);
  // Must stay below all the hooks above, as React needs them called in the same order in each
  // render.
  if (!settings)
    return <p className="flex h-full items-center justify-center text-text-muted">Loading settings…</p>;

  // Read from the page at each call, so it holds just the sections drawn now, in the order in
  // which they stand. `followScroll` relies on that order.
  const sections = () => [...(pane.current?.querySelectorAll<HTMLElement>('[data-section]') ?? [])];
  // `offsetTop` counts from the nearest positioned ancestor. That is the pane because of its
  // `relative` class, so no element between the two may be positioned.
  const topOf = (section: HTMLElement) => section.offsetTop - (pane.current?.scrollTop ?? 0);
  const goTo = (id: string) => {
    const section = sections().find(({ dataset }) => dataset.section === id);
    if (!section) return;
    // So that Tab goes on in the section.
    section.focus({ preventScroll: true });
    // The focus was set with `preventScroll`, as the browser would otherwise jump there and leave
    // nothing to scroll smoothly.
    pane.current?.scrollTo({ top: section.offsetTop - SCROLL_MARGIN, behavior: 'smooth' });
    // Marks the entry without waiting for the scrolling, whose events then work it out anew from
    // the position.
    setActive(id);
  };
  // The last section whose top has passed the line wins. With tops at -500, 60 and 700 it is the
  // second one; if none has passed, it is General.
  const followScroll = () =>
    setActive(sections().findLast((section) => topOf(section) <= ACTIVE_LINE)?.dataset.section ?? 'general');

  // The query reaches the defined rows, the proxy list and the shortcuts. The Updates and Plugins
  // sections don't take it, and the headings and the navigation stay as they are during a search.
  return (
    <div className="@container flex h-full bg-editor">
      <h1 className="sr-only">Settings</h1>
      <nav
        aria-label="Settings sections"
        className="flex w-48 shrink-0 flex-col gap-0.5 overflow-y-auto border-r border-border-subtle p-2 @max-2xl:w-40"
      >
        <div className="relative mb-1.5">
          <Search size={13} className="absolute top-2 left-2 text-text-muted" />
          <SettingsTextInput
            aria-label="Search settings"
            placeholder="Search settings"
            className="w-full pl-6.5"
            value={query}
            onChange={({ target }) => useSettingsSearch.setState({ query: target.value })}
          />
        </div>
        {NAVIGATION.filter(([id]) => hasPlugins || id !== 'plugins').map(([id, label, Icon]) => (
          <button
            key={id}
            type="button"
            aria-current={id === active}
            className={entryClasses}
            onClick={() => goTo(id)}
          >
            <Icon size={14} /> {label}
          </button>
        ))}
        <button
          type="button"
          className={`${entryClasses} mt-auto`}
          onClick={() => reset().catch(showFailure('The settings could not be reset'))}
        >
          <RotateCcw size={14} /> Reset All
        </button>
      </nav>
      <div ref={pane} onScroll={followScroll} className="relative min-w-0 flex-1 overflow-y-auto">
        <div className="mx-auto flex max-w-3xl flex-col gap-7 p-6 @max-2xl:px-3">
          {NAVIGATION.filter(([id]) => id in settingsRows).map(([id, label]) => (
            <Section key={id} id={id} heading={label}>
              <SettingsCard isSearched>
                {settingsRows[id]
                  ?.filter(({ isShown }) => isShown?.(settings) ?? true)
                  .map((row) => (
                    // Hidden and not removed: a row keeps its running download and its error through a search.
                    <div key={row.title} hidden={!matchesQuery(row.search, query)}>
                      <DefinedRow row={row} settings={settings} />
                    </div>
                  ))}
              </SettingsCard>
              {id === 'network' && <ProxyList proxy={settings.proxy} query={query} />}
            </Section>
          ))}
          <Section id="updates" heading="Updates">
            <UpdatesSection />
          </Section>
          {hasPlugins && (
            <Section id="plugins" heading="Plugins">
              <PluginSections />
            </Section>
          )}
          <Section id="keyboard" heading="Keyboard Shortcuts">
            <KeyboardSection query={query} />
          </Section>
          <p className="text-center text-sm text-text-muted">Changes save automatically</p>
        </div>
      </div>
    </div>
  );
}
