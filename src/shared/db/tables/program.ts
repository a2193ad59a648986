import { tables } from './table';

/** The program's own notes, which hold nothing of the shop's business. */
export const program = tables({
  /** Values that a data reset keeps. */
  app_kv: {
    since: '0001_init.sqm',
    columns: {
      key: 'TEXT PRIMARY KEY',
      value: 'TEXT NOT NULL',
      created_at: 'TEXT NOT NULL DEFAULT now',
      updated_at: 'TEXT NOT NULL DEFAULT now',
    },
  },

  /** What tills had otherwise before they shared it, until somebody has read it on one of them. */
  differences: {
    since: '0074_shared_differences.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      line: 'TEXT NOT NULL',
      /** A line stays, as the other till may find the same difference later. */
      is_read: 'INTEGER NOT NULL DEFAULT 0',
    },
  },

  /**
   * The largest number after each beginning of a sale's reference, such as "INV-" for INV-51, kept by triggers. No sale gets it
   * again, though the first is gone, is missing in a restored backup or has yet to come back into emptied books: customers have
   * it on their receipts, and a gap tells that a sale was deleted.
   */
  sale_numbers: {
    since: '0080_spent_sale_numbers.sqm',
    columns: {
      head: 'TEXT PRIMARY KEY NOT NULL COLLATE NOCASE',
      number: 'INTEGER NOT NULL',
    },
  },

  /** The ids of the latest business writes, so that one which is sent again is not stored again. */
  stored_writes: {
    since: '0041_stored_writes.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY',
      write_id: 'TEXT NOT NULL',
    },
    unique: { write_id: 'write_id' },
    later: { '0081_writers.sqm': { columns: { writer: 'INTEGER' } } },
  },

  /** The lasting name and version of each shared record, kept by triggers (`src/shared/sync/books`). */
  records: {
    since: '0056_records.sqm',
    columns: {
      uid: 'TEXT PRIMARY KEY NOT NULL',
      record_table: 'TEXT NOT NULL',
      /** In that table. A deleted record keeps it, and so does one that others name before it has arrived. */
      key: 'INTEGER',
      /** Microseconds, but always later than the version before. 0 until the record arrives. */
      version: 'INTEGER NOT NULL',
      gone: 'INTEGER NOT NULL DEFAULT 0',
      /** The version that the service is known to have. */
      told: 'INTEGER NOT NULL DEFAULT 0',
      /** The record as the service has it, where edits of two tills are joined field by field. */
      base: 'TEXT',
    },
    indexes: { due: 'version <> told, record_table' },
    unique: { key: 'record_table, key' },
    later: {
      '0064_restored_records.sqm': {
        columns: {
          /** When these books last went back to a backup that holds it. Deletions from before that don't count. */
          restored: 'INTEGER NOT NULL DEFAULT 0',
        },
      },
      '0071_former_lines.sqm': {
        columns: {
          /** What a corrected or deleted bill had moved: a list of each item's name, what was added, and when. */
          former: 'TEXT',
        },
      },
      '0077_changed_bills.sqm': {
        indexes: { changed: "coalesce(former ->> '$[#-1][3]', former ->> '$[#-1][2]') WHERE former IS NOT NULL" },
      },
    },
  },

  /** Has a row while the till takes in what others have changed. Its own versions then stay. */
  taking_in: {
    since: '0056_records.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY',
    },
  },

  /** Usage events waiting to be sent. */
  analytics_events: {
    since: '0018_analytics_events.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      client_id: 'TEXT NOT NULL',
      event_name: 'TEXT NOT NULL',
      params: "TEXT NOT NULL DEFAULT '{}'",
      occurred_at: 'TEXT NOT NULL',
      sent: 'INTEGER NOT NULL DEFAULT 0',
      attempt_count: 'INTEGER NOT NULL DEFAULT 0',
      last_error: 'TEXT',
      created_at: 'TEXT NOT NULL DEFAULT now',
    },
    indexes: { pending: 'sent, id' },
  },

  /** One row for each release whose migration only had to show that an update had arrived. */
  update_check_marker: {
    since: '0037_update_check_marker.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT NOT NULL',
      note: 'TEXT NOT NULL',
      applied_at: 'TEXT NOT NULL DEFAULT now',
    },
  },
});
