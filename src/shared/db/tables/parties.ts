import { ONLY_ADDED, SYNCED, kept, sentAsOf, tables } from './table';

/** Customers, suppliers and billers. */
export const parties = tables({
  /** Parties: customers and suppliers alike. */
  companies: {
    since: '0002_erp_schema.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      group_name: 'TEXT NOT NULL',
      customer_group_id: 'INTEGER',
      name: 'TEXT NOT NULL',
      company: 'TEXT NOT NULL',
      address: 'TEXT',
      city: 'TEXT',
      state: 'TEXT',
      postal_code: 'TEXT',
      country: 'TEXT',
      phone: 'TEXT',
      email: 'TEXT',
      opening_balance: 'INTEGER DEFAULT 0',
      last_updated: 'TEXT NOT NULL DEFAULT now',
      gst_no: 'INTEGER',
      account_id: 'TEXT',
      combine_group: 'TEXT',
      group_id: 'INTEGER',
      customer_group_name: 'TEXT',
      vat_no: 'TEXT',
      deposit_amount: 'INTEGER NOT NULL DEFAULT 0',
      price_group_id: 'INTEGER',
      price_group_name: 'TEXT',
      check_fbr: 'INTEGER NOT NULL DEFAULT 0',
      identity_type: 'TEXT',
      id_no: 'TEXT',
      ...kept(`
        cf1 TEXT, cf2 TEXT, cf3 TEXT, cf4 TEXT, cf5 TEXT, cf6 TEXT, wbs TEXT, wbf TEXT, footer_left TEXT,
        footer_center TEXT, footer_right TEXT, invoice_footer TEXT, payment_term INTEGER DEFAULT 0, logo TEXT,
        award_points INTEGER DEFAULT 0, posid TEXT, api_key TEXT, pos_logo_allow INTEGER NOT NULL DEFAULT 0,
        route_id INTEGER, take_order INTEGER NOT NULL DEFAULT 0, fh TEXT, paddress TEXT, jba TEXT, mincome TEXT,
        age TEXT, cnic TEXT, cast TEXT, alterphone TEXT, added_by INTEGER, bank_id INTEGER,
        allow_award_points INTEGER DEFAULT 0, location TEXT, mervio_customer_id INTEGER, salesman INTEGER,
        customer_img TEXT, cnic_back TEXT, cnic_front TEXT, maximum_limit INTEGER, account_no TEXT, account_name TEXT,
        document TEXT, salesman_commission TEXT, tax_integration TEXT, fbr_type TEXT, paid_supplier INTEGER,
        strn_no TEXT, credit_limit REAL, brand_id INTEGER, adv_tax INTEGER NOT NULL DEFAULT 0, sale_limit REAL,
        software_company_id INTEGER, is_voided INTEGER, is_approved INTEGER, reason TEXT, biller_id INTEGER,
        fbr_sync_type INTEGER DEFAULT 0, scenario_id INTEGER, registration_type TEXT, required_otp INTEGER DEFAULT 0,
        tax_type INTEGER DEFAULT 1, auto_sync_fbr INTEGER DEFAULT 1, warranty_bill_footer_size INTEGER,
        warranty_bill_footer_margin INTEGER DEFAULT 355, fbr_mode TEXT, fbr_api_key_sandbox TEXT`),
    },
    indexes: {
      brand_id: 'brand_id',
      combine_group: 'combine_group',
      group_id: 'group_id',
      group_id_2: 'group_id',
    },
    later: {
      '0016_sync_flags.sqm': SYNCED,
      '0018_company_product_id.sqm': { columns: { product_id: 'INTEGER' }, indexed: 'product_id' },
      '0043_unsent_work.sqm': sentAsOf('last_updated'),
      // A number can't hold leading zeros, nor all digits of a long tax number.
      '0044_tax_number_text.sqm': { columns: { gst_no: 'TEXT' } },
      '0082_only_added.sqm': ONLY_ADDED,
    },
  },

  /** Billers, as the cloud keeps them. */
  billers: {
    since: '0017_sync_more_entities.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      code: 'TEXT',
      name: 'TEXT NOT NULL',
      phone: 'TEXT',
      email: 'TEXT',
      address: 'TEXT',
      warehouse_id: 'INTEGER',
      last_updated: 'TEXT NOT NULL DEFAULT now',
    },
    indexed: 'warehouse_id',
    later: {
      '0035_pull_more_entities.sqm': { columns: { remote_id: 'INTEGER' }, indexed: 'remote_id' },
    },
  },
});
