import { MADE_FROM, SYNCED, kept, tables } from './table';

/** What a line sold as it was entered, such as 2 "Box". Null where `quantity` and `product_unit_id` say it. */
const SOLD_COLUMNS = { sold_quantity: 'REAL', sold_unit: 'TEXT' } as const;

/** The MRP of one base unit when the document was saved. */
const MRP_COLUMN = { mrp: 'REAL' } as const;

/** The trading documents and their lines. */
export const documents = tables({
  /** Sale invoices, sale returns and proforma invoices; `sale_status` tells them apart. */
  sales: {
    since: '0002_erp_schema.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      date: 'TEXT',
      reference_no: 'TEXT NOT NULL',
      customer_id: 'INTEGER NOT NULL',
      customer: 'TEXT NOT NULL',
      biller_id: 'INTEGER NOT NULL',
      biller: 'TEXT NOT NULL',
      warehouse_id: 'INTEGER',
      note: 'TEXT',
      total: 'REAL NOT NULL',
      total_discount: 'REAL DEFAULT 0.0000',
      order_discount: 'REAL DEFAULT 0.0000',
      order_tax_id: 'TEXT',
      order_tax: 'REAL DEFAULT 0.0000',
      total_tax: 'REAL DEFAULT 0.0000',
      grand_total: 'REAL NOT NULL',
      sale_status: 'TEXT',
      payment_status: 'TEXT',
      created_by: 'INTEGER',
      total_items: 'INTEGER',
      pos: 'INTEGER NOT NULL DEFAULT 0',
      paid: 'REAL DEFAULT 0.0000',
      paymentmethod: 'TEXT NOT NULL',
      sync: 'INTEGER NOT NULL DEFAULT 0',
      hash: 'TEXT',
      ...kept(`
        consultant_id INTEGER, patient_name TEXT, staff_note TEXT, product_discount REAL DEFAULT 0.0000,
        order_discount_id TEXT, product_tax REAL DEFAULT 0.0000, shipping REAL DEFAULT 0.0000, payment_term INTEGER,
        due_date TEXT, updated_by INTEGER`),
      updated_at: 'TEXT DEFAULT now',
      ...kept(`
        return_id INTEGER, surcharge REAL NOT NULL DEFAULT 0.0000, attachment TEXT, return_sale_ref TEXT,
        sale_id INTEGER, return_sale_total REAL NOT NULL DEFAULT 0.0000, rounding REAL, suspend_note TEXT,
        api INTEGER DEFAULT 0, shop INTEGER DEFAULT 0, address_id INTEGER, reserve_id INTEGER, manual_payment TEXT,
        cgst REAL, sgst REAL, igst REAL, payment_method TEXT, fbr_reference_no TEXT, fbr_request TEXT DEFAULT '0',
        salesman_id INTEGER, installment TEXT DEFAULT 'No', start_date TEXT, table_no INTEGER, car_no TEXT,
        pos_custom_data TEXT, post_order_date TEXT DEFAULT '0000-00-00', current_reading INTEGER, vehicle_type INTEGER,
        previous_reading INTEGER, sending_to_production INTEGER, award_points INTEGER DEFAULT 0, total_expense INTEGER,
        total_cost INTEGER, lab_test_info TEXT, order_requisit_id INTEGER, location TEXT, saletax INTEGER,
        print_option INTEGER DEFAULT 0, cupon_id INTEGER, cupon TEXT, rider_id INTEGER, delivery_status TEXT,
        source INTEGER, bank_discount_id INTEGER, currency INTEGER DEFAULT 1, jewelry_type INTEGER,
        discount_tax_method INTEGER, booking_date TEXT, brand_id INTEGER, delivery_weight REAL, is_voided INTEGER,
        is_approved INTEGER, reason TEXT, res_status INTEGER, purchase_order TEXT`),
      phone_no_walk_in: 'TEXT',
      ...kept('lucky_draw_code TEXT, add_previous_balance INTEGER DEFAULT 0, previous_balance REAL'),
    },
    indexed: `
      biller_id brand_id consultant_id created_by customer_id date hash id rider_id sale_status salesman_id warehouse_id`,
    unique: { reference_no: 'reference_no' },
    later: {
      '0014_sale_tax_authority_status.sqm': {
        columns: {
          tax_authority_status: "TEXT NOT NULL DEFAULT 'not_applicable'",
          tax_authority_invoice_no: 'TEXT',
          tax_authority_error: 'TEXT',
        },
      },
      '0016_sync_flags.sqm': { columns: { remote_id: 'INTEGER' }, indexed: 'remote_id sync' },
      '0051_first_keys.sqm': {
        columns: {
          // An edit stores the sale as a new row. This is the key that it had before its first one.
          first_id: 'INTEGER',
        },
      },
      '0054_reported_sums.sqm': {
        columns: {
          // The total and tax that the sale had when it was to be reported. An edit or another till may change its own.
          tax_authority_total: 'REAL',
          tax_authority_tax: 'REAL',
        },
      },
      '0065_made_from.sqm': MADE_FROM,
    },
  },

  /** Lines of a sale or proforma, in the order they were entered. */
  sale_items: {
    since: '0002_erp_schema.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      sale_id: 'INTEGER NOT NULL',
      product_id: 'INTEGER NOT NULL',
      product_code: 'TEXT NOT NULL',
      product_name: 'TEXT NOT NULL',
      net_unit_price: 'REAL NOT NULL',
      unit_price: 'REAL',
      quantity: 'REAL NOT NULL',
      morning: 'REAL NOT NULL',
      evening: 'REAL NOT NULL',
      afternoon: 'REAL NOT NULL',
      item_tax: 'REAL',
      tax_rate_id: 'INTEGER',
      tax: 'TEXT',
      item_discount: 'REAL',
      subtotal: 'REAL NOT NULL',
      serial_no: 'TEXT',
      product_unit_id: 'INTEGER',
      unit_quantity: 'REAL NOT NULL',
      discount_percentage: 'INTEGER DEFAULT 0',
      expiry_date: 'TEXT',
      warehouse_id: 'INTEGER',
      discount: 'TEXT',
      product_unit_code: 'TEXT',
      ...kept(`
        product_type TEXT, option_id INTEGER, salesman_commission REAL, real_unit_price REAL, sale_item_id INTEGER,
        scheme REAL, pieces_in_box REAL, comment TEXT, gst TEXT, cgst REAL, return_type INTEGER, igst REAL,
        createdAt TEXT NOT NULL DEFAULT now, expense INTEGER, distributor_cost REAL DEFAULT 0.0000,
        distributor_price REAL DEFAULT 0.0000, gst_type INTEGER, addgst_type INTEGER, pgst INTEGER, padd_gst INTEGER,
        padv_tax INTEGER, discount_type INTEGER, per_box_meter REAL, trade_price REAL, gst_tax_mrp INTEGER,
        addgst_tax_mrp INTEGER, salesman_id INTEGER, trade_offers_discounts TEXT, tax_method_type INTEGER,
        gst_percentage TEXT, marginal_type INTEGER DEFAULT 0, piece_price REAL`),
    },
    indexes: {
      createdAt: 'createdAt',
      option_id: 'option_id',
      option_id_2: 'option_id',
      product_id: 'product_id',
      product_id_2: 'product_id, sale_id',
      sale_id: 'sale_id',
      sale_id_2: 'sale_id, product_id',
      warehouse_id: 'warehouse_id',
    },
    later: {
      '0011_item_batches.sqm': { columns: { batch_no: 'TEXT' } },
      '0013_item_expiry_mfg.sqm': { columns: { mfg_date: 'TEXT' } },
      '0049_lines_in_base_units.sqm': {
        columns: {
          /** What the line moved of its item's stock. Units and rates are corrected later, and that changes no stock. */
          base_quantity: 'REAL',
        },
      },
      '0062_sold_units.sqm': { columns: SOLD_COLUMNS },
      '0070_mrp_of_the_day.sqm': { columns: MRP_COLUMN },
    },
  },

  /** Purchase bills and purchase returns. */
  purchases: {
    since: '0002_erp_schema.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      reference_no: 'TEXT NOT NULL',
      date: 'TEXT NOT NULL DEFAULT now',
      supplier_id: 'INTEGER NOT NULL',
      supplier: 'TEXT NOT NULL',
      warehouse_id: 'INTEGER NOT NULL',
      note: 'TEXT NOT NULL',
      total: 'REAL',
      order_discount: 'REAL',
      total_discount: 'REAL',
      order_tax_id: 'TEXT',
      order_tax: 'REAL',
      total_tax: 'REAL DEFAULT 0.0000',
      grand_total: 'REAL NOT NULL',
      paid: 'REAL NOT NULL DEFAULT 0.0000',
      status: "TEXT DEFAULT ''",
      payment_status: "TEXT DEFAULT 'pending'",
      created_by: 'INTEGER',
      updated_at: 'TEXT NOT NULL DEFAULT now',
      product_discount: 'REAL',
      order_discount_id: 'TEXT',
      product_tax: 'REAL',
      shipping: 'REAL DEFAULT 0.0000',
      ...kept(`
        updated_by INTEGER, attachment TEXT, payment_term INTEGER, due_date TEXT, return_id INTEGER,
        surcharge REAL NOT NULL DEFAULT 0.0000, return_purchase_ref TEXT, purchase_id INTEGER,
        return_purchase_total REAL NOT NULL DEFAULT 0.0000, cgst REAL, sgst REAL, igst REAL,
        purchase_requisit_id INTEGER, source INTEGER, currency INTEGER DEFAULT 1, order_advtax_id TEXT,
        order_advance_tax REAL, is_voided INTEGER, is_approved INTEGER, reason TEXT, currency_exchange_rate REAL,
        print_use INTEGER DEFAULT 0, biller_id INTEGER`),
    },
    indexed: 'created_by id purchase_id return_id supplier_id warehouse_id',
    later: {
      '0004_purchase_ref_unique.sqm': { unique: { reference_no: 'reference_no' } },
      '0017_sync_more_entities.sqm': SYNCED,
      '0051_first_keys.sqm': {
        columns: {
          // As for sales.
          first_id: 'INTEGER',
        },
      },
      '0065_made_from.sqm': MADE_FROM,
    },
  },

  /** Lines of a purchase. */
  purchase_items: {
    since: '0002_erp_schema.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      purchase_id: 'INTEGER',
      product_id: 'INTEGER NOT NULL',
      product_code: 'TEXT NOT NULL',
      product_name: 'TEXT NOT NULL',
      net_unit_cost: 'REAL NOT NULL',
      quantity: 'REAL NOT NULL',
      warehouse_id: 'INTEGER NOT NULL',
      subtotal: 'REAL NOT NULL',
      date: 'TEXT NOT NULL',
      status: 'TEXT NOT NULL',
      unit_cost: 'REAL',
      product_unit_id: 'INTEGER',
      unit_quantity: 'REAL NOT NULL',
      item_tax: 'REAL',
      tax_rate_id: 'INTEGER',
      discount: 'TEXT',
      item_discount: 'REAL',
      quantity_received: 'REAL',
      supplier_part_no: 'TEXT',
      purchase_item_id: 'INTEGER',
      product_unit_code: 'TEXT',
      scheme: 'REAL',
      gst: 'TEXT',
      cgst: 'REAL',
      sgst: 'REAL',
      igst: 'REAL',
      pieces_in_box: 'REAL',
      ...kept('createdAt TEXT DEFAULT now, transfer_id INTEGER, option_id INTEGER, batch_no TEXT'),
      /** The rate of a returned line. */
      tax: 'TEXT',
      ...kept(`
        expiry TEXT, quantity_balance REAL DEFAULT 0.0000, sale_price REAL NOT NULL DEFAULT 0.0000, market_price REAL DEFAULT 0.0000,
        real_unit_cost REAL, last_updated TEXT, gst_type INTEGER, addgst_type INTEGER, pgst INTEGER, padd_gst INTEGER,
        padv_tax INTEGER, discount_type INTEGER, per_box_meter REAL, additional_cost REAL, variant_additional_cost REAL,
        variant_additional_price REAL, real_unit_extra_cost REAL, product_current_rate REAL, entry_created_by TEXT,
        lower_price REAL, mobile_condition TEXT, supplier_id INTEGER`),
    },
    indexed: 'createdAt option_id product_id product_unit_id purchase_id transfer_id warehouse_id',
    later: {
      '0049_lines_in_base_units.sqm': {
        columns: {
          /** What the line moved of its item's stock. Units and rates are corrected later, and that changes no stock. */
          base_quantity: 'REAL',
        },
      },
      '0062_sold_units.sqm': { columns: SOLD_COLUMNS },
      '0070_mrp_of_the_day.sqm': { columns: MRP_COLUMN },
      '0072_latest_costs.sqm': { indexes: { latest: 'product_id, date, purchase_id' } },
      '0083_pieces_bought_back.sqm': {
        columns: {
          /** Of a piece that a customer has sold back to the shop. */
          serial_no: 'TEXT',
        },
      },
    },
  },

  /** Estimates, sale orders, delivery challans and purchase orders; `staff_note` names the kind. */
  quotes: {
    since: '0002_erp_schema.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      date: 'TEXT',
      reference_no: 'TEXT NOT NULL',
      customer_id: 'INTEGER NOT NULL',
      customer: 'TEXT NOT NULL',
      warehouse_id: 'INTEGER',
      biller_id: 'INTEGER NOT NULL',
      biller: 'TEXT NOT NULL',
      note: 'TEXT',
      staff_note: 'TEXT',
      total: 'REAL NOT NULL',
      order_discount: 'REAL',
      total_discount: 'REAL DEFAULT 0.0000',
      order_tax_id: 'TEXT',
      order_tax: 'REAL',
      total_tax: 'REAL',
      grand_total: 'REAL NOT NULL',
      status: 'TEXT',
      updated_at: 'TEXT DEFAULT now',
      supplier_id: 'INTEGER',
      supplier: 'TEXT',
      product_discount: 'REAL DEFAULT 0.0000',
      order_discount_id: 'TEXT',
      product_tax: 'REAL DEFAULT 0.0000',
      shipping: 'REAL DEFAULT 0.0000',
      updated_by: 'INTEGER',
      attachment: 'TEXT',
      hash: 'TEXT',
      salesman_id: 'INTEGER',
      saletax: 'INTEGER',
      created_by: 'INTEGER',
    },
    indexed: 'id',
    later: {
      '0005_quotes_ref_unique.sqm': { unique: { reference_no: 'reference_no' } },
      '0027_quotes_sync_flags.sqm': SYNCED,
      '0043_unsent_work.sqm': {
        columns: {
          synced_last_updated: 'TEXT',
          // 1 when the lines were edited after they were sent to the cloud. The cloud's updates carry no lines.
          lines_edited: 'INTEGER NOT NULL DEFAULT 0',
        },
        indexes: {
          edited: 'sync, updated_at IS NOT synced_last_updated',
        },
      },
      '0065_made_from.sqm': MADE_FROM,
    },
  },

  /** Lines of a quote. */
  quote_items: {
    since: '0002_erp_schema.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      quote_id: 'INTEGER NOT NULL',
      product_id: 'INTEGER NOT NULL',
      product_code: 'TEXT NOT NULL',
      product_name: 'TEXT NOT NULL',
      net_unit_price: 'REAL NOT NULL',
      unit_price: 'REAL',
      quantity: 'REAL NOT NULL',
      subtotal: 'REAL NOT NULL',
      product_unit_id: 'INTEGER',
      unit_quantity: 'REAL NOT NULL',
      product_type: 'TEXT',
      option_id: 'INTEGER',
      warehouse_id: 'INTEGER',
      item_tax: 'REAL',
      tax_rate_id: 'INTEGER',
      tax: 'TEXT',
      discount: 'TEXT',
      item_discount: 'REAL',
      serial_no: 'TEXT',
      real_unit_price: 'REAL',
      product_unit_code: 'TEXT',
      gst: 'TEXT',
      cgst: 'REAL',
      sgst: 'REAL',
      igst: 'REAL',
      salesman_commission: 'REAL',
      pgst: 'INTEGER',
      padd_gst: 'INTEGER',
      padv_tax: 'INTEGER',
      pieces_in_box: 'REAL',
      scheme: 'REAL',
      gst_type: 'INTEGER',
      addgst_type: 'INTEGER',
      discount_type: 'INTEGER',
      ...kept(`
        gst_percentage TEXT, discount_percentage INTEGER, gst_tax_mrp INTEGER, addgst_tax_mrp INTEGER,
        tax_method_type INTEGER`),
    },
    indexed: 'product_id quote_id',
    later: {
      '0053_quotes_in_base_units.sqm': {
        columns: {
          /** What the line moves of its item's stock once it is sold or bought. Its carton holds what it held that day. */
          base_quantity: 'REAL',
        },
      },
      '0062_sold_units.sqm': { columns: SOLD_COLUMNS },
      '0070_mrp_of_the_day.sqm': { columns: MRP_COLUMN },
    },
  },
});
