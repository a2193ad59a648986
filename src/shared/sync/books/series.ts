// Each till counts its documents by itself between two syncs. So it has letters of its own in their numbers, unless it was used
// alone before: INV-KM13 stands beside INV-13, and nobody's receipt ever names another sale.
import { isAny, type ErpExecutor } from '../../db/executor';
import { isPlainObject } from '../../settings/merge';
import { HAS_OTHER_TILLS_KEY, SERIES_KEY } from '../../erp/write/series';
import { note, noted } from '../../db/noted';
import type { SyncRun } from '../run';

export const SERIES_PATH = '/api/books/series';

/** I and O look like digits. */
const LETTERS = 'ABCDEFGHJKLMNPQRSTUVWXYZ';
const letter = (): string => LETTERS.charAt(Math.floor(Math.random() * LETTERS.length));

/** Made up by chance, as neither a copied till nor an older copy of the service knows which are taken. */
export const newSeries = (): string => letter() + letter();

/** A digit in it would be read as one of the number. */
export const isSeries = (text: string): boolean => /^[A-Z]*$/.test(text);

/** Asks for the series of this till. It runs first of all, as the next sale may be waiting for its number. */
export async function askForSeries(run: SyncRun): Promise<void> {
  const keep = async (series: string): Promise<void> => {
    if (series !== run.getSeries()) await run.setSeries(series);
    await run.inTurn((exec) => noteSeries(exec, series, !run.isAlone));
  };
  // Its own service may know the till by the former name of its computer, and take that for another one.
  if (run.isAlone) return keep(run.getSeries() ?? '');
  // An empty till can't know which numbers are on the shop's papers already.
  const isUsedAlone = await run.inTurn((exec) => isAny(exec, 'records'));
  // It may sell before the service answers, as that waits for the shop's owner to sign in here.
  if (!isUsedAlone && run.getSeries() === undefined) await keep(newSeries());
  const had = run.getSeries() || (isUsedAlone ? '' : undefined);
  const query = new URLSearchParams({ till: run.deviceId, ...(had !== undefined && { had }) });
  const answer = await run.request(`${SERIES_PATH}?${query.toString()}`);
  if (isPlainObject(answer) && typeof answer.series === 'string') await keep(answer.series);
}

/** Payments get their numbers in the books. */
export async function noteSeries(exec: ErpExecutor, series: string, hasOtherTills: boolean): Promise<void> {
  const notes = { [SERIES_KEY]: series, [HAS_OTHER_TILLS_KEY]: hasOtherTills ? '1' : '' };
  for (const [key, value] of Object.entries(notes))
    if (((await noted(exec, key)) ?? '') !== value) await exec.writeTx([note(key, value || null)]);
}
