import { z } from 'zod';
import { lookUp } from '#basics/lookUp';
import type { Role } from '../permissions/roles';
import { DEFAULTS } from './defaults';
import { isPlainObject } from './merge';
import {
  ACCENT_KEYS,
  BACKUP_RESULTS,
  BUSINESS_DETAILS,
  CUSTOM_FIELD_TYPES,
  FBR_MODES,
  FONT_SIZE_KEYS,
  LANGUAGE_CODES,
  LARGEST_NUMBER,
  LONGEST_PREFIX,
  MOST_DIGITS,
  ROLL_WIDTHS,
  SHEET_SIZES,
  TAX_AUTHORITIES,
  TAX_STATES,
  TAX_TYPES,
  TEMPLATE_MODES,
  THEME_MODES,
  type AppearanceSettings,
  type BackupSettings,
  type CustomField,
  type DocNumberFormat,
  type DriveSettings,
  type HostSettings,
  type OnboardingSettings,
  type PrintSettings,
  type ProfileVals,
  type RosterUser,
  type ScreenSettings,
  type SyncSettings,
  type TaxGroup,
  type TaxIntegrationConfig,
  type TaxRate,
} from './settings';
import { FIGURE_ANSWERS } from './switches';

/**
 * Settings, or a patch of them, without the values that have another form than the program relies on. Groups and keys
 * that this version doesn't know stay, as they belong to a newer one.
 */
export const withoutBadValues = (document: object): Record<string, unknown> => goodValues(document, GROUPS);

function goodValues(record: object, known: Readonly<Record<string, z.ZodType>>): Record<string, unknown> {
  const good = Object.entries(record).flatMap(([key, value]): [string, unknown][] => {
    const form = lookUp(known, key);
    // In a patch, an undefined value removes the stored one.
    if (!form || value === undefined) return [[key, value]];
    const read = form.safeParse(value);
    return read.success ? [[key, read.data]] : [];
  });
  return Object.fromEntries(good);
}

/** Documents of older versions hold some texts as numbers. */
const text = z.union([z.string(), z.number().transform(String)]);
const textOrNull = text.nullable();
/** As it was typed. */
const figure = text.refine(({ length }) => length <= 30);
/** Of a page, a tour or a report. */
const name = text.refine(({ length }) => length <= 50);
const number = z.number();
const onOff = z.boolean();

/** A record whose bad values are left out. The type parameter has the compiler ask for the form of each new key. */
const recordOf = <T extends object>(known: Readonly<Record<keyof T & string, z.ZodType>>) =>
  z.custom<object>(isPlainObject).transform((record) => goodValues(record, known));

/** The same for a record that is always read whole, so that none of its keys may be missing. */
const wholeRecordOf = <T extends object>(defaults: T, known: Readonly<Record<keyof T & string, z.ZodType>>) =>
  recordOf<T>(known).transform((record) => ({ ...defaults, ...record }));

/** A record with any keys, whose values all have one form. */
const anyRecordOf = (form: z.ZodType) =>
  z.custom<object>(isPlainObject).transform((record) => {
    const known = Object.fromEntries(Object.keys(record).map((key) => [key, form]));
    return goodValues(record, known);
  });

const listOf = (form: z.ZodType) =>
  z.array(z.unknown()).transform((values) =>
    values.flatMap((value) => {
      const read = form.safeParse(value);
      return read.success ? [read.data] : [];
    }),
  );

/** More than there are tours, reports or pages of settings. */
const MOST_SEEN = 100;
/** Everybody adds to what was seen, also at the sign-in screen. The latest stay, so that there is always room for one more. */
const seenList = listOf(name).transform((names) => names.slice(-MOST_SEEN));
const seenRecord = anyRecordOf(onOff).transform((seen) => {
  const named = Object.entries(seen).filter(([key]) => name.safeParse(key).success);
  return Object.fromEntries(named.slice(-MOST_SEEN));
});

/** A list of records that are found by their id. One without an id can't be used. */
const listById = <T extends { id: string }>(
  defaults: Omit<T, 'id'>,
  known: Readonly<Record<Exclude<keyof T & string, 'id'>, z.ZodType>>,
) =>
  listOf(
    recordOf<object>({ ...known, id: text })
      .refine((record) => typeof record.id === 'string')
      .transform((record) => ({ ...defaults, ...record })),
  );

/** Each value has the type of its default. */
const like = <T extends object>(defaults: T): Record<keyof T & string, z.ZodType> =>
  Object.fromEntries<z.ZodType>(
    Object.entries(defaults).map(([key, value]) => [
      key,
      typeof value === 'boolean' ? onOff : typeof value === 'number' ? number : text,
    ]),
    // The compiler doesn't know that the keys stay the same.
  ) as Record<keyof T & string, z.ZodType>;

const PROFILE: Record<keyof ProfileVals, z.ZodType> = {
  companyAddress: text,
  companyPhone: text,
  companyEmail: text,
  unsentDetails: listOf(z.enum(BUSINESS_DETAILS)),
  companyLogo: text,
  companySignature: text,
  themeColor: text,
  businessType: text,
  businessCategory: text,
  pincode: text,
  booksBeginningDate: text,
  googleBusinessConnected: onOff,
  loyaltyPointsPerRs: figure,
  loyaltyRedeemValue: figure,
};

const { fbr, pra, srb, posIds } = DEFAULTS.taxIntegration;

const GROUPS: Record<keyof ScreenSettings | keyof HostSettings, z.ZodType> = {
  checks: recordOf(like(DEFAULTS.checks)),
  vals: recordOf({ ...like(DEFAULTS.vals), ...PROFILE }),
  toggles: recordOf(like(DEFAULTS.toggles)),
  txnEntry: recordOf(like({ ...DEFAULTS.txnEntry, ...FIGURE_ANSWERS })),
  txnNames: recordOf(like(DEFAULTS.txnNames)),
  print: recordOf<PrintSettings>({
    tab: z.enum(TEMPLATE_MODES),
    thermalTheme: number,
    regTheme: text,
    regPageSize: z.enum(SHEET_SIZES),
    color: text,
    pageSize: z.enum(ROLL_WIDTHS),
    printerScale: number,
    companyLogo: text,
    signature: text,
  }),
  appearance: recordOf<AppearanceSettings>({
    accent: z.enum(ACCENT_KEYS),
    fontSize: z.enum(FONT_SIZE_KEYS),
    themeMode: z.enum(THEME_MODES),
    language: z.enum(LANGUAGE_CODES),
  }),
  hardware: recordOf<ScreenSettings['hardware']>({ defaultPrinterName: textOrNull }),
  taxRates: listById<TaxRate>(
    { name: '', rate: 0, type: 'GST' },
    {
      name: text,
      rate: number,
      type: z.enum(TAX_TYPES),
    },
  ),
  taxGroups: listById<TaxGroup>({ name: '', rateIds: [] }, { name: text, rateIds: listOf(text) }),
  taxIntegration: recordOf<TaxIntegrationConfig>({
    status: z.enum(TAX_STATES),
    integrationType: z.enum([...TAX_AUTHORITIES, '']),
    posIds: wholeRecordOf(posIds, like(posIds)),
    fbr: wholeRecordOf(fbr, { ...like(fbr), mode: z.enum(FBR_MODES) }),
    pra: wholeRecordOf(pra, like(pra)),
    srb: wholeRecordOf(srb, like(srb)),
  }),
  customFields: anyRecordOf(
    listById<CustomField>(
      { label: '', type: 'Text' },
      {
        label: text,
        type: z.enum(CUSTOM_FIELD_TYPES),
      },
    ),
  ),
  tour: recordOf<ScreenSettings['tour']>({ auto: onOff, seen: seenRecord }),
  docNumberFormats: anyRecordOf(
    wholeRecordOf<DocNumberFormat>(
      { prefix: '', startNumber: 1, digits: 1 },
      {
        prefix: text.refine(({ length }) => length <= LONGEST_PREFIX),
        startNumber: number.int().min(1).max(LARGEST_NUMBER),
        digits: number.int().min(1).max(MOST_DIGITS),
      },
    ),
  ),
  sync: recordOf<SyncSettings>({
    enabled: onOff,
    lastSyncedAt: textOrNull,
    series: text,
    till: text,
    users: listById<RosterUser>(
      { name: '', phone: '', role: '', isOwner: false },
      { name: text, phone: text, role: text, isOwner: onOff, username: text, password: text },
    ),
    roles: listById<Role>(
      { name: '', description: '', builtIn: false, permissions: {} },
      { name: text, description: text, builtIn: onOff, permissions: anyRecordOf(anyRecordOf(onOff)) },
    ),
  }),
  drive: recordOf<DriveSettings>({ connected: onOff, accountEmail: textOrNull, auto: onOff, lastBackupAt: textOrNull }),
  backup: recordOf<BackupSettings & { folder: string }>({
    folder: text,
    autoEnabled: onOff,
    // Every text but "weekly" counts as daily.
    frequency: text,
    retentionCount: number,
    lastBackupAt: textOrNull,
    lastBackupResult: z.enum(BACKUP_RESULTS).nullable(),
  }),
  onboarding: recordOf<OnboardingSettings>({
    reportsSeen: seenList,
    settingsSeen: seenList,
    landingKey: name.nullable(),
  }),
  importChoices: anyRecordOf(
    wholeRecordOf({ mapping: {}, answers: {} }, { mapping: anyRecordOf(text), answers: anyRecordOf(text) }),
  ),
  webSyncCursors: anyRecordOf(text),
  syncCursors: anyRecordOf(text),
  productUpdateCheckpoint: text,
  analyticsClientId: text,
};
