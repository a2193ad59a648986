import type { Row } from '../../db/rows';
import type { LegExtensions } from '../protocolExtensions';
import { LEG_OF } from '../unsent';
import type { Building } from './task';

/** The money that a row moved. Its `a_id` is the cloud's. */
type Leg = Row<'bank_go'>;

/** None where the row moved no account. Waits for an account that is unsent. */
export async function legOf({ exec, refs }: Building, owner: keyof typeof LEG_OF, id: number): Promise<Leg | null> {
  const [leg] = await exec.query<Leg>(`SELECT * FROM bank_go WHERE item_id = ? AND ${LEG_OF[owner]} ORDER BY id`, [id]);
  const a_id = leg ? await refs.of('accounts', leg, 'a_id') : null;
  return leg && a_id ? { ...leg, a_id } : null;
}

export const legExtensions = (leg: Leg | null): LegExtensions => ({
  a_id: leg?.a_id ?? null,
  leg_timestamp: leg?.timestamp ?? null,
  leg_notes: leg?.notes ?? null,
});
