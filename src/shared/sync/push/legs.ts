import type { Row } from '../../db/rows';
import type { LegExtensions } from '../protocolExtensions';
import { LEG_OF } from '../unsent';
import type { Building } from './task';

/**
 * A money leg: the entry by which a payment, expense or deposit moved an account's balance. Its `a_id` is the account's
 * cloud id.
 */
type Leg = Row<'bank_go'>;

/** The money leg of a row, or null when it moved no account. Throws `Waiting` for an account that was never sent. */
export async function legOf({ exec, refs }: Building, owner: keyof typeof LEG_OF, id: number): Promise<Leg | null> {
  const [leg] = await exec.query<Leg>(`SELECT * FROM bank_go WHERE item_id = ? AND ${LEG_OF[owner]} ORDER BY id`, [id]);
  const a_id = leg ? await refs.of('accounts', leg, 'a_id', 'its bank_go account') : null;
  return leg && a_id ? { ...leg, a_id } : null;
}

export const legExtensions = (leg: Leg | null): LegExtensions => ({
  a_id: leg?.a_id ?? null,
  leg_timestamp: leg?.timestamp ?? null,
  leg_notes: leg?.notes ?? null,
});
