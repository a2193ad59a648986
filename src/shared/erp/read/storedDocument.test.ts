/*
 * Writes one document of each key into a new shop and reads it back by table and row id, to see
 * that readStored finds its kind again from what was stored.
 */
import { expect, it } from 'vitest';
import { LEDGER_DOC_KEYS, NON_LEDGER_DOC_KEYS, type DocKey } from '../../records/documents';
import { DOC_KINDS } from '../../rules/documentKinds';
import { CUSTOMER, draftOf, openTestShop } from '../write/testShop';
import type { ErpWriteOp } from '../writeOp';
import { readStored } from './storedDocument';

const draft = draftOf('sale-invoices');
const writes: [DocKey, ErpWriteOp][] = [
  ...LEDGER_DOC_KEYS.map((docKey): [DocKey, ErpWriteOp] => [
    docKey,
    { kind: 'postLedgerTxn', draft: { ...draft, docKey, partyId: CUSTOMER } },
  ]),
  ...NON_LEDGER_DOC_KEYS.map((docKey): [DocKey, ErpWriteOp] => [
    docKey,
    { kind: 'postNonLedgerDoc', draft: { ...draft, docKey, partyId: CUSTOMER } },
  ]),
];

it.each(writes)('tells a stored %s by its key', async (docKey, op) => {
  const shop = openTestShop();
  await shop.write(op);
  const { table } = DOC_KINDS[docKey];
  const pk = shop.number(`SELECT max(id) FROM ${table}`);
  const { posted, offered } = await readStored(shop.exec, { table, pk });
  // Only one of the two is set, and the other adds an undefined that toContain passes over.
  expect([posted?.docKey, offered?.docKey]).toContain(docKey);
  // No row has an id above the largest. toEqual ignores undefined properties, so two unset ones
  // equal {}.
  expect(await readStored(shop.exec, { table, pk: pk + 1 })).toEqual({});
});
