/*
 * Works out where a tour tip stands and which box gets the ring, from the live layout of the page.
 * `placeTourTip` tries the step's own target first and falls back to wider anchors when that one
 * isn't on screen. The helpers for each anchor share the clamps that keep a tip inside the window
 * and the overlap test that keeps it off things the user needs. Nothing is stored between calls,
 * so a caller has to ask again after the layout moves.
 */
import type { Editor } from '@tiptap/core';
import { type StepId, stepById } from '../getting-started/gettingStartedSteps';

export const TOUR_TIP_WIDTH = 260;
export const TOUR_SPOTLIGHT_PADDING = 4;
const TOUR_EDGE_MARGIN = 12;

export const PLUGIN_ACTIONS = '[data-onboarding="plugin-actions"]';
/** Of a plugin that can't be switched off. */
export const FIXED_PLUGIN_ACTIONS = '[data-onboarding="fixed-plugin-actions"]';
export const POPUPS = '[data-radix-popper-content-wrapper], .suggestion-popup';

export type Box = Record<'top' | 'left' | 'right' | 'bottom', number>;

export interface Placement {
  /** What gets the ring. */
  spot?: Box;
  /**
   * `arrow` names the side of the tip that faces the spot: a tip to the right of its target has
   * 'left'. Without it the tip lies over its spot, or has no side facing it squarely.
   */
  tip: { top: number; left: number; arrow?: 'up' | 'left' | 'right' };
}

/**
 * `room` is the window's size less the tip's. In a window 1000 wide, room is 740 and left ends up
 * between 12 and 728, so the right edge stops at 988. If the tip doesn't fit at all, the outer
 * `max` wins and it starts at 12.
 */
const clamp = (value: number, room: number) =>
  Math.max(TOUR_EDGE_MARGIN, Math.min(value, room - TOUR_EDGE_MARGIN));
const clampTipLeft = (x: number) => clamp(x, innerWidth - TOUR_TIP_WIDTH);
const clampTipTop = (y: number, height: number) => clamp(y, innerHeight - height);

/**
 * An element that is in the page but takes no space, such as one with `display: none`, counts as
 * absent, so the callers go on to their next anchor.
 */
function visibleRect(element: Element | null): Box | undefined {
  if (!element) return undefined;
  const { top, left, right, bottom } = element.getBoundingClientRect();
  return right > left && bottom > top ? { top, left, right, bottom } : undefined;
}

const rectOf = (selector: string) => visibleRect(document.querySelector(selector));
const rectsIn = (parent: ParentNode, selector: string): Box[] =>
  [...parent.querySelectorAll(selector)].flatMap((element) => visibleRect(element) ?? []);
const openPopupRects = () => rectsIn(document, POPUPS);

/**
 * The comparisons are strict, so boxes that merely touch don't overlap. A text cursor of zero
 * width still counts when it stands inside the other box.
 */
const rectsOverlap = (a: Box, b: Box) =>
  a.left < b.right && a.right > b.left && a.top < b.bottom && a.bottom > b.top;

const tipCovers = (top: number, left: number, height: number, boxes: Box[]) =>
  boxes.some((box) => rectsOverlap(box, { top, left, right: left + TOUR_TIP_WIDTH, bottom: top + height }));

function overEnvEditor(area: Box, height: number): Placement {
  const top = clampTipTop(area.bottom - height - 64, height);
  const left = clampTipLeft(area.right - TOUR_TIP_WIDTH - 24);
  // In a low window the variables reach down to there.
  const isInTheWay = tipCovers(
    top,
    left,
    height,
    rectsIn(document, '#main-editor :is(input, [data-variable-id])'),
  );
  return { spot: area, tip: { top, left: isInTheWay ? TOUR_EDGE_MARGIN : left } };
}

/**
 * Starts at the editor's top right and moves left of the card if they would collide: a card at 700
 * puts the tip at 700 - 260 - 12 = 428. The left position has to be settled first, because the
 * checks on height below use it.
 */
function overEditor(area: Box, editor: Editor, height: number): Placement {
  const right = clampTipLeft(area.right - TOUR_TIP_WIDTH - 16);
  const card = rectOf('#getting-started-card');
  // The open list of steps reaches up to there.
  const left =
    card && tipCovers(area.top + 16, right, height, [card])
      ? clampTipLeft(card.left - TOUR_TIP_WIDTH - TOUR_EDGE_MARGIN)
      : right;
  const covers = (top: number, boxes: Box[]) => tipCovers(top, left, height, boxes);
  const popups = openPopupRects();
  // The tips ask for the Run button and for typing at the cursor.
  const wanted = [
    ...popups,
    ...rectsIn(editor.view.dom, 'button[data-onboarding="run"]'),
    editor.view.coordsAtPos(editor.state.selection.head),
  ];
  const high = area.top + 16;
  const low = clampTipTop(area.bottom - height - 64, height);
  // The high place wins if it is clear of popups, Run buttons and the cursor, then the low one.
  // When neither is clear, only popups count: the tip stays high unless a popup is there, and goes
  // low otherwise.
  const top = [high, low].find((place) => !covers(place, wanted)) ?? (covers(high, popups) ? low : high);
  return { spot: area, tip: { top, left } };
}

const below = (spot: Box): Placement => ({
  spot,
  tip: { top: spot.bottom + TOUR_EDGE_MARGIN, left: clampTipLeft(spot.left), arrow: 'up' },
});

/**
 * The tip fits beside the card from `card.left` 284 on: 284 - 260 - 12 = 12, just the edge margin.
 * With less it goes above the card, without an arrow.
 */
function besideCard(card: Box, height: number): Placement {
  const left = card.left - TOUR_TIP_WIDTH - TOUR_EDGE_MARGIN;
  const top = clampTipTop(card.bottom - height, height);
  if (left >= TOUR_EDGE_MARGIN) return { spot: card, tip: { top, left, arrow: 'right' } };
  // No room beside it, and its commands must stay in sight.
  return {
    spot: card,
    tip: { top: clampTipTop(card.top - height - TOUR_EDGE_MARGIN, height), left: clampTipLeft(left) },
  };
}

/**
 * The order of the checks is the order of fallback. An `envEditor` step whose editor is closed
 * points at the picker, and `pluginActions` falls back to the sidebar. Any step can end at the
 * card, or at the window's lower right corner with no spot.
 */
export function placeTourTip(
  id: StepId,
  editor: Editor | null,
  isEnvEditorOpen: boolean,
  height: number,
): Placement {
  const { target } = stepById(id);
  const area = rectOf('#main-editor');
  if (target === 'editor' && editor && !editor.isDestroyed && area) return overEditor(area, editor, height);
  if (target === 'envEditor' && isEnvEditorOpen && area) return overEnvEditor(area, height);
  const picker = (target === 'env' || target === 'envEditor') && rectOf('[data-onboarding="env-selector"]');
  if (picker) return below(picker);
  const actions = target === 'pluginActions' && rectOf(PLUGIN_ACTIONS);
  if (actions) return below(actions);
  const sidebar = ['sidebar', 'plugins', 'pluginActions'].includes(target) && rectOf('#left-sidebar');
  if (sidebar) {
    const left = clampTipLeft(sidebar.right + TOUR_EDGE_MARGIN);
    return { spot: sidebar, tip: { top: clampTipTop(sidebar.top + 48, height), left, arrow: 'left' } };
  }
  const card = rectOf('#getting-started-card');
  if (card) return besideCard(card, height);
  return { tip: { top: innerHeight - height - 60, left: clampTipLeft(innerWidth - TOUR_TIP_WIDTH - 24) } };
}
