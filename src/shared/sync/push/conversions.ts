/*
 * Sends the unit conversions to the cloud as one list, then clears their `unsent` marks. The list
 * is read first, compared as text with the one last accepted, and posted when the two differ. The
 * marks go last, so a list that fails leaves its rows marked for a later run.
 */
import { isPlainObject } from '../../settings/merge';
import { isUnimplementedBackendRoute, type SyncRun } from '../run';
import { CONVERSION_UNSENT } from './references';
import { succeeded, type ListTask } from './task';

/** Unit conversions are sent as fields of their bigger unit. */
export const UNIT_CONVERSIONS: ListTask = {
  name: 'Unit Conversions',
  table: 'unit_conversions',
  due: CONVERSION_UNSENT,
  push: pushUnitConversions,
};

const LIST_SENT = 'unitConversionsPushed';

interface Conversion {
  id: number;
  /**
   * The cloud's ids of the two units, whereas `id` is this till's own key of the row.
   */
  big: number;
  small: number;
  factor: number;
  unsent: number;
}

async function pushUnitConversions(run: SyncRun): Promise<void> {
  // A conversion whose units don't both have a cloud id isn't read here, so it keeps its mark.
  const conversions = await run.inTurn((exec) =>
    exec.query<Conversion>(
      `SELECT conversion.id, big.remote_id AS big, small.remote_id AS small, factor, unsent
        FROM unit_conversions AS conversion
        JOIN units AS big ON big.id = big_unit_id JOIN units AS small ON small.id = small_unit_id
        WHERE big.remote_id IS NOT NULL AND small.remote_id IS NOT NULL AND factor > 0 ORDER BY conversion.id`,
    ),
  );
  // The cloud stores one conversion for each big unit. It gets the whole list whenever that has changed.
  const listed = new Map(conversions.map((one) => [one.big, one]));
  const units = [...listed.values()].map(({ big, small, factor }) => ({
    id: big,
    base_unit: small,
    operator: '*',
    operation_value: factor,
  }));
  const signature = JSON.stringify(units);
  if (units.length > 0 && signature !== run.getCursor(LIST_SENT)) {
    if (!(await sendList(run, units))) return;
    await run.setCursor(LIST_SENT, signature);
  }
  // Rows that lost their place in the map are cleared too. If ids 1 and 2 name the same big unit
  // with factors 12 and 24, the cloud gets 24 and both marks go.
  const marks = conversions
    .filter(({ unsent }) => unsent)
    .map(({ id }) => ({ sql: 'UPDATE unit_conversions SET unsent = 0 WHERE id = ?', params: [id] }));
  if (marks.length > 0) await run.inTurn((exec) => exec.writeTx(marks));
}

async function sendList(run: SyncRun, units: object[]): Promise<boolean> {
  try {
    const answer = await run.request('/api/sync/units-bulk', { method: 'POST', body: { units } });
    if (isPlainObject(answer) && succeeded(answer)) return true;
    run.log.warn('sync: pushUnitConversions not accepted');
    // Caught just below, where the failure is noted and false is answered.
    throw new Error('The cloud did not accept the unit conversions. They are kept and go again at the next sync.');
  } catch (error) {
    if (isUnimplementedBackendRoute(error)) run.log.warn('sync: pushUnitConversions failed');
    else run.failed('pushUnitConversions', error);
    return false;
  }
}
