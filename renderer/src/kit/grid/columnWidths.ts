import { sum } from '#basics/sum';
import { getLightThemeFor } from '../theme/accents';
import { USUAL_TEXT } from '../theme/textSize';
import type { GridColumn, GridRow } from './gridModel';

export const SELECTION_WIDTH = 36;
export const ACTIONS_WIDTH = 44;
const DEFAULT_WEIGHT = 130;
const CELL_PADDING = 20;
const SORT_ARROW = 18;
const WARNING_SIGN = 20;
const SMALLEST_COLUMN = 56;
/** The width down to which a long name gives way. It still tells one party from another. */
const CUT_NAME = 120;
/** The share of the grid that a long name keeps where the grid scrolls sideways in any case. */
const NAME_IN_WIDE_GRID = 0.25;
// Must be the font of the cells. Measured in another one, the columns would get too wide and push amounts out of sight.
const CELL_FONT = `600 ${USUAL_TEXT}px ${getLightThemeFor('').fontFamilyBase}`;
const UNMEASURED_CHARACTER = 7;

let drawing: CanvasRenderingContext2D | null | undefined;
function drawingContext(): CanvasRenderingContext2D | null {
  if (drawing === undefined) {
    drawing = typeof document === 'undefined' ? null : document.createElement('canvas').getContext('2d');
    if (drawing) drawing.font = CELL_FONT;
  }
  return drawing;
}

/** The width in pixels of a text as a grid's cell sets it. */
function textWidth(text: string): number {
  return drawingContext()?.measureText(text).width ?? text.length * UNMEASURED_CHARACTER;
}

/** By character code, 0 until it is measured. Every letter of every cell is looked up here. */
const characterWidths = new Float32Array(2 ** 16);
function estimatedWidth(text: string): number {
  let width = 0;
  for (let index = 0; index < text.length; index++) {
    const code = text.charCodeAt(index);
    // A mark above a letter has no width, and is measured only once all the same.
    width += characterWidths[code] ||= textWidth(text.charAt(index)) || Number.EPSILON;
  }
  return width;
}

/**
 * The least width at which each column shows its header and every cell whole.
 * Measuring a text costs far more than adding up its letters, so only the text that comes out widest is measured.
 */
export function contentWidths(columns: readonly GridColumn[], rows: readonly GridRow[], textScale = 1): number[] {
  return columns.map(({ key, label }) => {
    let widest = '';
    let estimate = 0;
    let sign = 0;
    for (const row of rows) {
      if (row.warnings?.[key]) sign = WARNING_SIGN;
      const cell = row.cells[key];
      if (cell === null || cell === undefined) continue;
      const text = String(cell);
      const width = estimatedWidth(text);
      if (width > estimate) {
        estimate = width;
        widest = text;
      }
    }
    const header = typeof label === 'string' ? textWidth(label) : 0;
    const content = Math.max(header * textScale + SORT_ARROW, textWidth(widest) * textScale + sign);
    return Math.max(SMALLEST_COLUMN, Math.ceil(content) + CELL_PADDING);
  });
}

/**
 * The least widths where those of the whole texts don't fit: the longest names are cut, so that the figures after them
 * stay in sight. A figure or a date is never cut, as it would read like another one. Where some columns stay out of sight
 * even so, the names before them keep more room.
 */
export function letNamesGiveWay(
  columns: readonly GridColumn[],
  least: readonly number[],
  available: number,
  textScale = 1,
): number[] {
  const isName = columns.map(holdsNames);
  const names = least.filter((_width, index) => isName[index]).sort((a, b) => a - b);
  let left = available - sum(least.filter((_width, index) => !isName[index]));
  let longest = Infinity;
  for (const [index, width] of names.entries()) {
    const share = left / (names.length - index);
    if (width > share) {
      longest = Math.max(Math.floor(share), CUT_NAME * textScale);
      break;
    }
    left -= width;
  }
  const cutTo = (most: number): number[] =>
    least.map((width, index) => (isName[index] ? Math.min(width, most) : width));
  const fitting = cutTo(longest);
  if (sum(fitting) <= available) return fitting;
  const widths = cutTo(Math.max(longest, Math.floor(available * NAME_IN_WIDE_GRID)));
  const shown = beforeCutFigure(columns, widths, available);
  if (shown === widths.length) return widths;
  const ofShown = letNamesGiveWay(columns.slice(0, shown), least.slice(0, shown), available, textScale);
  return [...ofShown, ...widths.slice(shown)];
}

/** The width of each column once spare width is shared out by weight. The last one takes what rounding leaves. */
export function shareWidth(columns: readonly GridColumn[], least: readonly number[], available: number): number[] {
  const spare = available - sum(least);
  if (spare <= 0) return [...least];
  const weights = columns.map(({ width }) => width || DEFAULT_WEIGHT);
  const totalWeight = sum(weights) || 1;
  const widths = least.map((width, index) => width + Math.floor((spare * (weights[index] ?? 0)) / totalWeight));
  const last = widths.length - 1;
  if (last >= 0) widths[last] = Math.max(least[last] ?? 0, available - sum(widths.slice(0, last)));
  return widths;
}

/** The widths after a drag. What is missing is taken from the last columns first; what is spare goes to the last. */
export function fitWidths(widths: readonly number[], least: readonly number[], available: number): number[] {
  const fitted = [...widths];
  const last = fitted.length - 1;
  let missing = sum(fitted) - available;
  if (missing < 0 && last >= 0) fitted[last] = (fitted[last] ?? 0) - missing;
  for (let index = last; index >= 0 && missing > 0; index--) {
    const width = fitted[index] ?? 0;
    const given = Math.min(missing, Math.max(0, width - (least[index] ?? 0)));
    fitted[index] = width - given;
    missing -= given;
  }
  return fitted;
}

/**
 * The widths of columns that are wider than the grid. A figure at its edge would be cut, and read like a smaller one, so
 * the columns before it take the room that there is for a part of it.
 */
export function hideCutFigure(columns: readonly GridColumn[], widths: readonly number[], available: number): number[] {
  const shown = beforeCutFigure(columns, widths, available);
  if (shown === widths.length) return [...widths];
  return [...shareWidth(columns.slice(0, shown), widths.slice(0, shown), available), ...widths.slice(shown)];
}

/** How many columns stand before a figure that the grid's edge would cut; all of them where it cuts none. */
function beforeCutFigure(columns: readonly GridColumn[], widths: readonly number[], available: number): number {
  let end = 0;
  const cut = widths.findIndex((width) => (end += width) > available);
  const column = columns[cut];
  return cut < 1 || !column || holdsNames(column) ? widths.length : cut;
}

/** Whether its texts may be cut, or stand on two lines. */
export const holdsNames = ({ align, sortType = 'text' }: Pick<GridColumn, 'align' | 'sortType'>): boolean =>
  align !== 'right' && sortType === 'text';
