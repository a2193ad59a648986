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

  /** The ids of the latest business writes, so that one which is sent again is not stored again. */
  stored_writes: {
    since: '0041_stored_writes.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY',
      write_id: 'TEXT NOT NULL',
    },
    unique: {
      idx_stored_writes_write_id: 'write_id',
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
    indexes: {
      idx_analytics_events_pending: 'sent, id',
    },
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
