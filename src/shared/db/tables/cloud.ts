import { kept, tables } from './table';

/** Tables that serve the exchange with the cloud. */
export const cloud = tables({
  /** Tax rates, as the cloud keeps them. */
  tax_rates: {
    since: '0002_erp_schema.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      ...kept(`
        name TEXT NOT NULL, code TEXT, rate REAL NOT NULL, type TEXT NOT NULL, last_updated TEXT NOT NULL DEFAULT now,
        tax_allow INTEGER NOT NULL DEFAULT 0, offline_rate REAL`),
    },
    later: {
      '0035_pull_more_entities.sqm': { columns: { remote_id: 'INTEGER' }, indexed: 'remote_id' },
    },
  },

  /** Stock transfers, as the cloud keeps them. */
  transfers: {
    since: '0002_erp_schema.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      ...kept(`
        from_warehouse_id INTEGER NOT NULL, to_warehouse_id INTEGER NOT NULL, transfer_no TEXT NOT NULL,
        date TEXT NOT NULL DEFAULT now, from_warehouse_code TEXT NOT NULL, from_warehouse_name TEXT NOT NULL,
        to_warehouse_code TEXT NOT NULL, to_warehouse_name TEXT NOT NULL, note TEXT, total REAL, total_tax REAL,
        grand_total REAL, created_by TEXT, status TEXT NOT NULL DEFAULT 'pending',
        shipping REAL NOT NULL DEFAULT 0.0000, attachment TEXT, cgst REAL, sgst REAL, igst REAL`),
    },
    indexed: 'date from_warehouse_id id to_warehouse_id transfer_no',
    later: {
      '0035_pull_more_entities.sqm': { columns: { remote_id: 'INTEGER' }, indexed: 'remote_id' },
    },
  },

  /** Lines of a stock transfer. */
  transfer_items: {
    since: '0002_erp_schema.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      ...kept(`
        transfer_id INTEGER NOT NULL, warehouse_id INTEGER, product_unit_id INTEGER, product_id INTEGER NOT NULL,
        product_code TEXT NOT NULL, product_name TEXT NOT NULL, option_id INTEGER, expiry TEXT, quantity REAL NOT NULL,
        quantity_received INTEGER, tax_rate_id INTEGER, tax TEXT, item_tax REAL, net_unit_cost REAL, subtotal REAL,
        quantity_balance REAL NOT NULL, unit_cost REAL, real_unit_cost REAL, date TEXT, product_unit_code TEXT,
        unit_quantity REAL NOT NULL, gst TEXT, cgst REAL, sgst REAL, igst REAL, scheme TEXT, market_price REAL,
        batch_no TEXT, discount REAL, item_discount REAL, supplier_part_no TEXT, sale_price REAL`),
    },
    indexed: 'product_id transfer_id',
  },

  /** Deleted records whose deletion may have to be reported to the cloud. Rows are addressed by `rowid`. */
  deleted_tavo: {
    since: '0029_deleted_tavo_type_int.sqm',
    columns: {
      user_id: 'INTEGER NOT NULL',
      del_id: 'INTEGER NOT NULL',
      type: 'INTEGER NOT NULL',
    },
    indexed: 'type',
    later: {
      '0030_deleted_tavo_sync.sqm': { columns: { sync: 'INTEGER NOT NULL DEFAULT 0' }, indexed: 'sync' },
      '0043_unsent_work.sqm': {
        columns: {
          // The record's number, code or name. The cloud treats it as taken until the deletion is reported.
          reference: 'TEXT',
        },
      },
      '0050_replaced_documents.sqm': {
        columns: {
          // The sale or purchase that was saved in the place of this one, if it was edited.
          replaced_by: 'INTEGER',
        },
      },
    },
  },

  /** New records that were sent without an answer. The cloud may have them, under ids that this till doesn't know. */
  unanswered_creates: {
    since: '0043_unsent_work.sqm',
    columns: {
      record_table: 'TEXT NOT NULL',
      local_id: 'INTEGER NOT NULL',
      client_uid: 'TEXT NOT NULL',
      // These two are for reporting the deletion of a record that was deleted before its cloud id was known.
      deleted_as: 'INTEGER',
      reference: 'TEXT',
      // The cloud id of the earlier copy that this record replaces in the cloud.
      replaces: 'INTEGER',
    },
    indexed: 'client_uid reference',
    unique: { record: 'record_table, local_id' },
    later: {
      '0050_replaced_documents.sqm': {
        columns: {
          // The sale or purchase that was saved in the place of this one, if it was edited.
          replaced_by: 'INTEGER',
        },
      },
    },
  },

  /** The shop's staff, mirrored for the cloud. */
  shared_users: {
    since: '0025_shared_users.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      local_id: 'TEXT NOT NULL',
      name: 'TEXT NOT NULL',
      phone: 'TEXT',
      role: 'TEXT',
      username: 'TEXT',
      password: 'TEXT',
      permissions: 'TEXT',
      last_updated: 'TEXT NOT NULL DEFAULT now',
      sync: 'INTEGER NOT NULL DEFAULT 0',
      remote_id: 'INTEGER',
      synced_last_updated: 'TEXT',
    },
    unique: { local_id: 'local_id' },
    later: {
      '0026_shared_users_deleted.sqm': { columns: { deleted: 'INTEGER NOT NULL DEFAULT 0' } },
      // When each field was changed, as a JSON text. Without one, all of them count as changed at `last_updated`.
      '0078_staff_times.sqm': { columns: { times: 'TEXT' } },
      // By this name all tills and TAVO's own service know the person, whatever is edited.
      '0079_staff_names.sqm': { columns: { client_uid: 'TEXT' } },
    },
  },

  /** The shop's own roles, mirrored for the cloud. */
  custom_roles: {
    since: '0033_custom_roles.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      local_id: 'TEXT',
      name: 'TEXT NOT NULL',
      description: 'TEXT',
      permissions: 'TEXT NOT NULL',
      last_updated: 'TEXT NOT NULL DEFAULT now',
      sync: 'INTEGER NOT NULL DEFAULT 0',
      remote_id: 'INTEGER',
      synced_last_updated: 'TEXT',
      deleted: 'INTEGER NOT NULL DEFAULT 0',
    },
    unique: { local_id: 'local_id' },
    later: { '0078_staff_times.sqm': { columns: { times: 'TEXT' } } },
  },
});
