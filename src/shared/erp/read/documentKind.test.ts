/*
 * Posts a document of each kind through the shop's own write, then checks that its kind can be
 * told from nothing but its table and key.
 */
import { expect, it } from 'vitest';
import { LEDGER_DOC_KEYS, NON_LEDGER_DOC_KEYS, type DocKey } from '../../records/documents';
import { DOC_KINDS } from '../../rules/documentKinds';
import { CUSTOMER, draftOf, openTestShop } from '../write/testShop';
import type { ErpWriteOp } from '../writeOp';
import { readKindOfStored } from './documentKind';

const draft = draftOf('sale-invoices');
/**
 * The cases are built from the two key lists, so a kind added to either is tested without a change
 * here.
 */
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
  // The document just posted has the highest id, so the next id has no row.
  const pk = shop.number(`SELECT max(id) FROM ${table}`);
  expect(await readKindOfStored(shop.exec, { table, pk })).toBe(docKey);
  expect(await readKindOfStored(shop.exec, { table, pk: pk + 1 })).toBeUndefined();
});
