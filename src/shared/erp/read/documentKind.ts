import type { ErpExecutor } from '../../db/executor';
import type { DocKey, LedgerSource } from '../../records/documents';
import { HISTORY_READINGS } from './history';
import { read } from './reading';

/** The kind of a stored document. None when it is gone, or when no screen shows it. */
export async function readKindOfStored(exec: ErpExecutor, { table, pk }: LedgerSource): Promise<DocKey | undefined> {
  const found = await read(exec, HISTORY_READINGS[table], [pk]);
  const [ledger] = [found.sales, found.purchases, found.deposits].flatMap((documents) => documents ?? []);
  const [other] = [found.proformas, found.quotes].flatMap((documents) => documents ?? []);
  return ledger?.docKey ?? other?.docKey;
}
