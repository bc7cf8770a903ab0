/** The page's theme colours these; before one is loaded, or where there is no page, the system's taste does. */
export const styles = `
:host {
  --back: var(--modal-bg, light-dark(#ffffff, #1f2528));
  --sunk: var(--bg-primary, light-dark(#fdfdfb, #171b1d));
  --text: var(--fg-primary, light-dark(#1d2524, #dde4e4));
  --faint: var(--fg-secondary, light-dark(#52605d, #9eabad));
  --line: var(--border, light-dark(#d8dcd5, #2a3135));
  --over: var(--menu-hover-bg, light-dark(#e0e6df, #273034));
  --strong: var(--button-primary-bg, light-dark(#0b6f63, #62c9b4));
  --strong-over: var(--button-primary-hover, light-dark(#095a50, #7ad8c5));
  --plain: var(--button-secondary-bg, light-dark(#e2e6df, #2a3236));
  --focus: var(--accent, light-dark(#0b6f63, #62c9b4));
  font: var(--font-size-ui, 13px) / 1.45 var(--font-family-ui, system-ui, sans-serif);
}
* { box-sizing: border-box; }
svg { width: 16px; height: 16px; flex: none; fill: none; stroke: currentColor; stroke-width: 1.3; stroke-linecap: round; stroke-linejoin: round; }
button, input, select { font: inherit; color: inherit; }
button { cursor: default; }
:focus { outline: none; }
:focus-visible { outline: 2px solid var(--focus); outline-offset: 1px; }
::selection { background: color-mix(in srgb, var(--focus) 35%, transparent); }

dialog {
  position: fixed; margin: auto; padding: 0; border: 1px solid var(--line); border-radius: 8px;
  background: var(--back); color: var(--text); box-shadow: 0 12px 40px #0006;
  max-width: calc(100vw - 24px); max-height: calc(100dvh - 24px); overflow: hidden;
  user-select: none; scrollbar-width: thin;
}
dialog[open] { display: flex; flex-direction: column; }
dialog::backdrop { background: #0006; }
@media (prefers-reduced-motion: no-preference) {
  dialog[open] { animation: appear 120ms ease-out; }
  @keyframes appear { from { opacity: 0; transform: translateY(-6px); } }
}
:host(.alone) dialog:first-of-type { inset: 0; width: 100vw; height: 100dvh; max-width: none; max-height: none; border: 0; border-radius: 0; animation: none; }

.message { width: 440px; }
.message .text { display: flex; gap: 12px; padding: 18px 18px 4px; min-height: 0; flex: 1; }
.message .text svg { width: 22px; height: 22px; stroke-width: 1; margin-top: 1px; }
.message .words { min-width: 0; flex: 1; display: flex; flex-direction: column; }
.message h2 { font-size: inherit; font-weight: 600; margin: 0 0 4px; overflow-wrap: anywhere; }
.message p { margin: 0; overflow-wrap: anywhere; user-select: text; white-space: pre-line; }
.message .detail { color: var(--faint); margin-top: 8px; overflow-y: auto; min-height: 0; }
.info { color: var(--info, light-dark(#2462b8, #7fb2f0)); }
.question { color: var(--focus); }
.warning { color: var(--warning, light-dark(#8a5a00, #e3b341)); }
.error { color: var(--error, light-dark(#b02e27, #f2897f)); }

footer { display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 8px; padding: 14px 18px 16px; }
footer button, .plain { border: 0; border-radius: 5px; padding: 5px 14px; min-height: 28px; background: var(--plain); color: var(--text); }
footer button:hover, .plain:hover { background: color-mix(in srgb, var(--plain), var(--text) 10%); }
footer .default { background: var(--strong); color: var(--sunk); font-weight: 500; }
footer .default:hover { background: var(--strong-over); }
footer button:disabled { opacity: 0.5; }
@media (max-width: 420px) { footer button { flex: 1 1 100%; } }

.menu {
  position: fixed; inset: auto; margin: 0; padding: 4px; border: 1px solid var(--menu-separator, var(--line)); border-radius: 7px;
  background: var(--menu-bg, var(--back)); color: var(--text); box-shadow: 0 6px 24px #0005;
  min-width: 180px; max-width: min(420px, 100vw - 8px); max-height: calc(100dvh - 8px); overflow-y: auto; user-select: none; scrollbar-width: thin;
}
.menu:focus-visible { outline: none; }
.menu [role=separator] { height: 1px; margin: 4px 6px; background: var(--menu-separator, var(--line)); }
.menu [role=menuitem] { display: flex; align-items: center; gap: 20px; padding: 4px 10px; border-radius: 4px; outline: none; }
.menu [role=menuitem]:focus, .menu [aria-expanded=true] { background: var(--over); }
.menu [aria-disabled=true] { opacity: 0.5; }
.menu .label { flex: 1; min-width: 0; }
.menu .sublabel { display: block; color: var(--faint); font-size: 0.88em; overflow: hidden; text-overflow: ellipsis; white-space: nowrap; direction: rtl; text-align: left; }
.menu kbd { font: inherit; color: var(--faint); }
.menu svg { width: 12px; height: 12px; color: var(--faint); margin-right: -4px; }

.files { width: 780px; height: 540px; }
.files header { display: flex; gap: 6px; padding: 12px 14px 10px; align-items: center; border-bottom: 1px solid var(--line); flex-wrap: wrap; }
.files h2 { font-size: inherit; font-weight: 600; margin: 0; flex: 1 0 100%; }
.files .tool { border: 0; background: none; border-radius: 5px; width: 28px; height: 28px; display: grid; place-items: center; color: var(--faint); }
.files .tool:hover { background: var(--over); color: var(--text); }
.files .tool[aria-pressed=true] { background: var(--over); color: var(--focus); }
.files .typed { position: relative; flex: 1; min-width: 0; display: flex; }
.files input, .files select { border: 1px solid var(--line); border-radius: 5px; background: var(--sunk); padding: 0 8px; height: 28px; min-width: 0; user-select: text; }
.files input { flex: 1; }
.files input:focus { outline: none; border-color: var(--focus); }
.files .completions { position: absolute; z-index: 1; top: 31px; left: 0; right: 0; max-height: 210px; overflow-y: auto; background: var(--menu-bg, var(--back)); border: 1px solid var(--line); border-radius: 6px; box-shadow: 0 6px 24px #0005; padding: 4px; scrollbar-width: thin; }
.files .completions:empty { display: none; }
.files .completions [role=option] { padding: 3px 8px; border-radius: 4px; overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
.files .completions [aria-selected=true], .files .completions [role=option]:hover { background: var(--over); }
.files .middle { flex: 1; min-height: 0; display: flex; }
.files nav { width: 168px; flex: none; overflow-y: auto; padding: 8px; border-right: 1px solid var(--line); scrollbar-width: thin; }
.files nav h3 { font-size: 0.85em; font-weight: 500; color: var(--faint); margin: 10px 8px 3px; }
.files nav h3:first-child { margin-top: 0; }
.files nav button { display: flex; gap: 8px; align-items: center; width: 100%; border: 0; background: none; text-align: left; padding: 3px 8px; border-radius: 4px; }
.files nav button span { overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
.files nav button:hover, .files nav [aria-current=true] { background: var(--over); }
.files nav svg { color: var(--faint); }
.files .content { flex: 1; min-width: 0; display: flex; flex-direction: column; }
.files .content > .row { margin: 6px 6px 0; }
.files .list { flex: 1; min-height: 0; overflow-y: auto; padding: 6px; scrollbar-width: thin; }
.files .list:focus-visible { outline: none; }
.files .row { display: grid; grid-template-columns: 16px minmax(0, 1fr) 5.4em 13.1em; gap: 8px; align-items: center; padding: 3px 8px; border-radius: 4px; content-visibility: auto; contain-intrinsic-height: 25px; }
.files .row span { overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
.files .row .more { color: var(--faint); text-align: right; font-variant-numeric: tabular-nums; }
.files .row svg { color: var(--faint); }
.files .row.folder svg { color: var(--focus); }
.files .row:hover { background: color-mix(in srgb, var(--over) 55%, transparent); }
.files .row[aria-selected=true] { background: var(--over); }
.files .list:focus .row.active { outline: 1px solid var(--focus); outline-offset: -1px; }
.files .note { color: var(--faint); text-align: center; padding: 40px 20px; overflow-wrap: anywhere; }
.files footer { border-top: 1px solid var(--line); padding: 10px 14px 12px; align-items: center; }
.files footer .name { flex: 1 1 240px; display: flex; gap: 8px; align-items: center; min-width: 0; }
.files footer select { max-width: 220px; }
.files footer .error { flex: 1 0 100%; }
.files footer .error:empty { display: none; }
@media (max-width: 420px) { .files footer button { flex: 1 1 0; } }
@media (max-width: 620px) {
  .files nav { display: none; }
  .files .row { grid-template-columns: 16px minmax(0, 1fr); }
  .files .row .more { display: none; }
}
`;
