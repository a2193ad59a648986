import { MADE_AS_INDEX } from './backups';
import { ITEM_CODES_SCHEMA } from './itemCodes';
import { ITEM_NAMES_INDEX } from './itemNames';
import { PAUSES_SCHEMA } from './losses';
import { SALE_NUMBERS_INDEX } from './saleNumbers';

/** The ids of records start far above those of owners' accounts, since both can stand in `created_by`. */
const FIRST_RECORD_ID = 1001;

/** The records of all shops lie in one table, whose columns `Row` explains. */
export const BOOKS_SCHEMA = `
  CREATE TABLE IF NOT EXISTS shops (
    account_id INTEGER PRIMARY KEY REFERENCES accounts(id) ON DELETE CASCADE,
    books_id TEXT NOT NULL,
    clock INTEGER NOT NULL DEFAULT 0
  );
  CREATE TABLE IF NOT EXISTS records (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    shop INTEGER NOT NULL,
    kind TEXT NOT NULL,
    list TEXT,
    stamp TEXT NOT NULL,
    gone INTEGER NOT NULL DEFAULT 0,
    client_uid TEXT,
    digest TEXT,
    lineage INTEGER,
    name TEXT,
    parent INTEGER,
    account INTEGER,
    price REAL NOT NULL DEFAULT 0,
    tally REAL NOT NULL DEFAULT 0,
    fields TEXT NOT NULL DEFAULT '{}'
  );
  INSERT INTO sqlite_sequence (name, seq)
    SELECT 'records', ${FIRST_RECORD_ID - 1} WHERE NOT EXISTS (SELECT 1 FROM sqlite_sequence WHERE name = 'records');
  CREATE INDEX IF NOT EXISTS records_list ON records (shop, list, stamp) WHERE list IS NOT NULL;
  CREATE UNIQUE INDEX IF NOT EXISTS records_client_uid ON records (shop, kind, client_uid) WHERE client_uid IS NOT NULL;
  CREATE UNIQUE INDEX IF NOT EXISTS records_name ON records (shop, kind, name) WHERE name IS NOT NULL;
  CREATE INDEX IF NOT EXISTS records_name_in_any_case ON records (shop, kind, name COLLATE NOCASE) WHERE name IS NOT NULL;
  CREATE INDEX IF NOT EXISTS records_lineage ON records (lineage) WHERE lineage IS NOT NULL;
  CREATE INDEX IF NOT EXISTS records_parent ON records (parent) WHERE parent IS NOT NULL;
  CREATE INDEX IF NOT EXISTS records_account ON records (account, kind) WHERE account IS NOT NULL;
  ${SALE_NUMBERS_INDEX}
  ${ITEM_NAMES_INDEX}
  ${MADE_AS_INDEX}
  ${ITEM_CODES_SCHEMA}
  ${PAUSES_SCHEMA}
  CREATE TABLE IF NOT EXISTS shares (
    payment INTEGER NOT NULL,
    bill INTEGER NOT NULL,
    party INTEGER,
    asked REAL NOT NULL,
    granted REAL NOT NULL DEFAULT 0,
    UNIQUE (payment, bill)
  );
  CREATE INDEX IF NOT EXISTS shares_bill ON shares (bill, payment);
  CREATE INDEX IF NOT EXISTS shares_party ON shares (party);
  CREATE TABLE IF NOT EXISTS pictures (
    name TEXT PRIMARY KEY,
    item INTEGER NOT NULL UNIQUE,
    type TEXT NOT NULL,
    bytes BLOB NOT NULL
  );
`;
