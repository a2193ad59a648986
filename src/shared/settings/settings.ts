import type { StoredImageRef } from '../images/storedImageRef';
import type { Role } from '../permissions/roles';
import type { FIGURE_ANSWERS, HOST_CHECKS, SCREEN_CHECKS, TOGGLES, TXN_ENTRY } from './switches';
import type { HOST_VALS, SCREEN_VALS } from './vals';

/** The settings of the screens: all that the owner can set, and some state that is kept between starts. */
export interface ScreenSettings {
  checks: Record<CheckKey, boolean>;
  vals: SettingsVals;
  print: PrintSettings;
  appearance: AppearanceSettings;
  txnEntry: typeof TXN_ENTRY & FigureAnswers;
  toggles: typeof TOGGLES;
  hardware: HardwareSettings;
  taxRates: TaxRate[];
  taxGroups: TaxGroup[];
  taxIntegration: TaxIntegrationConfig;
  customFields: { item: CustomField[]; party: CustomField[] };
  tour: { auto: boolean; seen: Record<string, boolean> };
  txnNames: Record<TxnNameKey, string>;
  /** By document key. Read it with `docNumberFormat`, which has a default for missing entries. */
  docNumberFormats: Record<string, DocNumberFormat>;
  sync: SyncSettings;
  drive: DriveSettings;
  backup: BackupSettings;
  onboarding: OnboardingSettings;
  /** By the headings of the list. */
  importChoices: Record<string, ImportChoices>;
  /** Up to which change each table was pulled from the cloud. Used only in builds without a host. */
  webSyncCursors?: Record<string, string>;
}

/** The content of `settings.json`: a new file's groups, those written since, and those of the host's services. */
export interface HostSettings extends HostStartGroups, HostServiceKeys, WrittenGroups {}

/** The groups that a reset of the settings can leave unchanged. */
export type KeptGroup = 'backup' | 'sync';

export type CheckKey = HostCheckKey | keyof typeof SCREEN_CHECKS;
type HostCheckKey = keyof typeof HOST_CHECKS;

export type FigureAnswers = Partial<typeof FIGURE_ANSWERS>;

export type ToggleKey = keyof typeof TOGGLES;

/** Numbers are stored as the text that was typed. */
export type SettingsVals = typeof HOST_VALS & typeof SCREEN_VALS & ProfileVals;

/** The details of the business that are also stored with its online account. */
export const BUSINESS_DETAILS = ['companyName', 'companyAddress', 'companyPhone', 'companyEmail'] as const;
export type BusinessDetailKey = (typeof BUSINESS_DETAILS)[number];

/** Written by the business profile and the loyalty page. None has a default. */
export interface ProfileVals {
  companyAddress?: string;
  companyPhone?: string;
  companyEmail?: string;
  /** Details that were changed here and aren't stored with the account yet. No sign-in overwrites them. */
  unsentDetails?: BusinessDetailKey[];
  companyLogo?: StoredImageRef;
  companySignature?: StoredImageRef;
  themeColor?: string;
  businessType?: string;
  businessCategory?: string;
  pincode?: string;
  booksBeginningDate?: string;
  googleBusinessConnected?: boolean;
  loyaltyPointsPerRs?: string;
  loyaltyRedeemValue?: string;
}

export const TEMPLATE_MODES = ['thermal', 'regular'] as const;
export type TemplateMode = (typeof TEMPLATE_MODES)[number];
export const SHEET_SIZES = ['A4', 'A5', 'Letter'] as const;
/** In inches. */
export const ROLL_WIDTHS = ['2', '3', '4', 'custom'] as const;

export interface PrintSettings {
  tab: TemplateMode;
  thermalTheme: number;
  regTheme: string;
  regPageSize: (typeof SHEET_SIZES)[number];
  color: string;
  pageSize: (typeof ROLL_WIDTHS)[number];
  printerScale: number;
  /** Images for printed documents only. Without them, those of the business profile are printed. */
  companyLogo?: StoredImageRef;
  signature?: StoredImageRef;
}

export const ACCENT_KEYS = ['blue', 'teal', 'green', 'purple', 'red', 'orange', 'pink'] as const;
export type AccentKey = (typeof ACCENT_KEYS)[number];
export const FONT_SIZE_KEYS = ['sm', 'md', 'lg'] as const;
export type FontSizeKey = (typeof FONT_SIZE_KEYS)[number];
export const THEME_MODES = ['light', 'dark', 'system'] as const;
export const LANGUAGE_CODES = ['en', 'ur', 'hi', 'ar', 'bn', 'es', 'fr'] as const;
export type LanguageCode = (typeof LANGUAGE_CODES)[number];

export interface AppearanceSettings {
  accent: AccentKey;
  fontSize: FontSizeKey;
  themeMode: (typeof THEME_MODES)[number];
  language: LanguageCode;
}

export interface HardwareSettings {
  /** The system printer for reports and lists. With null, the system's own default printer is used. */
  defaultPrinterName: string | null;
}

export const TAX_TYPES = ['GST', 'VAT', 'Sales Tax', 'Other'] as const;

export interface TaxRate {
  id: string;
  name: string;
  /** Percent. */
  rate: number;
  type: (typeof TAX_TYPES)[number];
}

export interface TaxGroup {
  id: string;
  name: string;
  rateIds: string[];
}

export const TAX_AUTHORITIES = ['FBR', 'PRA', 'SRB'] as const;
export type TaxAuthority = (typeof TAX_AUTHORITIES)[number];
export const TAX_STATES = ['active', 'not_active'] as const;
export const FBR_MODES = ['sandbox', 'production'] as const;

export interface TaxIntegrationConfig {
  status: (typeof TAX_STATES)[number];
  integrationType: TaxAuthority | '';
  /** Each authority has its own, so that choosing another authority doesn't overwrite them. */
  posIds: Record<TaxAuthority, string>;
  fbr: {
    taxPercentage: string;
    useProductTaxRate: boolean;
    /** Which of the two API keys is used. */
    mode: (typeof FBR_MODES)[number];
    sandboxApiKey: string;
    productionApiKey: string;
    ntn: string;
  };
  pra: { productionApiKey: string; ntn: string };
  srb: { posUser: string; posPass: string; ntn: string; taxRateCard: string; taxRateCash: string };
}

export const CUSTOM_FIELD_TYPES = ['Text', 'Number', 'Date', 'Yes/No'] as const;

export interface CustomField {
  id: string;
  label: string;
  type: (typeof CUSTOM_FIELD_TYPES)[number];
}

export type TxnNameKey =
  | 'sale'
  | 'purchase'
  | 'saleReturn'
  | 'purchaseReturn'
  | 'paymentIn'
  | 'paymentOut'
  | 'estimate'
  | 'proforma'
  | 'challan';

/** Whoever begins with this one, or imports it, can count on for as long as there are shops. */
export const LARGEST_NUMBER = 9e15;

export const MOST_DIGITS = 8;

/** In letters. Each document's number holds the prefix. */
export const LONGEST_PREFIX = 50;

export interface DocNumberFormat {
  prefix: string;
  /** A whole number, from 1 to `LARGEST_NUMBER`. */
  startNumber: number;
  /** Zero-padded width, from 1 to `MOST_DIGITS`. */
  digits: number;
}

/** A user of the shop: the owner or a staff member. */
export interface RosterUser {
  id: string;
  name: string;
  phone: string;
  /** The id of a role; in older data its name. Look it up with `resolveRole`. */
  role: string;
  isOwner: boolean;
  username?: string;
  password?: string;
}

export interface SyncSettings {
  enabled: boolean;
  lastSyncedAt: string | null;
  /** Stands in the numbers of this till's documents, so that no two tills of the shop give the same. Empty on the first. */
  series?: string;
  /** The id of the till that has this series. A copied data folder is another one. */
  till?: string;
  users: RosterUser[];
  /** Custom roles; the built-in ones are not stored. */
  roles: Role[];
}

export interface DriveSettings {
  connected: boolean;
  accountEmail: string | null;
  auto: boolean;
  lastBackupAt: string | null;
}

export const BACKUP_RESULTS = ['success', 'failed'] as const;

export interface BackupSettings {
  autoEnabled: boolean;
  frequency: 'daily' | 'weekly';
  retentionCount: number;
  lastBackupAt: string | null;
  lastBackupResult: (typeof BACKUP_RESULTS)[number] | null;
}

export interface OnboardingSettings {
  reportsSeen: string[];
  settingsSeen: string[];
  /** The page that the main window opens once instead of the home page. */
  landingKey: string | null;
}

/** The number format of a document kind; a kind without one is numbered by its own key. */
export function docNumberFormat(settings: Pick<ScreenSettings, 'docNumberFormats'>, docKey: string): DocNumberFormat {
  return settings.docNumberFormats[docKey] ?? { prefix: docKey, startNumber: 1, digits: 1 };
}

/** What was chosen for an imported list, for the next one with the same headings. */
export interface ImportChoices {
  /** The column of the list for each field. */
  mapping: Readonly<Record<string, string>>;
  /** By the question's id. */
  answers: Readonly<Record<string, string>>;
}

interface HostStartGroups extends Pick<
  ScreenSettings,
  'hardware' | 'taxRates' | 'taxGroups' | 'customFields' | 'txnNames'
> {
  checks: Record<HostCheckKey, boolean> & Partial<Record<keyof typeof SCREEN_CHECKS, boolean>>;
  vals: typeof HOST_VALS & Partial<typeof SCREEN_VALS> & ProfileVals;
  /** Only those that were ever turned on or off. */
  toggles: Partial<ScreenSettings['toggles']>;
  print: WithOptional<PrintSettings, 'printerScale'>;
  appearance: WithOptional<AppearanceSettings, 'language'>;
}

interface WrittenGroups extends Partial<
  Pick<
    ScreenSettings,
    'txnEntry' | 'taxIntegration' | 'tour' | 'docNumberFormats' | 'drive' | 'onboarding' | 'importChoices'
  >
> {
  /** The host writes only `lastSyncedAt`, `series` and `till`. The screens write the rest. */
  sync?: Partial<SyncSettings>;
}

interface HostServiceKeys {
  backup?: Partial<BackupSettings & { folder: string }>;
  /** The newest change pulled of each table, and the mark of the last unit conversions pushed. */
  syncCursors?: Record<string, string>;
  productUpdateCheckpoint?: string;
  analyticsClientId?: string;
}

type WithOptional<T, K extends keyof T> = Omit<T, K> & Partial<Pick<T, K>>;
