import type { ErpExecutor } from '../../db/executor';
import type { LedgerSource, LedgerTxnRow, NonLedgerDocRow } from '../../records/documents';
import { HISTORY_READINGS } from './history';
import { read } from './reading';

interface StoredDocument {
  posted?: LedgerTxnRow;
  offered?: NonLedgerDocRow;
}

/** A stored document, which is one of the two. Neither when it is gone, or when no screen shows it. */
export async function readStored(exec: ErpExecutor, { table, pk }: LedgerSource): Promise<StoredDocument> {
  const { sales, purchases, deposits, proformas, quotes } = await read(exec, HISTORY_READINGS[table], [pk]);
  return { posted: sales?.[0] ?? purchases?.[0] ?? deposits?.[0], offered: proformas?.[0] ?? quotes?.[0] };
}
