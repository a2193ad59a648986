// Each till counts its documents by itself between two syncs. So all but the shop's first have a letter in their numbers:
// INV-B13 stands beside INV-13, and nobody's receipt ever names another sale.
import type { ErpExecutor } from '../../db/executor';
import { isPlainObject } from '../../settings/merge';
import { SERIES_KEY } from '../../erp/write/series';
import type { SyncRun } from '../run';

export const SERIES_PATH = '/api/books/series';

/** Asks for the series of this till. It runs first of all, as the next sale may be waiting for its number. */
export async function askForSeries(run: SyncRun): Promise<void> {
  const had = run.getSeries();
  const query = new URLSearchParams({ till: run.deviceId, ...(had !== undefined && { had }) });
  const answer = await run.request(`${SERIES_PATH}?${query.toString()}`);
  if (!isPlainObject(answer) || typeof answer.series !== 'string') return;
  const { series } = answer;
  if (series !== had) await run.setSeries(series);
  await run.inTurn((exec) => noteSeries(exec, series));
}

async function noteSeries(exec: ErpExecutor, series: string): Promise<void> {
  const [known] = await exec.query<{ value: string }>('SELECT value FROM app_kv WHERE key = ?', [SERIES_KEY]);
  if ((known?.value ?? '') !== series)
    await exec.writeTx([
      { sql: 'INSERT OR REPLACE INTO app_kv (key, value) VALUES (?, ?)', params: [SERIES_KEY, series] },
    ]);
}
