import { ONLY_ADDED, SYNCED, kept, sentAsOf, tables } from './table';

/** Items, their stock and the lists they are filed under. */
export const items = tables({
  /** Items: goods and services. */
  products: {
    since: '0002_erp_schema.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      code: 'TEXT NOT NULL',
      name: 'TEXT NOT NULL',
      unit: 'INTEGER',
      cost: 'REAL',
      price: 'REAL NOT NULL',
      pack_cost: 'REAL',
      pack_sale_price: 'REAL',
      pack_quantity: 'REAL',
      box_barcode: 'TEXT',
      image: "TEXT DEFAULT 'no_image.png'",
      category_id: 'INTEGER',
      cf1: 'TEXT',
      cf2: 'TEXT',
      cf3: 'TEXT',
      quantity: 'REAL DEFAULT 0.0000',
      barcode_symbology: "TEXT NOT NULL DEFAULT 'code128'",
      product_details: 'TEXT',
      type: "TEXT NOT NULL DEFAULT 'standard'",
      sale_unit: 'INTEGER',
      purchase_unit: 'INTEGER',
      brand: 'INTEGER',
      updated_at: 'TEXT NOT NULL DEFAULT now',
      created_by: 'INTEGER',
      ...kept(`
        trade_price REAL, profit_ratio REAL, salt INTEGER, strength INTEGER, product_type INTEGER, gst INTEGER,
        add_gst INTEGER, adv_tax INTEGER, distributor_pack_cost REAL, distributor_pack_sale_price REAL,
        alert_quantity REAL DEFAULT 20.0000, max_alert_quantity REAL NOT NULL DEFAULT 0.0000, salesman_commission TEXT,
        subcategory_id INTEGER, cf4 TEXT, cf5 TEXT, cf6 TEXT, tax_rate INTEGER, track_quantity INTEGER DEFAULT 1,
        details TEXT, warehouse INTEGER, file TEXT, tax_method INTEGER DEFAULT 0, scheme REAL, lower_price_limit REAL,
        supplier1 INTEGER, supplier1price REAL, supplier2 INTEGER, supplier2price REAL, supplier3 INTEGER,
        supplier3price REAL, supplier4 INTEGER, supplier4price REAL, supplier5 INTEGER, supplier5price REAL,
        promotion INTEGER DEFAULT 0, promo_price REAL, start_date TEXT, end_date TEXT, supplier1_part_no TEXT,
        supplier2_part_no TEXT, supplier3_part_no TEXT, supplier4_part_no TEXT, supplier5_part_no TEXT, slug TEXT,
        featured INTEGER, weight REAL, hsn_code TEXT, views INTEGER NOT NULL DEFAULT 0, hide INTEGER NOT NULL DEFAULT 0,
        second_name TEXT, created_at TEXT NOT NULL DEFAULT '0000-00-00 00:00:00', expense INTEGER,
        select_individual_items INTEGER DEFAULT 0, ismobile INTEGER DEFAULT 0, length REAL, width REAL,
        tiles_quantity REAL, height REAL, box_meter REAL, status INTEGER, sorting TEXT,
        adv_tax_exempt INTEGER NOT NULL DEFAULT 0, mervio_product_live INTEGER DEFAULT 0, is_voided INTEGER,
        is_approved INTEGER, reason TEXT, reserve_validate INTEGER DEFAULT 0, use_option_price_on_pos INTEGER DEFAULT 0,
        marginal_vat_type INTEGER DEFAULT 0, sale_type_id INTEGER, weight_scale_product_barcode INTEGER DEFAULT 0`),
    },
    indexes: {
      brand: 'brand',
      created_at: 'created_at',
      id: 'id',
      id_2: 'id',
      product_type: 'product_type',
      purchase_unit: 'purchase_unit',
      quantity: 'quantity',
      sale_unit: 'sale_unit',
      salt: 'salt',
      strength: 'strength',
      type: 'type',
      unit: 'unit',
    },
    unique: { code: 'code' },
    later: {
      '0008_product_secondary_unit.sqm': {
        columns: {
          secondary_unit_id: 'INTEGER',
          conversion_rate: 'REAL',
        },
      },
      '0010_product_mrp.sqm': {
        columns: {
          mrp: 'REAL',
          mrp_disc_percent: 'REAL',
        },
      },
      '0013_item_expiry_mfg.sqm': {
        columns: {
          expiry_date: 'TEXT',
          mfg_date: 'TEXT',
        },
      },
      '0013_item_pct_code.sqm': { columns: { pct_code: 'TEXT' } },
      '0015_product_wholesale.sqm': {
        columns: {
          is_wholesale_enabled: 'INTEGER NOT NULL DEFAULT 0',
          wholesale_price: 'REAL',
          min_wholesale_qty: 'INTEGER',
        },
      },
      '0016_product_model.sqm': { columns: { model_number: 'TEXT' } },
      '0017_product_size.sqm': { columns: { size: 'TEXT' } },
      '0017_sync_more_entities.sqm': SYNCED,
      '0019_product_loyalty_points.sqm': { columns: { loyalty_points: 'INTEGER DEFAULT 0' } },
      '0022_product_synced_image.sqm': { columns: { synced_image: 'TEXT' } },
      '0043_unsent_work.sqm': sentAsOf('updated_at'),
      '0045_codes_in_any_case.sqm': {
        indexes: {
          code_in_any_case: 'code COLLATE NOCASE',
          box_barcode: 'box_barcode COLLATE NOCASE',
        },
      },
      '0055_billed_costs.sqm': {
        columns: {
          /**
           * The `cost` that a purchase bill gave the item. While they are the same, nobody has typed one, and it follows the bills.
           */
          billed_cost: 'REAL',
        },
      },
      '0082_only_added.sqm': ONLY_ADDED,
    },
  },

  /** Stock of an item, in its base unit. */
  warehouses_products: {
    since: '0002_erp_schema.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      product_id: 'INTEGER NOT NULL',
      warehouse_id: 'INTEGER NOT NULL',
      quantity: 'REAL NOT NULL',
      ...kept(`
        rack TEXT, avg_cost REAL, min_alert_qty INTEGER, max_alert_qty INTEGER, track_quantity INTEGER DEFAULT 0`),
      last_updated: 'TEXT NOT NULL DEFAULT now',
    },
    indexed: 'min_alert_qty product_id track_quantity warehouse_id',
  },

  /** Further barcodes of an item. */
  product_barcodes: {
    since: '0002_erp_schema.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      product_id: 'INTEGER',
      product_code: 'TEXT',
    },
    indexed: 'product_id',
    later: {
      '0045_codes_in_any_case.sqm': {
        indexes: { code: 'product_code COLLATE NOCASE' },
      },
    },
  },

  /** The materials of an item, and other costs of making it. */
  product_bom_items: {
    since: '0009_item_bom.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      product_id: 'INTEGER NOT NULL REFERENCES products(id)',
      line_type: "TEXT NOT NULL DEFAULT 'material'",
      raw_material_id: 'INTEGER REFERENCES products(id)',
      label: 'TEXT',
      qty: 'REAL',
      price_per_unit: 'REAL',
      cost: 'REAL NOT NULL DEFAULT 0',
      sort_order: 'INTEGER NOT NULL DEFAULT 0',
    },
    indexes: { product: 'product_id' },
    later: {
      '0052_items_by_material.sqm': { indexes: { material: 'raw_material_id' } },
      // Whether the quantity was entered in the material's second unit. It is stored in the base unit all the same.
      '0076_recipe_units.sqm': { columns: { in_second_unit: 'INTEGER' } },
    },
  },

  /** Batches of an item. */
  product_batches: {
    since: '0011_item_batches.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      product_id: 'INTEGER NOT NULL',
      batch_no: 'TEXT NOT NULL',
      qty: 'REAL NOT NULL DEFAULT 0',
      sort_order: 'INTEGER NOT NULL DEFAULT 0',
    },
    indexed: 'product_id',
  },

  /** Serial numbers of an item. */
  product_serials: {
    since: '0012_item_serials.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      product_id: 'INTEGER NOT NULL',
      serial_no: 'TEXT NOT NULL',
      sort_order: 'INTEGER NOT NULL DEFAULT 0',
    },
    indexed: 'product_id',
  },

  /** Deleted items whose deletion still has to be reported to the cloud. */
  product_deletes: {
    since: '0023_product_deletes.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      type: "TEXT NOT NULL DEFAULT 'delete'",
      product_id: 'INTEGER NOT NULL',
      remote_product_id: 'INTEGER',
      sync: 'INTEGER NOT NULL DEFAULT 0',
      created_at: 'TEXT NOT NULL DEFAULT now',
    },
    indexed: 'sync',
  },

  /** Item categories. */
  categories: {
    since: '0002_erp_schema.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      code: 'TEXT NOT NULL',
      name: 'TEXT NOT NULL',
      parent_id: 'INTEGER',
      updated_at: 'TEXT NOT NULL DEFAULT now',
      image: 'TEXT',
      slug: 'TEXT',
      status: 'INTEGER NOT NULL DEFAULT 1',
      discount: 'INTEGER',
      start: 'TEXT',
      end: 'TEXT',
      color: 'TEXT',
      hide: 'INTEGER NOT NULL DEFAULT 0',
      pos_live: 'INTEGER DEFAULT 1',
      sorting: 'INTEGER',
    },
    indexed: 'id parent_id',
    later: {
      '0017_sync_more_entities.sqm': SYNCED,
      '0043_unsent_work.sqm': sentAsOf('updated_at'),
    },
  },

  /** Brands; no two differ only in letter case. */
  brands: {
    since: '0002_erp_schema.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      name: 'TEXT NOT NULL',
      last_updated: 'TEXT NOT NULL DEFAULT now',
      code: 'TEXT',
      ...kept('image TEXT, parent_id INTEGER, slug TEXT, return_policy_month INTEGER DEFAULT 6'),
    },
    indexed: 'name',
    later: {
      '0006_brands_name_unique.sqm': { unique: { name_unique: 'name COLLATE NOCASE' } },
      '0017_sync_more_entities.sqm': SYNCED,
      '0043_unsent_work.sqm': sentAsOf('last_updated'),
    },
  },

  /** Units of measure. */
  units: {
    since: '0002_erp_schema.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      code: 'TEXT NOT NULL',
      name: 'TEXT NOT NULL',
      base_unit: 'INTEGER',
      ...kept('operator TEXT, operation_value TEXT, unit_value TEXT'),
    },
    indexed: 'base_unit',
    later: {
      '0017_sync_more_entities.sqm': SYNCED,
      '0022_units_last_updated.sqm': { columns: { last_updated: 'TEXT' } },
      '0043_unsent_work.sqm': sentAsOf('last_updated'),
    },
  },

  /** One big unit is `factor` small units, for every item. */
  unit_conversions: {
    since: '0007_unit_conversions.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      big_unit_id: 'INTEGER NOT NULL',
      small_unit_id: 'INTEGER NOT NULL',
      factor: 'REAL NOT NULL',
    },
    unique: { pair: 'big_unit_id, small_unit_id' },
    later: {
      '0043_unsent_work.sqm': { columns: { unsent: 'INTEGER NOT NULL DEFAULT 0' } },
      '0082_only_added.sqm': ONLY_ADDED,
    },
  },

  /** Stock adjustments. */
  adjustments: {
    since: '0002_erp_schema.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      date: 'TEXT NOT NULL DEFAULT now',
      reference_no: 'TEXT NOT NULL',
      warehouse_id: 'INTEGER NOT NULL',
      note: 'TEXT',
      created_by: 'INTEGER NOT NULL',
      department_id: 'INTEGER NOT NULL',
      reason: 'TEXT',
      attachment: 'TEXT',
      updated_by: 'INTEGER',
      updated_at: 'TEXT',
      ...kept(`
        count_id INTEGER, is_adjustment INTEGER, employee_id INTEGER, return_id INTEGER, adjustment_type INTEGER,
        kitchen_requisit_id INTEGER, is_voided INTEGER, is_approved INTEGER, rooms_id INTEGER`),
    },
    indexed: 'warehouse_id',
    later: {
      '0021_adjustment_sync_flags.sqm': SYNCED,
      '0069_counts.sqm': {
        columns: {
          /** 1 where somebody said how much there is, and not how much came or went. */
          is_count: 'INTEGER NOT NULL DEFAULT 0',
        },
      },
    },
  },

  /** The item, size and direction of a stock adjustment. */
  adjustment_items: {
    since: '0002_erp_schema.sqm',
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      adjustment_id: 'INTEGER NOT NULL',
      product_id: 'INTEGER NOT NULL',
      quantity: 'REAL NOT NULL',
      warehouse_id: 'INTEGER NOT NULL',
      type: 'TEXT NOT NULL',
      created_at: 'TEXT NOT NULL DEFAULT now',
      ...kept('production_id INTEGER DEFAULT 0, option_id INTEGER, serial_no TEXT, cost REAL, scheme_id INTEGER'),
      product_name: 'TEXT',
      ...kept('purchase_id INTEGER, note TEXT, adj_name TEXT, mobile_condition TEXT'),
    },
    indexes: {
      adjustment_id: 'adjustment_id',
      created_at: 'created_at',
      option_id: 'option_id',
      product_id: 'product_id',
      production_id: 'production_id',
      scheme_id: 'scheme_id',
      type: 'type',
      type_2: 'type',
      warehouse_id: 'warehouse_id',
    },
  },
});
