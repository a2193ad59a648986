/*
 * Builds two sets of defaults from the same parts: `DEFAULTS` for the screens, and the smaller
 * `HOST_DEFAULTS` for a new `settings.json`. What both hold has one source, so merging the host's
 * set over the screens' changes nothing. Some groups, such as `taxRates` and `txnNames`, are even
 * the same objects in both, and `Readonly` guards only the outermost keys: a change inside such a
 * group, made without a copy, shows in both sets. Tax groups name their rates by id, so `grp_22`
 * relies on `gst5` and `gst17` being in the list.
 */
import type { HostSettings, ScreenSettings } from './settings';
import { HOST_CHECKS, SCREEN_CHECKS, TOGGLES, TXN_ENTRY } from './switches';
import { UNUSED_HOST_CHECKS, UNUSED_SCREEN_CHECKS, UNUSED_SCREEN_VALS } from './unused';
import { HOST_VALS, SCREEN_VALS } from './vals';

/**
 * The part of `print` that both sets have; `DEFAULTS` adds `printerScale` to it. A key added here
 * therefore reaches new settings files as well as the screens. `satisfies` checks the values but
 * keeps the exact type, so the compiler knows that these keys are present. Annotated as `Partial`,
 * each would count as possibly missing when it is spread into `DEFAULTS`.
 */
const HOST_PRINT = {
  tab: 'thermal',
  thermalTheme: 9,
  regTheme: 'professional',
  regPageSize: 'A4',
  color: '#0F6CBD',
  pageSize: '3',
} satisfies Partial<ScreenSettings['print']>;

/**
 * The part of `appearance` that both sets have. Only `DEFAULTS` adds a `language`, so merging the
 * host's defaults leaves the language of the screens as it was.
 */
const HOST_APPEARANCE = {
  accent: 'teal',
  fontSize: 'md',
  themeMode: 'light',
} satisfies Partial<ScreenSettings['appearance']>;

/** The defaults of the screens' settings. Copy them before changing anything. */
export const DEFAULTS: Readonly<ScreenSettings> = {
  checks: { ...HOST_CHECKS, ...SCREEN_CHECKS, ...UNUSED_HOST_CHECKS, ...UNUSED_SCREEN_CHECKS },
  vals: { ...HOST_VALS, ...SCREEN_VALS, ...UNUSED_SCREEN_VALS },
  print: { ...HOST_PRINT, printerScale: 100 },
  appearance: { ...HOST_APPEARANCE, language: 'en' },
  txnEntry: TXN_ENTRY,
  toggles: TOGGLES,
  hardware: { defaultPrinterName: null },
  taxRates: [
    { id: 'gst0', name: 'Exempt', rate: 0, type: 'GST' },
    { id: 'gst5', name: 'GST @ 5%', rate: 5, type: 'GST' },
    { id: 'gst12', name: 'GST @ 12%', rate: 12, type: 'GST' },
    { id: 'gst17', name: 'GST @ 17%', rate: 17, type: 'GST' },
    { id: 'gst18', name: 'GST @ 18%', rate: 18, type: 'GST' },
  ],
  taxGroups: [{ id: 'grp_22', name: 'GST 5% + 17%', rateIds: ['gst5', 'gst17'] }],
  taxIntegration: {
    status: 'not_active',
    integrationType: '',
    posIds: { FBR: '', PRA: '', SRB: '' },
    fbr: {
      taxPercentage: '17',
      useProductTaxRate: false,
      mode: 'production',
      sandboxApiKey: '',
      productionApiKey: '',
      ntn: '',
    },
    pra: { productionApiKey: '', ntn: '' },
    srb: { posUser: '', posPass: '', ntn: '', taxRateCard: '13', taxRateCash: '8' },
  },
  customFields: { item: [], party: [] },
  tour: { auto: true, seen: {} },
  txnNames: {
    sale: 'Sale Invoice',
    purchase: 'Purchase Bill',
    saleReturn: 'Sale Return',
    purchaseReturn: 'Purchase Return',
    paymentIn: 'Payment In',
    paymentOut: 'Payment Out',
    estimate: 'Estimate',
    proforma: 'Proforma Invoice',
    challan: 'Delivery Challan',
  },
  docNumberFormats: {
    'sale-invoices': { prefix: 'INV', startNumber: 1, digits: 1 },
    'sale-return': { prefix: 'SR', startNumber: 1, digits: 1 },
    'purchase-bills': { prefix: 'BILL', startNumber: 1, digits: 1 },
    'purchase-return': { prefix: 'PR', startNumber: 1, digits: 1 },
    'payment-in': { prefix: 'PAY', startNumber: 1, digits: 1 },
    'payment-out': { prefix: 'VCH', startNumber: 1, digits: 1 },
    estimate: { prefix: 'EST', startNumber: 1, digits: 1 },
    proforma: { prefix: 'PF', startNumber: 1, digits: 1 },
    'sale-order': { prefix: 'SO', startNumber: 1, digits: 1 },
    'delivery-challan': { prefix: 'DC', startNumber: 1, digits: 1 },
    'purchase-order': { prefix: 'PO', startNumber: 1, digits: 1 },
  },
  sync: {
    enabled: false,
    lastSyncedAt: null,
    users: [{ id: 'u1', name: 'You (Owner)', phone: '', role: 'admin', isOwner: true }],
    roles: [],
  },
  drive: { connected: false, accountEmail: null, auto: false, lastBackupAt: null },
  backup: { autoEnabled: false, frequency: 'daily', retentionCount: 5, lastBackupAt: null, lastBackupResult: null },
  onboarding: { reportsSeen: [], settingsSeen: [], landingKey: null },
  importChoices: {},
};

/** The content of a new `settings.json`. Copy it before changing anything. */
export const HOST_DEFAULTS: Readonly<HostSettings> = {
  checks: { ...HOST_CHECKS, ...UNUSED_HOST_CHECKS },
  vals: HOST_VALS,
  print: HOST_PRINT,
  appearance: HOST_APPEARANCE,
  toggles: {},
  hardware: DEFAULTS.hardware,
  taxRates: DEFAULTS.taxRates,
  taxGroups: DEFAULTS.taxGroups,
  customFields: DEFAULTS.customFields,
  txnNames: DEFAULTS.txnNames,
};
