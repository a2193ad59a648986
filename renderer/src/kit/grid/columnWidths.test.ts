/*
 * Checks the width functions on small grids whose results can be worked out by hand: first the
 * widths that the content needs, then how names shrink, spare width is shared out and a drag is
 * evened out.
 */
import { describe, expect, it } from 'vitest';
import { contentWidths, fitWidths, hideCutFigure, letNamesGiveWay, shareWidth } from './columnWidths';
import type { GridColumn, GridRow } from './gridModel';

describe('column widths', () => {
  const column = (key: string, width?: number): GridColumn => ({ key, label: key, width });

  it('come from the widest text, where no text can be measured', () => {
    const rows: GridRow[] = [{ id: 1, cells: { '#': 1, Date: '01/01/2024' } }];
    // Without a canvas a character counts as 7px. '#' needs 7 + 18 + 20 = 45 and is raised to 56;
    // the date needs 70 + 20 = 90.
    expect(contentWidths([column('#'), column('Date')], rows)).toEqual([56, 90]);
  });

  it('share the spare width by weight, the last one taking the rest', () => {
    const columns = [column('a', 110), column('b', 130), column('c', 120)];
    // The spare 450 is split by 110, 130 and 120 of 360: 137 and 162 after rounding down, and the
    // last column takes 231, up to 720.
    expect(shareWidth(columns, [90, 100, 80], 720)).toEqual([227, 262, 231]);
    expect(shareWidth(columns, [90, 100, 80], 270)).toEqual([90, 100, 80]);
    expect(shareWidth(columns, [90, 100, 80], 100)).toEqual([90, 100, 80]);
  });

  it('are taken from the longest names where not all texts fit, and never from a figure', () => {
    const columns: GridColumn[] = [
      { key: 'date', label: 'Date', sortType: 'date' },
      { key: 'party', label: 'Party' },
      { key: 'ref', label: 'Ref No', sortType: 'text' },
      { key: 'item', label: 'Item' },
      { key: 'balance', label: 'Balance', align: 'right', sortType: 'num' },
    ];
    const whole = [100, 500, 90, 300, 160];
    expect(letNamesGiveWay(columns, whole, 1200)).toEqual(whole);
    // The other columns hold 350, which leaves 650 for two names. The 300 is under its half of 325
    // and stays whole, so the longer one gets the remaining 350.
    expect(letNamesGiveWay(columns, whole, 1000)).toEqual([100, 350, 90, 300, 160]);
    expect(letNamesGiveWay(columns, whole, 850)).toEqual([100, 250, 90, 250, 160]);
    expect(letNamesGiveWay(columns, whole, 400)).toEqual([100, 120, 90, 120, 160]);
  });

  it('leave names the room of the figures that are out of sight in any case', () => {
    const price = (key: string): GridColumn => ({ ...column(key), align: 'right', sortType: 'num' });
    const columns = [column('Name'), price('Price'), price('Cost'), price('Stock')];
    // At a quarter of the grid, 150, the name still leaves Stock cut. Stock is then given up, and
    // the name takes the 200 left beside Price and Cost.
    expect(letNamesGiveWay(columns, [600, 200, 200, 200], 600)).toEqual([200, 200, 200, 200]);
    expect(letNamesGiveWay(columns, [600, 200, 200, 200], 700)).toEqual([300, 200, 200, 200]);
  });

  it('leave no figure cut at the edge, and a name as it is', () => {
    const columns: GridColumn[] = [column('Party'), column('Phone'), { ...column('Balance'), align: 'right' }];
    expect(hideCutFigure(columns, [150, 100, 90], 300)).toEqual([175, 125, 90]);
    expect(hideCutFigure(columns, [150, 100, 90], 340)).toEqual([150, 100, 90]);
    // Here the edge falls in Phone, a name, which may be cut.
    expect(hideCutFigure(columns, [150, 100, 90], 200)).toEqual([150, 100, 90]);
    expect(hideCutFigure(columns.slice(2), [90], 50)).toEqual([90]);
  });

  it('fit again after a drag: the last columns give way first, down to their least', () => {
    // The missing 100 is taken from the right: 20, then 50, then 30.
    expect(fitWidths([300, 200, 100], [50, 150, 80], 500)).toEqual([270, 150, 80]);
    expect(fitWidths([100, 100, 100], [50, 50, 50], 500)).toEqual([100, 100, 300]);
  });
});
