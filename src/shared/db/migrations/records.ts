// Gives each record that tills share its lasting name, and a version that moves with every change.

/** In microseconds, whose last digits are chance: two tills hardly ever give the same one. */
const NOW = "(CAST(unixepoch('subsec') * 1000 AS INTEGER) * 1000 + abs(random() % 1000))";

/** The condition for rows of a table that are records by themselves, and not parts of another one. */
const ALONE: Record<string, (row: string) => string> = {
  payments: (row) => `coalesce(${row}.sale_id, ${row}.purchase_id) IS NULL`,
  bank_go: (row) => `coalesce(${row}.type, 0) = 0`,
};

/** Figures that follow from other records. Their change is an edit only with a new time of the latest edit. */
const FOLLOWS: Record<string, string> = {
  products: 'OLD.quantity IS NEW.quantity',
  purchases: 'OLD.paid IS NEW.paid',
  accounts: '(OLD.a_balance IS NEW.a_balance OR OLD.edited_at IS NOT NEW.edited_at)',
};

/** The tables with their keys, and a time of change that the service gave or the till noted. */
const TABLES: [table: string, key: string, changed?: string, synced?: string][] = [
  ['units', 'id', 'last_updated', 'synced_last_updated'],
  ['unit_conversions', 'id'],
  ['categories', 'id', 'updated_at', 'synced_last_updated'],
  ['brands', 'id', 'last_updated', 'synced_last_updated'],
  ['companies', 'id', 'last_updated', 'synced_last_updated'],
  ['accounts', 'a_id', 'updated_at', 'synced_last_updated'],
  ['expense_categories', 'id', 'last_updated', 'synced_last_updated'],
  ['products', 'id', 'updated_at', 'synced_last_updated'],
  ['purchases', 'id', 'updated_at'],
  ['sales', 'id', 'updated_at'],
  ['quotes', 'id', 'updated_at', 'synced_last_updated'],
  ['adjustments', 'id', 'updated_at'],
  ['expenses', 'id', 'last_updated', 'synced_last_updated'],
  ['deposits', 'id', 'updated_at', 'synced_last_updated'],
  ['payments', 'id', 'last_updated', 'synced_last_updated'],
  ['bank_go', 'id'],
  ['fiscal_year_closes', 'id'],
];

/** A payment to a supplier is also written when one of its bills is saved anew. That gives way to any edit. */
const ONLY_FOLLOWS: Record<string, string> = { deposits: 'NEW.only_shares_moved = 1' };

const QUIET = 'NOT EXISTS (SELECT 1 FROM taking_in)';
const moved = (table: string, key: string, onlyFollows = '0') =>
  `UPDATE records SET version = max(version + 1, iif(${onlyFollows}, 0, ${NOW})) WHERE record_table = '${table}' AND key = ${key};`;

const triggersOf = ([table, key]: (typeof TABLES)[number]): string => {
  const when = (row: string, also?: string) => [QUIET, ALONE[table]?.(row), also].filter(Boolean).join(' AND ');
  return `
CREATE TRIGGER records_${table}_made AFTER INSERT ON ${table} WHEN ${when('NEW')} BEGIN
  INSERT INTO records (uid, record_table, key, version)
  VALUES (lower(hex(randomblob(8))) || '.' || NEW.${key}, '${table}', NEW.${key}, ${NOW})
  ON CONFLICT (record_table, key) DO UPDATE SET gone = 0, version = max(version + 1, excluded.version);
END;
CREATE TRIGGER records_${table}_edited AFTER UPDATE ON ${table} WHEN ${when('NEW', FOLLOWS[table])} BEGIN
  ${moved(table, `NEW.${key}`, ONLY_FOLLOWS[table])}
END;
CREATE TRIGGER records_${table}_deleted AFTER DELETE ON ${table} WHEN ${when('OLD')} BEGIN
  UPDATE records SET gone = 1, base = ${table === 'expense_categories' ? 'OLD.name' : 'base'} WHERE record_table = '${table}' AND key = OLD.${key};
  ${moved(table, `OLD.${key}`)}
END;`;
};

/** A change of a part is one of its record. The other parts only change together with its row. */
const PART_TRIGGERS = `${['INSERT', 'UPDATE', 'DELETE']
  .map((event) => {
    const row = event === 'DELETE' ? 'OLD' : 'NEW';
    return `
CREATE TRIGGER records_paid_${event.toLowerCase()} AFTER ${event} ON payments
WHEN ${QUIET} AND NOT (${ALONE.payments?.(row)}) BEGIN
  ${moved('sales', `${row}.sale_id`)}
  ${moved('purchases', `${row}.purchase_id`)}
END;`;
  })
  .join('')}
CREATE TRIGGER records_leg_made AFTER INSERT ON bank_go WHEN ${QUIET} AND NEW.type > 1 BEGIN
  UPDATE records SET version = max(version + 1, ${NOW})
  WHERE record_table = iif(NEW.type = 2, 'expenses', 'deposits') AND key = NEW.item_id;
END;`;

/** Keeps of deleted expense categories what the service has, as of all records that others name. */
export const KEEP_CATEGORIES_WHOLE = `
DROP TRIGGER records_expense_categories_deleted;
CREATE TRIGGER records_expense_categories_deleted AFTER DELETE ON expense_categories WHEN ${QUIET} BEGIN
  UPDATE records SET gone = 1 WHERE record_table = 'expense_categories' AND key = OLD.id;
  ${moved('expense_categories', 'OLD.id')}
END;
UPDATE records SET base = json_object('told', json_object('name', base, 'code', base))
WHERE record_table = 'expense_categories' AND gone = 1 AND base IS NOT NULL;`;

/** The key in `app_kv` of the latest version that came from another till, where that is later than the clock here. */
export const HEARD = 'sync.heard';

/** No record can be changed later than this, in the year 2223: whatever is changed after it has a higher version, which must stay exact. */
export const LAST_VERSION = 8e15;

const heedingOthers = (triggers: string): string =>
  triggers.replaceAll(
    NOW,
    `max(${NOW}, 1 + abs(random() % 1000) + coalesce((SELECT value FROM app_kv WHERE key = '${HEARD}'), 0))`,
  );

/** From then on a change is also later than all that this till had heard of, whatever the clocks say. */
export const HEED_OTHERS = heedingOthers(
  (TABLES.map(triggersOf).join('') + PART_TRIGGERS)
    .replace('base = OLD.name', 'base = base')
    .replaceAll(/CREATE TRIGGER (\w+)/g, 'DROP TRIGGER $1;\nCREATE TRIGGER $1'),
);

/**
 * Where the clock is behind a record's version, the next one is a matter of chance, too. Two tills that have changed the same
 * copy of it would otherwise give their changes one version, and neither would hear of the other's. What only follows gives
 * way to any edit there as well.
 */
const partedByChance = (triggers: string): string =>
  triggers.replaceAll(
    /version \+ 1, iif\(([^,]+),/g,
    'version + iif($1 OR version < (unixepoch() + 1) * 1000000, 1, 10000 + abs(random() % 1000)), iif($1,',
  );
export const PART_BY_CHANCE = partedByChance(HEED_OTHERS);

/** The triggers for a table whose rows are shared from its own migration on. */
export const recordTriggers = (table: string): string => partedByChance(heedingOthers(triggersOf([table, 'id'])));

/** Which books at TAVO's own service the rows were synced with, if any. Their ids there are names that all tills know. */
const BOOKS = "(SELECT substr(value, 1, 8) || '-' FROM app_kv WHERE key = 'sync.cloudBooks')";

/** The books in which an unsent row was made: those that a restore has replaced since, or the present ones. */
const madeIn = (table: string, key: string) => `coalesce(
  (SELECT origin.value ->> 'name' FROM app_kv, json_each(app_kv.value) AS origin
    WHERE app_kv.key = 'books.origins' AND ${key} <= origin.value ->> 'lastKeys' ->> '${table}' ORDER BY origin.key LIMIT 1),
  (SELECT value FROM app_kv WHERE key = 'books.name'),
  (SELECT value ->> 'present' FROM app_kv WHERE key = 'sync.devices'), 'here')`;

/** A stamp of the service as a version: "2026-12-28 09:00:00.123456". Other times say less. */
const versionOf = (time: string) =>
  `coalesce(unixepoch(substr(${time}, 1, 19)) * 1000000 + CAST(substr(${time}, 21, 6) AS INTEGER), 1)`;

const nameStored = ([table, key, changed, synced]: (typeof TABLES)[number]): string => {
  const isSynced = table !== 'unit_conversions' && table !== 'fiscal_year_closes';
  const isDocument = table === 'sales' || table === 'purchases';
  const time = changed ? versionOf(changed) : '1';
  // What was never sent is later than all that the service has, whatever the clocks said.
  const version = isSynced ? `iif(sync = 0${synced ? ` OR ${changed} IS NOT ${synced}` : ''}, ${NOW}, ${time})` : time;
  const uids = [
    ...(isSynced ? [`${BOOKS} || remote_id`] : []),
    // An edit that was still to take the place of what the service has.
    ...(isDocument
      ? [
          `${BOOKS} || (SELECT max(del_id) FROM deleted_tavo WHERE sync = 0 AND +type = ${table === 'sales' ? 1 : 3} AND replaced_by = ${table}.id)`,
        ]
      : []),
    `${BOOKS} || (SELECT replaces FROM unanswered_creates WHERE record_table = '${table}' AND local_id = ${table}.${key})`,
    `${madeIn(table, isDocument ? `coalesce(first_id, ${key})` : key)} || '/${table}.' || ${isDocument ? `coalesce(first_id, ${key})` : key}`,
  ];
  return `
INSERT OR IGNORE INTO records (uid, record_table, key, version)
SELECT coalesce(${uids.join(', ')}), '${table}', ${key}, ${version}
FROM ${table}${ALONE[table] ? ` WHERE ${ALONE[table](table)}` : ''};
INSERT INTO records (uid, record_table, key, version)
SELECT lower(hex(randomblob(8))) || '.' || ${key}, '${table}', ${key}, 1 FROM ${table}
WHERE ${ALONE[table]?.(table) ?? 1} AND NOT EXISTS (
  SELECT 1 FROM records WHERE record_table = '${table}' AND records.key = ${table}.${key});`;
};

/** What was deleted and never reported, and the keys that printed numbers of emptied books were made from. */
const NAME_GONE = `
INSERT OR IGNORE INTO records (uid, record_table, version, gone)
SELECT ${BOOKS} || del_id, CASE type WHEN 1 THEN 'sales' WHEN 2 THEN 'products' WHEN 3 THEN 'purchases' WHEN 4 THEN 'payments'
  WHEN 5 THEN 'quotes' WHEN 6 THEN 'companies' WHEN 7 THEN 'deposits' WHEN 8 THEN 'expenses' WHEN 9 THEN 'expense_categories'
  WHEN 10 THEN 'accounts' WHEN 11 THEN 'brands' WHEN 15 THEN 'categories' ELSE 'bank_go' END, ${NOW}, 1
FROM deleted_tavo WHERE sync = 0 AND del_id > 0 AND type <> 14 AND replaced_by IS NULL AND ${BOOKS} IS NOT NULL;
INSERT OR IGNORE INTO records (uid, record_table, key, version, gone)
SELECT ${BOOKS} || substr(key, length(rtrim(key, '0123456789')) + 1), iif(key GLOB '*products*', 'products', 'deposits'), value, 0, 1
FROM app_kv WHERE key GLOB 'sync.formerKey.*' AND ${BOOKS} IS NOT NULL;`;

export const NAME_RECORDS =
  TABLES.map(triggersOf).join('') + PART_TRIGGERS + TABLES.map(nameStored).join('') + NAME_GONE;
