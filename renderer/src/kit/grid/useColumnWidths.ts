import { useMemo, useState, type PointerEvent } from 'react';
import { sum } from '#basics/sum';
import { contentWidths, fitWidths, hideCutFigure, letNamesGiveWay, shareWidth } from './columnWidths';
import { pageZoom } from '../window/pageZoom';
import type { GridColumn, GridRow, RowList } from './gridModel';

/** A width that the user dragged, kept as long as the grid itself would still give the column the same width. */
interface Dragged {
  width: number;
  computed: number;
  least: number;
}

/** How wide a grid's columns are. `template` has their tracks in pixels. */
export function useColumnWidths(
  columns: readonly GridColumn[],
  rows: RowList,
  inView: readonly GridRow[],
  { available, measured, textScale }: { available: number; measured: boolean; textScale: number },
) {
  const whole = useLeastWidths(columns, rows, inView, textScale);
  const least = measured ? letNamesGiveWay(columns, whole, available, textScale) : whole;
  const [dragged, setDragged] = useState<Record<string, Dragged>>({});
  const computed = measured ? shareWidth(columns, least, available) : least;
  const wanted = columns.map(({ key }, index) => {
    const own = dragged[key];
    const width = computed[index] ?? 0;
    return own && own.computed === width && own.least === least[index] ? own.width : width;
  });
  const widths = measured ? hideCutFigure(columns, fitWidths(wanted, least, available), available) : wanted;

  /** Drags a column wider. */
  const resize = (event: PointerEvent<HTMLElement>, key: string, dir: 'ltr' | 'rtl'): void => {
    if (event.button !== 0) return;
    const index = columns.findIndex((column) => column.key === key);
    const start = widths[index] ?? 0;
    const smallest = least[index] ?? 0;
    const handle = event.currentTarget;
    const from = event.clientX;
    const drag = ({ clientX }: { clientX: number }): void => {
      const width = Math.max(smallest, start + ((clientX - from) / pageZoom()) * (dir === 'rtl' ? -1 : 1));
      setDragged((all) => ({ ...all, [key]: { width, computed: computed[index] ?? 0, least: smallest } }));
    };
    event.preventDefault();
    event.stopPropagation();
    handle.setPointerCapture(event.pointerId);
    handle.addEventListener('pointermove', drag);
    handle.addEventListener('lostpointercapture', () => handle.removeEventListener('pointermove', drag), {
      once: true,
    });
  };
  /** Whether they are wider than the grid, which then scrolls sideways. */
  const overflow = measured && sum(widths) > available;
  return { template: widths.map((width) => `${width}px`).join(' '), overflow, resize };
}

/**
 * The least width of each column. Where only a sample is measured, a column grows when a longer text comes into view,
 * and shrinks again only with another search: otherwise its width would change with each scroll and each new record.
 */
function useLeastWidths(
  columns: readonly GridColumn[],
  rows: RowList,
  inView: readonly GridRow[],
  textScale: number,
): readonly number[] {
  const { search } = rows;
  const sample = rows.sample();
  const fitted = useMemo(() => contentWidths(columns, sample, textScale), [columns, sample, textScale]);
  const widen = useMemo(() => {
    let widest: { search: string | undefined; widths: readonly number[] } | undefined;
    return (least: readonly number[], seen: readonly GridRow[], sought: string | undefined): readonly number[] => {
      const before = widest?.search === sought ? widest?.widths : undefined;
      const widths = contentWidths(columns, seen, textScale).map((width, index) =>
        Math.max(width, least[index] ?? 0, before?.[index] ?? 0),
      );
      widest = { search: sought, widths };
      return widths;
    };
  }, [columns, textScale]);
  return rows.isSampled ? widen(fitted, inView, search) : fitted;
}
