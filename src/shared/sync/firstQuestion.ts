// What a cycle asks before anything is sent or taken in.
import { messageOf } from '#basics/errors';
import { isPlainObject } from '../settings/merge';
import { heardOf, latestOf, noteHeard } from './heard';
import { lossIn } from './lostRecords';
import { bringBackLost } from './olderCloud';
import { countPending } from './push';
import { CycleEnded, isUnimplementedBackendRoute, type SyncRun } from './run';
import { noteNumbersAhead } from './saleNumbers';

/**
 * Asks for the last number that any till has given a sale, and whether the service has lost something that this till has
 * heard of. Then the cloud's ids may name other records, so without an answer the cycle ends.
 */
export async function askFirst(run: SyncRun): Promise<void> {
  if (!run.knowsExtensions) return;
  const heard = latestOf(await heardOf(run));
  const sends = heard !== '' && (await run.inTurn(countPending)) > 0;
  const query = heard && `?${new URLSearchParams({ heard, ...(sends && { sends: '1' }) }).toString()}`;
  try {
    const answer = await run.request(`/api/sync/sale-numbers${query}`);
    if (!isPlainObject(answer)) return;
    const loss = lossIn(answer);
    if (loss) await bringBackLost(run, loss);
    if (typeof answer.stamp === 'string') await noteHeard(run, { sent: answer.stamp });
    const last = isPlainObject(answer.last) ? answer.last : {};
    await run.inTurn((exec) => noteNumbersAhead(exec, last));
  } catch (error) {
    if (error instanceof CycleEnded) throw error;
    if (isUnimplementedBackendRoute(error)) return;
    if (heard) throw error;
    // At worst a sale gets a suffix to its number, so the cycle hasn't failed.
    run.log.warn(`sync: the sales' numbers are unknown: ${messageOf(error)}`);
  }
}
