import { MADE_FROM, ONLY_ADDED, SYNCED, kept, sentAsOf, tables } from './table';

/** Payments, accounts, expenses and the closed years. */
export const money = tables({
  /** Payments made with a sale or purchase, and every cheque. */
  payments: {
    since: '0002_erp_schema.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      date: 'TEXT DEFAULT now',
      sale_id: 'INTEGER',
      purchase_id: 'INTEGER',
      reference_no: 'TEXT NOT NULL',
      paid_by: 'TEXT NOT NULL',
      cheque_no: 'TEXT',
      amount: 'REAL NOT NULL',
      created_by: 'INTEGER NOT NULL',
      type: 'TEXT NOT NULL',
      note: 'TEXT',
      supplier_id: 'INTEGER',
      customer_id: 'INTEGER',
      return_id: 'INTEGER',
      booking_id: 'INTEGER',
      transaction_id: 'TEXT',
      cc_no: 'TEXT',
      cc_holder: 'TEXT',
      cc_month: 'TEXT',
      cc_year: 'TEXT',
      cc_type: 'TEXT',
      currency: 'REAL',
      attachment: 'TEXT',
      pos_paid: 'REAL DEFAULT 0.0000',
      pos_balance: 'REAL DEFAULT 0.0000',
      approval_code: 'TEXT',
      ...kept(`
        salesman_id INTEGER, currency_id INTEGER, recursive_payment_id INTEGER, repair_id INTEGER, combine_pay INTEGER`),
    },
    indexed: `
      booking_id created_by customer_id date paid_by purchase_id recursive_payment_id return_id sale_id salesman_id
      supplier_id type`,
    later: {
      '0016_sync_flags.sqm': SYNCED,
      '0043_unsent_work.sqm': {
        columns: {
          // When a cheque was settled.
          last_updated: 'TEXT',
          synced_last_updated: 'TEXT',
        },
        indexes: {
          edited: 'sync, last_updated IS NOT synced_last_updated',
        },
      },
    },
  },

  /** Payment-in and payment-out documents, and deposits. */
  deposits: {
    since: '0002_erp_schema.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      date: 'TEXT NOT NULL DEFAULT now',
      company_id: 'INTEGER NOT NULL',
      amount: 'REAL NOT NULL',
      paid_by: 'TEXT',
      cheque_no: 'TEXT',
      cc_no: 'TEXT',
      cc_holder: 'TEXT',
      cc_month: 'TEXT',
      cc_year: 'TEXT',
      cc_type: 'TEXT',
      cvv: 'TEXT',
      note: 'TEXT',
      created_by: 'INTEGER NOT NULL',
      updated_by: 'INTEGER NOT NULL',
      type: 'INTEGER NOT NULL',
      salesman_id: 'INTEGER',
      location: 'TEXT',
      warehouse_id: 'INTEGER',
      gold_weight: 'REAL',
      diamond_weight: 'REAL',
      v_no: 'TEXT',
      attachment: 'TEXT',
      updated_at: 'TEXT',
    },
    indexed: 'company_id date salesman_id',
    later: {
      '0016_sync_flags.sqm': SYNCED,
      '0043_unsent_work.sqm': sentAsOf('updated_at'),
      '0048_moved_shares.sqm': {
        columns: {
          // 1 when all that has changed since the payment was last sent is how much of it pays which bill.
          only_shares_moved: 'INTEGER NOT NULL DEFAULT 0',
        },
      },
      '0066_cleared_cheques.sqm': MADE_FROM,
    },
  },

  /** Bank, cash and loan accounts with their current balance. */
  accounts: {
    since: '0002_erp_schema.sqm',
    columns: {
      a_id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      a_title: 'TEXT NOT NULL',
      a_balance: 'REAL NOT NULL DEFAULT 0.0000',
      a_account: 'TEXT',
      a_name: 'TEXT',
      updated_at: 'TEXT',
      a_type: 'TEXT',
      biller_id: 'INTEGER',
      a_description: 'TEXT',
      a_phone: 'TEXT',
      a_url: 'TEXT',
      a_default: 'INTEGER NOT NULL DEFAULT 0',
      warehouse_id: 'INTEGER',
      acc_code: 'TEXT',
      card_type: 'INTEGER DEFAULT 0',
      card_limit: 'REAL',
      due_date: 'INTEGER',
      created_at: 'TEXT NOT NULL DEFAULT now',
    },
    later: {
      '0017_sync_more_entities.sqm': SYNCED,
      '0043_unsent_work.sqm': {
        columns: {
          synced_last_updated: 'TEXT',
          // Set while an edit of name, number or opening balance is unsent. `updated_at` also moves with every entry.
          edited_at: 'TEXT',
        },
        indexes: {
          edited: 'sync, updated_at IS NOT synced_last_updated',
        },
      },
      '0082_only_added.sqm': ONLY_ADDED,
    },
  },

  /** Every movement of money: positive into the account, negative out of it. */
  bank_go: {
    since: '0002_erp_schema.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      type: 'INTEGER',
      timestamp: 'TEXT DEFAULT now',
      a_id: 'INTEGER',
      price: 'REAL',
      source: 'INTEGER',
      created_by: 'INTEGER',
      item_id: 'INTEGER',
      notes: 'TEXT',
      reconcile: 'INTEGER',
    },
    indexed: 'a_id created_by item_id timestamp',
    later: {
      '0036_bank_go_sync.sqm': SYNCED,
      '0040_transfer_sides.sqm': { indexes: { source: 'source' } },
    },
  },

  /** Expenses. */
  expenses: {
    since: '0002_erp_schema.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      date: 'TEXT NOT NULL DEFAULT now',
      reference: 'TEXT NOT NULL',
      amount: 'REAL NOT NULL',
      note: 'TEXT',
      created_by: 'TEXT NOT NULL',
      category_id: 'INTEGER',
      warehouse_id: 'INTEGER',
      paid_by: 'TEXT',
      purchase_id: 'INTEGER',
      attachment: 'TEXT',
      location: 'TEXT',
      gold: 'REAL',
      gold_rate: 'REAL',
      is_voided: 'INTEGER',
      is_approved: 'INTEGER',
      reason: 'TEXT',
      brand_id: 'INTEGER',
      cheque_no: 'TEXT',
      cc_no: 'TEXT',
      cc_holder: 'TEXT',
      cc_month: 'TEXT',
      cc_year: 'TEXT',
      cc_type: 'TEXT',
      biller_id: 'INTEGER',
    },
    indexed: 'date',
    later: {
      '0017_sync_more_entities.sqm': SYNCED,
      '0023_expenses_last_updated.sqm': { columns: { last_updated: 'TEXT' } },
      '0024_expense_sync_snapshot.sqm': { columns: { synced_last_updated: 'TEXT' } },
      '0043_unsent_work.sqm': { indexes: { edited: 'sync, last_updated IS NOT synced_last_updated' } },
    },
  },

  /** Expense categories. */
  expense_categories: {
    since: '0002_erp_schema.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      code: 'TEXT NOT NULL',
      name: 'TEXT NOT NULL',
      parent_id: 'INTEGER',
      last_updated: 'TEXT NOT NULL DEFAULT now',
      account_id: 'INTEGER',
    },
    indexed: 'id',
    later: {
      '0017_sync_more_entities.sqm': SYNCED,
      '0024_expense_sync_snapshot.sqm': { columns: { synced_last_updated: 'TEXT' } },
      '0043_unsent_work.sqm': { indexes: { edited: 'sync, last_updated IS NOT synced_last_updated' } },
    },
  },

  /** Closed periods; the newest row locks every earlier date. */
  fiscal_year_closes: {
    since: '0003_fiscal_year_close.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      period_start: 'TEXT NOT NULL',
      period_end: 'TEXT NOT NULL',
      closed_at: 'TEXT NOT NULL DEFAULT now',
    },
    indexed: 'period_end',
  },
});
