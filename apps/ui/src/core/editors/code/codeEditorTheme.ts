/*
 * Gives an editor its looks through rules that name the workbench's CSS variables instead of
 * colours. The browser resolves them, so a changed variable shows at once, with no transaction to
 * the editor. One theme draws the surface, a second hides the panels and lets variables decide how
 * lines wrap, and a highlight style colours the syntax tags that a language's parser gives.
 * `codeEditorTheme` joins the three; without a loaded language the last has nothing to colour.
 */
import { HighlightStyle, syntaxHighlighting } from '@codemirror/language';
import type { Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { tags } from '@lezer/highlight';

/**
 * Takes the name of a custom property, dashes included, not a colour: `mixed('--editor-selection',
 * 60)` lets 40% of what lies behind show through. The active line needs this, because the
 * selection is drawn in a layer behind the text and a solid line background would cover it.
 */
const mixed = (color: string, percent: number) =>
  `color-mix(in srgb, var(${color}) ${percent}%, transparent)`;

/**
 * `&` is the editor's root element. The long selectors with `>` repeat those of the library's own
 * selection rules, since a plain `.cm-selectionBackground` is less specific and would lose to them
 * in a focused editor. Fold marks stay invisible until the mouse is over the gutters, except those
 * with `cm-folded`, the class that `foldMark` sets, so a folded place can still be found. `dark`
 * picks the library's dark defaults for whatever has no rule here, whichever colours the variables
 * hold.
 */
const surface = EditorView.theme(
  {
    '&': {
      height: '100%',
      color: 'var(--editor-fg)',
      backgroundColor: 'var(--editor-bg)',
      fontSize: 'var(--font-size-base)',
    },
    '&.cm-focused': { outline: 'none' },
    '.cm-scroller': { fontFamily: 'var(--font-family-mono)', lineHeight: '1.55', scrollBehavior: 'auto' },
    '.cm-content': { caretColor: 'var(--editor-fg)', padding: '6px 0' },
    '.cm-line': { padding: '0 16px 0 8px' },
    '.cm-cursor, .cm-dropCursor': { borderLeftColor: 'var(--editor-fg)' },
    '& > .cm-scroller > .cm-selectionLayer .cm-selectionBackground': {
      backgroundColor: mixed('--editor-selection', 60),
    },
    '&.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground': {
      backgroundColor: 'var(--editor-selection)',
    },
    '.cm-selectionMatch': { backgroundColor: 'var(--selection)' },
    '.cm-activeLine': { backgroundColor: mixed('--code-line-highlight', 60) },
    '.cm-gutters': {
      color: 'var(--editor-gutter-normal)',
      backgroundColor: 'var(--editor-bg)',
      border: 'none',
      paddingLeft: '6px',
      fontVariantNumeric: 'tabular-nums',
    },
    '.cm-activeLineGutter': { color: 'var(--editor-gutter-active)', backgroundColor: 'transparent' },
    '.cm-foldGutter span': { opacity: '0', padding: '0 2px' },
    '.cm-gutters:hover .cm-foldGutter span, .cm-foldGutter .cm-folded': { opacity: '1' },
    '.cm-foldPlaceholder': {
      color: 'var(--fg-secondary)',
      backgroundColor: 'var(--selection)',
      border: 'none',
      padding: '0 6px',
      margin: '0 2px',
    },
    '&.cm-focused .cm-matchingBracket': { backgroundColor: 'var(--selection)', outline: 'none' },
    '&.cm-focused .cm-nonmatchingBracket': { color: 'var(--error)', backgroundColor: 'transparent' },
    '.cm-searchMatch': { backgroundColor: 'var(--highlight-search)' },
    // The colour of a comment can't be read on these backgrounds.
    '.cm-searchMatch, .cm-searchMatch span': { color: 'var(--editor-fg)' },
    '.cm-searchMatch-selected, .cm-searchMatch .cm-active-match, .cm-active-match': {
      backgroundColor: 'var(--highlight-search-current)',
      outline: '1px solid var(--warning)',
    },
    '.cm-specialChar': { color: 'var(--error)' },
    '.cm-tooltip': {
      color: 'var(--fg-primary)',
      backgroundColor: 'var(--ui-overlay-bg)',
      border: '1px solid var(--border)',
      borderRadius: '5px',
      boxShadow: '0 4px 14px var(--ui-shadow)',
      overflow: 'hidden',
    },
    '.cm-tooltip-autocomplete > ul > li': { padding: '2px 8px' },
    '.cm-tooltip-autocomplete > ul > li[aria-selected]': {
      color: 'var(--fg-primary)',
      backgroundColor: 'var(--selection)',
    },
  },
  { dark: true },
);

/** The workbench has its own find bar; how text wraps is one of its settings. */
const codeEditorPanelTheme = EditorView.theme({
  '.cm-panels': { display: 'none' },
  '.cm-content.cm-lineWrapping': {
    whiteSpace: 'var(--cm-whitespace, pre)',
    wordBreak: 'var(--cm-wordbreak, normal)',
    maxWidth: 'var(--cm-wrapwidth, none)',
  },
});

/**
 * These are functions that narrow a tag, as `functionOf(tags.variableName)` does. `function` is a
 * reserved word, so it needs another name here.
 */
const { function: functionOf, definition, standard, constant, special } = tags;

/**
 * A tag without a rule of its own takes that of the nearest broader tag: a doc comment is coloured
 * as `tags.comment`, a plain variable as `tags.name`. So `tags.self` and `tags.modifier`, which
 * are kinds of keyword, are listed to get another colour than keywords. Taking a tag out of a list
 * therefore doesn't leave it plain if a broader one is listed.
 */
const colors = HighlightStyle.define([
  {
    tag: [tags.keyword, tags.operator, tags.operatorKeyword, tags.processingInstruction, tags.monospace],
    color: 'var(--syntax-keyword)',
  },
  {
    tag: [
      tags.name,
      tags.deleted,
      tags.character,
      tags.macroName,
      definition(tags.name),
      tags.separator,
      tags.typeName,
      tags.atom,
      tags.bool,
      special(tags.variableName),
    ],
    color: 'var(--syntax-entity)',
  },
  {
    tag: [tags.propertyName, functionOf(tags.variableName), functionOf(tags.propertyName), tags.labelName],
    color: 'var(--syntax-func)',
  },
  { tag: [tags.string, tags.inserted, special(tags.string)], color: 'var(--syntax-string)' },
  {
    tag: [
      tags.color,
      constant(tags.name),
      standard(tags.name),
      tags.number,
      tags.changed,
      tags.annotation,
      tags.modifier,
      tags.self,
      tags.namespace,
    ],
    color: 'var(--syntax-constant)',
  },
  { tag: tags.className, color: 'var(--syntax-markup)' },
  { tag: [tags.url, tags.escape, tags.regexp, tags.link], color: 'var(--syntax-regexp)' },
  { tag: [tags.meta, tags.comment], color: 'var(--syntax-comment)' },
  { tag: tags.tagName, color: 'var(--syntax-tag)' },
  { tag: tags.heading, color: 'var(--syntax-tag)', fontWeight: 'bold' },
  { tag: tags.strong, fontWeight: 'bold' },
  { tag: tags.emphasis, color: 'var(--syntax-entity)', fontStyle: 'italic' },
  { tag: tags.link, textDecoration: 'underline' },
  { tag: tags.strikethrough, textDecoration: 'line-through' },
  { tag: tags.invalid, color: 'var(--error, #f87171)' },
]);

/** An editor's looks, in the colours of the workbench's theme. */
export const codeEditorTheme: Extension = [surface, codeEditorPanelTheme, syntaxHighlighting(colors)];
