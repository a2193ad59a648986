// A restored shop has to stay as the backup has it, while the cloud holds what was changed since. So the restored books
// are compared with the cloud's, and marked as if the user had just undone those changes by hand: what the backup doesn't
// know was deleted, what differs was edited, and what the cloud has deleted is new. From then on the sync needs to know
// nothing of a restore, and the shop's other tills hear of it like of any change.
//
// The cloud's books are attached to the connection as `cloud`: the books that the restore replaced, which hold what this
// till knew of them, or a copy that was just pulled.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { TableName } from '../../db/rows';
import { TABLES } from '../../db/tables';
import { A_TYPE_CASH, DEFAULT_WAREHOUSE_ID, LOAN_ENTRY_TYPE } from '../../erp/codes';
import { BOOK_COLUMNS, type BookTable } from '../../erp/read/columns';
import { DELETED_TAVO_SOURCE, DELETED_TAVO_TYPE as DELETED, type DeletionSource } from '../../erp/write/deletions';
import { linkToCloudBooks, linkedCloudBooks } from '../cloudBooks';
import { SYNC_USER } from '../linkCreate';
import { nameRowsAnew } from '../firstDevice';
import { TAKE_OVER_HEARD } from '../heard';
import { NAMED, namesUnknown } from '../naming';
import { SYNCED, deletionTypeOf, keyOf, type SyncedTable } from '../sharing';
import { LEG_OF, LOAN_SETTLEMENT_PENDING } from '../unsent';
import { haveSameKeys } from '../sameBooks';

interface Comparison {
  /** Where the cloud's books come from. Only the books that were replaced hold what this till had not sent yet. */
  with: 'replaced' | 'pulled';
  /** Tables that can't be compared, as the cloud doesn't list them. */
  unlisted?: ReadonlySet<TableName>;
  /** Stored in the same transaction. */
  along?: readonly SqlStatement[];
}

/** Marks all that the cloud has to hear of, in one transaction. */
export async function undoLaterChanges(
  exec: ErpExecutor,
  { with: source, unlisted = new Set(), along = [] }: Comparison,
): Promise<void> {
  const staff = source === 'replaced' ? await keptStaff(exec) : [];
  await linkToCloudBooks(exec, await linkedCloudBooks(exec, 'cloud'), async () => undefined);
  const hasSameKeys = await haveSameKeys(exec);
  const tables = COMPARED.filter((table) => !unlisted.has(table));
  await exec.writeTx([
    ...(hasSameKeys ? tables.flatMap(takeOverIds) : []),
    ...(unlisted.has('adjustments') ? [] : [TAKE_OVER_ADJUSTMENTS]),
    ...takeOverPending(hasSameKeys, tables),
    ...(hasSameKeys ? tables.filter(isDocument).flatMap((table) => sendAnew(table, isEditedElsewhere(table))) : []),
    ...tables.flatMap((table) => sendAnew(table, `${table}.remote_id IS NOT NULL AND NOT ${isIn('cloud', table)}`)),
    ...tables.flatMap(markEdited),
    ...(unlisted.has('units') ? [] : [MARK_CONVERSIONS]),
    ...tables.flatMap((table) => reportDeleted('cloud', table, `NOT ${isIn('main', table)}${SPARED[table] ?? ''}`)),
    // These take cloud ids away from rows, whose old copies would be reported twice above.
    ...tables.filter(isNumbered).flatMap((table) => sendAnew(table, hasOtherNumber(table), { replaces: true })),
    ...tables.flatMap(followNewIds),
    ...(unlisted.has('adjustments') ? [] : TAKE_BACK_ADJUSTMENTS),
    ...staff,
    ...(source === 'replaced' ? [TAKE_OVER_HEARD] : []),
    await nameRowsAnew(exec, COMPARED),
    ...along,
  ]);
}

/**
 * Undoes the later changes only to learn whether there are any: the caller has to roll back what this has written. What
 * the backup itself had still to send doesn't count.
 */
export async function tryUndo(exec: ErpExecutor): Promise<boolean> {
  const isAny = async (conditions: readonly string[]): Promise<boolean> => {
    for (const condition of conditions) if ((await exec.query(`SELECT 1 WHERE ${condition}`)).length > 0) return true;
    return false;
  };
  const takenBack = async () =>
    (
      await exec.query<{ count: number }>(
        'SELECT (SELECT count(*) FROM deleted_tavo) + (SELECT count(*) FROM adjustments) AS count',
      )
    )[0]?.count;
  if (await haveSameKeys(exec)) await exec.writeTx(COMPARED.flatMap(takeOverIds));
  if (await isAny(COMPARED.flatMap(isEditedInCloud))) return true;
  const before = await takenBack();
  await undoLaterChanges(exec, { with: 'replaced' });
  return (await takenBack()) !== before;
}

function isEditedInCloud(table: SyncedTable): string[] {
  const { changedAt } = SYNCED[table];
  if (!changedAt) return [];
  return [
    `EXISTS (SELECT 1 FROM main.${table} JOIN cloud.${table} AS known ON known.remote_id = ${table}.remote_id
      WHERE known.${changedAt} IS NOT ${table}.synced_last_updated AND NOT ${isAlike(table)})`,
  ];
}

/**
 * Documents come first, as others name them. Who may sign in is no matter of the books: a dismissed salesman doesn't
 * come back with an old backup.
 */
const COMPARED = (Object.keys(SYNCED) as SyncedTable[])
  .filter((table) => !SYNCED[table].keepsRemoved)
  .sort((a, b) => Number(isDocument(b)) - Number(isDocument(a)));

const DOCUMENTS = ['sales', 'purchases'] as const;

function isDocument(table: SyncedTable): table is (typeof DOCUMENTS)[number] {
  return table === 'sales' || table === 'purchases';
}

/** Whether the books of that name have the row with the same cloud id. */
const isIn = (books: 'main' | 'cloud', table: SyncedTable): string =>
  `remote_id IN (SELECT remote_id FROM ${books}.${table} WHERE remote_id IS NOT NULL)`;

/**
 * Gives a row the cloud id that it got after the backup, when it was first sent or replaced. Only books of one till have
 * the same keys.
 */
function takeOverIds(table: SyncedTable): SqlStatement[] {
  const { changedAt } = SYNCED[table];
  const key = keyOf(table);
  return [
    {
      sql: `UPDATE ${table} SET remote_id = known.remote_id, sync = 1${changedAt ? `, synced_last_updated = ${table}.${changedAt}` : ''}
        FROM cloud.${table} AS known WHERE known.${key} = ${table}.${key}
          AND iif(known.remote_id IS NULL, known.sync = 1 AND ${table}.remote_id IS NULL, NOT EXISTS (
            SELECT 1 FROM main.${table} AS other WHERE other.remote_id = known.remote_id))
          AND NOT coalesce(${table}.${isIn('cloud', table)}, 0)`,
    },
  ];
}

/**
 * An adjustment that was sent after the backup has another key in the books of another till, and the cloud would keep it
 * beside the backup's. Its reference tells when it was made. Those of several items may have the same one.
 */
const TAKE_OVER_ADJUSTMENTS: SqlStatement = {
  sql: `UPDATE adjustments SET remote_id = known.remote_id, sync = 1
    FROM (SELECT own.id, sent.remote_id FROM main.adjustments AS own
      CROSS JOIN main.adjustment_items AS own_line ON own_line.adjustment_id = own.id
      CROSS JOIN main.products AS own_item ON own_item.id = own_line.product_id
      CROSS JOIN cloud.products AS item ON item.remote_id = own_item.remote_id
      CROSS JOIN cloud.adjustment_items AS line ON line.product_id = item.id
      CROSS JOIN cloud.adjustments AS sent ON sent.id = line.adjustment_id AND sent.reference_no = own.reference_no
      WHERE own.remote_id IS NULL AND sent.remote_id IS NOT NULL) AS known
    WHERE adjustments.id = known.id`,
};

/** Whether another till has edited the document since. Then the later form has the same key here, and another cloud id. */
const isEditedElsewhere = (table: 'sales' | 'purchases'): string =>
  `${table}.remote_id IS NOT NULL AND ${table}.id IN (
    SELECT replaced_by FROM cloud.deleted_tavo AS earlier WHERE type = ${deletionTypeOf(table)} AND NOT EXISTS (
      SELECT 1 FROM main.deleted_tavo AS known
      WHERE known.type = earlier.type AND known.del_id = earlier.del_id AND known.replaced_by IS NOT NULL))`;

const isNumbered = (table: SyncedTable): boolean => isDocument(table) || table === 'quotes';

/**
 * Whether the cloud has the document under another number than the backup. It got a suffix if another till had taken its
 * number, which is free again once that till's document is deleted.
 */
const hasOtherNumber = (table: SyncedTable): string =>
  `EXISTS (SELECT 1 FROM cloud.${table} AS known
    WHERE known.remote_id = ${table}.remote_id AND known.reference_no <> ${table}.reference_no)`;

const IS_AS_SENT = `(record_table <> 'bank_go' OR local_id IN (SELECT id FROM cloud.bank_go))`;

/** Each shop has cash. A backup from before the first sale just has no account for it yet. */
const IS_CASH = `a_type IS '${A_TYPE_CASH}'`;

const PENDING_COLUMNS = 'client_uid, deleted_as, reference, replaces';

/**
 * Takes over what the till had sent without an answer. A row of the backup is due as an edit once the cloud has said
 * its id, and one that the backup doesn't have is then reported as deleted. The backup's own entries are out of date.
 */
function takeOverPending(hasSameKeys: boolean, tables: readonly SyncedTable[]): SqlStatement[] {
  const sent = (table: SyncedTable) => `SELECT local_id FROM unanswered_creates WHERE record_table = '${table}'`;
  return [
    { sql: `DELETE FROM unanswered_creates WHERE record_table IN (${COMPARED.map((table) => `'${table}'`).join()})` },
    {
      // Reported once more, this would delete the new form of an edited document too.
      sql: `UPDATE deleted_tavo SET sync = 1 WHERE sync = 0 AND replaced_by IS NOT NULL AND EXISTS (
        SELECT 1 FROM cloud.deleted_tavo AS known WHERE known.type = deleted_tavo.type AND known.del_id = deleted_tavo.del_id
          AND known.sync = 1 AND known.replaced_by IS NOT NULL)`,
    },
    // The later form of an edited document is deleted, and a replacement of a deleted one would change nothing.
    { sql: 'UPDATE deleted_tavo SET replaced_by = NULL WHERE sync = 0' },
    {
      // No row has a negative key. An entry whose account was deleted since is gone in the cloud too, so it goes anew.
      sql: `INSERT OR REPLACE INTO unanswered_creates (record_table, local_id, ${PENDING_COLUMNS})
        SELECT record_table, iif(${hasSameKeys ? IS_AS_SENT : '0'}, local_id, -local_id), ${PENDING_COLUMNS}
        FROM cloud.unanswered_creates
        WHERE record_table <> 'accounts' ${hasSameKeys ? 'OR local_id IN (SELECT a_id FROM main.accounts)' : ''}
          OR local_id NOT IN (SELECT a_id FROM cloud.accounts WHERE ${IS_CASH})`,
    },
    ...DOCUMENTS.map((table) => ({
      // The backup's form must not go up under the name of a later one, whose record is reported as deleted.
      sql: `UPDATE unanswered_creates SET reference = NULL
        WHERE record_table = '${table}' AND replaces IS NOT NULL AND local_id NOT IN (SELECT id FROM ${table})`,
    })),
    {
      sql: `INSERT INTO deleted_tavo (user_id, del_id, type, sync, reference)
        SELECT user_id, del_id, type, sync, reference FROM cloud.deleted_tavo WHERE sync = 0`,
    },
    ...DOCUMENTS.map((table) => ({
      // The cloud may have the new form already, under the name by which it is sent again.
      sql: `UPDATE deleted_tavo SET replaced_by = local_id FROM unanswered_creates
        WHERE sync = 0 AND type = ${deletionTypeOf(table)} AND record_table = '${table}' AND replaces = del_id AND local_id > 0`,
    })),
    {
      sql: `INSERT INTO product_deletes (product_id, remote_product_id)
        SELECT product_id, remote_product_id FROM cloud.product_deletes WHERE sync = 0`,
    },
    ...tables.map((table) => ({
      sql: `UPDATE ${table} SET sync = 0, remote_id = NULL${SYNCED[table].changedAt ? `, synced_last_updated = ${EDITED}` : ''}
        WHERE ${keyOf(table)} IN (${sent(table)})`,
    })),
  ];
}

/** For `synced_last_updated`: no time of change equals it. */
const EDITED = "''";

/**
 * Has rows sent as new ones, and reports their old copies as deleted in case they are still there. A document that
 * `replaces` its old copy stays the same one for the other tills, with what only they know of it.
 */
function sendAnew(table: SyncedTable, where: string, { replaces = false } = {}): SqlStatement[] {
  const { changedAt } = SYNCED[table];
  const keys = `SELECT ${keyOf(table)} FROM ${table} WHERE ${where}`;
  const payments = isDocument(table) && `${table === 'sales' ? 'sale_id' : 'purchase_id'} IN (${keys})`;
  const owner = isDocument(table) ? 'payments' : table;
  const owners = payments ? `SELECT id FROM payments WHERE ${payments}` : keys;
  return [
    ...reportDeleted('main', table, where, replaces && isDocument(table) ? 'id' : 'NULL'),
    ...(owner === 'payments' || owner === 'expenses' || owner === 'deposits'
      ? [{ sql: `UPDATE bank_go SET sync = 0 WHERE ${LEG_OF[owner]} AND item_id IN (${owners})` }]
      : []),
    ...(payments
      ? [
          {
            sql: `UPDATE payments SET sync = 0, remote_id = NULL, synced_last_updated = last_updated WHERE ${payments}`,
          },
        ]
      : []),
    {
      sql: `UPDATE ${table} SET sync = 0, remote_id = NULL${changedAt ? `, synced_last_updated = ${changedAt}` : ''} WHERE ${where}`,
    },
  ];
}

/** Has the cloud's copy of a row stay where the backup lacks the row. */
const SPARED: Partial<Record<SyncedTable, string>> = { accounts: ` AND NOT ${IS_CASH}` };

/** Has the cloud delete its copies of these rows. It keeps units and adjustments for ever. */
function reportDeleted(
  books: 'main' | 'cloud',
  table: SyncedTable,
  where: string,
  replacedBy = 'NULL',
): SqlStatement[] {
  const [type] = SYNCED[table].deletedAs ?? [];
  if (type === undefined) return [];
  const source: DeletionSource | null = DELETED_TAVO_SOURCE[type];
  const typeOfRow =
    table === 'bank_go'
      ? `iif(bank_go.type IS ${LOAN_ENTRY_TYPE} OR ${LOAN_SETTLEMENT_PENDING}, ${DELETED.loanTxn}, ${DELETED.moneyTxn})`
      : type;
  // The payments of a document are deleted with it.
  const rows = `FROM ${books}.${table} WHERE remote_id IS NOT NULL AND ${where}${
    table === 'payments' && books === 'cloud' ? ' AND coalesce(sale_id, purchase_id) IS NULL' : ''
  }`;
  return [
    {
      sql: `INSERT INTO deleted_tavo (user_id, del_id, type, reference, replaced_by)
        SELECT ${SYNC_USER}, remote_id, ${typeOfRow}, ${source?.reference ?? 'NULL'}, ${replacedBy} ${rows}`,
    },
    ...(table === 'products'
      ? [{ sql: `INSERT INTO product_deletes (product_id, remote_product_id) SELECT id, remote_id ${rows}` }]
      : []),
  ];
}

/** Marks the rows that differ from the cloud's as edited, and the others as in step. */
function markEdited(table: SyncedTable): SqlStatement[] {
  const { changedAt } = SYNCED[table];
  if (!changedAt) return [];
  const own = `${table}.${changedAt}`;
  const isSame = `(known.${changedAt} IS known.synced_last_updated AND (${own} IS known.${changedAt} OR ${isAlike(table)}))`;
  return [
    {
      sql: `UPDATE ${table} SET synced_last_updated = iif(${isSame}, ${own}, ${EDITED})${alsoEdited(table, isSame)}
        FROM cloud.${table} AS known WHERE known.remote_id = ${table}.remote_id`,
    },
  ];
}

const NOW = "strftime('%Y-%m-%dT%H:%M:%fZ', 'now')";

/** Accounts, payments and quotations say in a column of their own what the cloud has to be told. */
export function alsoEdited(table: SyncedTable, isSame: string): string {
  if (table === 'accounts') return `, edited_at = iif(${isSame}, NULL, ${NOW})`;
  if (table === 'deposits') return ', only_shares_moved = 0';
  return table === 'quotes' ? `, lines_edited = NOT ${isSame}` : '';
}

/** Columns that follow from other rows. */
const COMPUTED = new Set(['quantity', 'a_balance']);

/**
 * Whether a row holds the same as the cloud's. The cloud gives an item or an account a new time of change also when
 * only its stock or balance has moved.
 */
function isAlike(table: SyncedTable): string {
  // What belongs to these may differ alone: lines, and the account that paid.
  if (!isBookTable(table) || table === 'quotes' || table === 'expenses') return '0';
  const columns: readonly string[] = BOOK_COLUMNS[table];
  const pairs = columns
    .filter((column) => column !== keyOf(table) && !COMPUTED.has(column))
    .map((column) => {
      const of = NAMED[table]?.[column];
      if (!of) return `${table}.${column} IS known.${column}`;
      const idIn = (books: string, row: string) =>
        `(SELECT remote_id FROM ${books}.${of} AS named WHERE named.${keyOf(of)} = ${row}.${column})`;
      return `${idIn('main', table)} IS ${idIn('cloud', 'known')}`;
    });
  if (table === 'products') pairs.push(`${barcodes('main', table)} IS ${barcodes('cloud', 'known')}`);
  if (table === 'accounts') pairs.push(`abs(${opening('main', table)} - ${opening('cloud', 'known')}) < 0.00005`);
  return `(${pairs.join(' AND ')})`;
}

const isBookTable = (table: TableName): table is BookTable => Object.hasOwn(BOOK_COLUMNS, table);

const barcodes = (books: string, item: string): string =>
  `(SELECT group_concat(product_code, char(10)) FROM ${books}.product_barcodes WHERE product_id = ${item}.id)`;

const opening = (books: string, account: string): string =>
  `(${account}.a_balance - (SELECT total(price) FROM ${books}.bank_go AS entry WHERE entry.a_id = ${account}.a_id))`;

/** The cloud keeps an adjustment whose item was deleted, but the item that comes back is another one there. */
const IS_OF_NEW_ITEM = `EXISTS (SELECT 1 FROM adjustment_items AS line JOIN products ON products.id = line.product_id
  WHERE line.adjustment_id = adjustments.id AND products.sync = 0 AND products.remote_id IS NULL)`;

/** Has rows sent again that name one under its old cloud id. Documents and entries have no edits, so they go as new. */
function followNewIds(table: SyncedTable): SqlStatement[] {
  const where = `${table}.remote_id IS NOT NULL AND ${table === 'adjustments' ? IS_OF_NEW_ITEM : namesUnknown(table)}`;
  if (!SYNCED[table].changedAt) return sendAnew(table, where);
  return [{ sql: `UPDATE ${table} SET synced_last_updated = ${EDITED}${alsoEdited(table, '0')} WHERE ${where}` }];
}

const unitIn = (books: string, column: string): string =>
  `(SELECT remote_id FROM ${books}.units AS unit WHERE unit.id = ${column})`;

const MARK_CONVERSIONS: SqlStatement = {
  sql: `UPDATE unit_conversions SET unsent = 1 WHERE NOT EXISTS (
    SELECT 1 FROM cloud.unit_conversions AS known WHERE known.factor = unit_conversions.factor
      AND ${unitIn('cloud', 'known.big_unit_id')} IS ${unitIn('main', 'unit_conversions.big_unit_id')}
      AND ${unitIn('cloud', 'known.small_unit_id')} IS ${unitIn('main', 'unit_conversions.small_unit_id')})`,
};

const LATER_ADJUSTMENTS = `SELECT products.id AS product_id, total(iif(line.type = 'subtraction', -1, 1) * line.quantity) AS moved
  FROM cloud.adjustments AS later
  JOIN cloud.adjustment_items AS line ON line.adjustment_id = later.id
  JOIN cloud.products AS known ON known.id = line.product_id
  JOIN main.products ON products.remote_id = known.remote_id
  WHERE later.remote_id IS NOT NULL AND NOT later.${isIn('main', 'adjustments')}
  GROUP BY products.id HAVING moved <> 0`;

/** The cloud deletes no adjustment, so one more takes the later ones back. The restored stock has neither in it. */
const TAKE_BACK_ADJUSTMENTS: readonly SqlStatement[] = [
  {
    sql: `INSERT INTO adjustments (date, reference_no, warehouse_id, note, created_by, department_id)
      SELECT ${NOW}, 'ADJ-' || CAST(unixepoch('subsec') * 1000 AS INTEGER), ${DEFAULT_WAREHOUSE_ID}, 'Stock before a restored backup', ${SYNC_USER}, 1
      WHERE EXISTS (${LATER_ADJUSTMENTS})`,
  },
  {
    sql: `INSERT INTO adjustment_items (adjustment_id, product_id, quantity, warehouse_id, type, created_at)
      SELECT (SELECT max(id) FROM adjustments), product_id, abs(moved), ${DEFAULT_WAREHOUSE_ID}, iif(moved > 0, 'subtraction', 'addition'), ${NOW}
      FROM (${LATER_ADJUSTMENTS})`,
  },
];

/**
 * Leaves who may sign in as it was before the restore, with what the cloud hasn't heard of it. A backup of another
 * till brings its staff along, and the next pull makes them those of the cloud.
 */
export const keptStaff = async (exec: ErpExecutor): Promise<readonly SqlStatement[]> =>
  (await haveSameKeys(exec)) ? KEEP_STAFF : [];

const KEEP_STAFF: readonly SqlStatement[] = (['shared_users', 'custom_roles'] as const).flatMap((table) => {
  const { columns, later = {} }: { columns: object; later?: Record<string, { columns?: object }> } = TABLES[table];
  const all = [columns, ...Object.values(later).map((added) => added.columns ?? {})].flatMap(Object.keys).join(', ');
  return [{ sql: `DELETE FROM ${table}` }, { sql: `INSERT INTO ${table} (${all}) SELECT ${all} FROM cloud.${table}` }];
});
