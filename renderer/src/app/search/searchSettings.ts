/*
 * Answers a query typed into the search with the settings it leads to. The list of rows is put
 * together once, when the module loads, by walking the settings categories and joining three
 * sources for each: its toggles, the check boxes of its page, and a table written by hand here. A
 * search then scores every row, first by its label alone and, only if that gives nothing, by all
 * the words known for it. Rows that score are given their category's label, sorted and cut to the
 * limit. No state changes between searches here.
 */
import { catLabel, SETTINGS_CATS, togglesOf, type SettingsCategoryKey } from '#data/navigation/settingsCategories';
import { LANGUAGES } from '#data/translations/languages';
import { inAllLanguages } from '#data/translations/translations';
import * as itemChecks from '#pages/settings/item/switches';
import * as messageChecks from '#pages/settings/messages/switches';
import type { Check } from '#pages/settings/parts/switches';
import * as partyChecks from '#pages/settings/party/switches';
import * as printChecks from '#pages/settings/print/switches';
import { DEFAULT_SHORTCUTS } from '#shared/shortcuts/shortcuts';
import { byLabel } from './ranking';
import { wordFinderFor } from './words';

/**
 * One entry of the index. It holds no score, since that depends on the query and is worked out
 * anew in each search.
 */
interface SettingsSearchRow {
  category: SettingsCategoryKey;
  /** As the settings screen shows it. */
  label: string;
  /** Other words that a user might type, in lower case. */
  keywords: string;
}

/**
 * An index row copied for one search, so that adding the score never touches the shared index.
 */
export interface FoundSetting extends SettingsSearchRow {
  categoryLabel: string;
  /**
   * 100, 60 or 40 for a match in the label, 10 for one by words alone. Rows with 0 are dropped
   * before they get here.
   */
  score: number;
}

/**
 * The short form in which all three sources deliver their settings. The category is added when the
 * index is built, so it need not be repeated in every entry.
 */
type LabelAndKeywords = readonly [label: string, keywords: string];

/** The check boxes of each page, which have their other words beside their labels. */
const CHECKS: Partial<Record<SettingsCategoryKey, Record<string, readonly Check[]>>> = {
  item: itemChecks,
  party: partyChecks,
  'txn-message': messageChecks,
  print: printChecks,
};

/**
 * Settings that come neither from the toggles nor from the lists of check boxes. A new control of
 * that kind is found only after it gets an entry here, under a key that is in `SETTINGS_CATS`.
 * Languages and navigation shortcuts are read from their own lists, so additions there become
 * searchable by themselves.
 */
const OTHERS: Partial<Record<SettingsCategoryKey, readonly LabelAndKeywords[]>> = {
  general: [
    ['Theme', 'dark light system mode appearance'],
    ['Accent Colour', 'accent color brand highlight appearance'],
    ['App Text Size', 'font size scale zoom appearance'],
    ['Language', LANGUAGES.map(({ name, native }) => `${name} ${native}`).join(' ')],
    ['Insert Sample Data into DB', 'demo example test'],
    ['Reset to Defaults', 'restore original factory'],
  ],
  transaction: [
    ['Allow Negative Stock', 'sell zero quantity without out of stock'],
    ['Document Number Format', 'invoice bill prefix start digits series numbering'],
  ],
  item: [
    ['What do you sell?', 'products services both'],
    ['Quantity', 'item count amount pieces'],
    ['MRP', 'maximum retail price'],
    ['Serial No./ IMEI No. etc', 'serial number imei phone tracking'],
    ['Batch No.', 'lot number tracking'],
    ['Exp Date', 'expiry expiration best before'],
    ['Mfg Date', 'manufacturing made on'],
    ['Model No.', 'model number variant'],
    ['Size', 'item dimensions small large'],
    ['Add Custom Fields', 'extra own additional field'],
  ],
  party: [
    ['Remind me for payment due in', 'due days overdue reminder'],
    ['Reminder Message', 'due text whatsapp sms email gmail'],
    ['Additional Field 1', 'custom extra own'],
    ['Additional Field 2', 'custom extra own'],
    ['Additional Field 3', 'custom extra own'],
    ['Additional Field 4', 'custom extra own'],
  ],
  'txn-message': [
    ['Send via Personal WhatsApp', 'chat own number'],
    ['Send Automatic Message for:', 'sale purchase payment order'],
    ['Transaction Type :', 'message template kind'],
  ],
  taxes: [
    ['Tax Rates', 'gst vat rate add tax'],
    ['Tax Group', 'combined tax group'],
  ],
  print: [
    ['Regular Printer', 'a4 laser inkjet document'],
    ['Thermal Printer', 'receipt 2 inch 3 inch 58mm 80mm print'],
    ['Theme Colour', 'color document design'],
    ['Make Thermal Printer Default', 'receipt preferred'],
    ['Make Regular Printer Default', 'a4 preferred'],
    ['Page Size', 'paper size a4 a5 letter 2 3 4 inch'],
    ['Printing Type', 'text graphic image'],
    ['Printer Scale', 'oversized shrink cut off'],
    ['Extra lines at the end', 'feed blank space receipt'],
    ['Number of copies', 'duplicate twice'],
    ['Company Name', 'business shop title'],
    ['Company Logo', 'business image picture'],
    ['TIN on Sale', 'own ntn strn gst tax number registration'],
    ['Change Transaction Names >', 'rename document title'],
    ['Amount in Words', 'words indian international'],
    ['Print Signature Text', 'authorised signatory'],
  ],
  hardware: [
    ['Printer Quick Setup', 'pair printer bluetooth usb setup hardware default receipt invoice report'],
    ['Printers', 'receipt printer hardware usb device'],
    ['Registered Receipt / Thermal Printers', 'add printer network usb bluetooth roll'],
  ],
  'tax-integration': [['Integration Type', 'fbr pra srb fiscal tax authority pos id']],
  shortcuts: [
    ['Navigation Shortcuts', 'keyboard hotkey accelerator custom menu navigate'],
    ...DEFAULT_SHORTCUTS.filter(({ category }) => category === 'navigation').map(
      ({ label }) => [label, 'hotkey navigate'] as const,
    ),
    ['Lock / Logout', 'hotkey sign out leave'],
  ],
};

/**
 * Joins the sources in a fixed order: toggles, with their `sub` text as keywords, then check
 * boxes, then the table above. Nothing removes duplicates, so a setting entered in two sources
 * would show twice. A category without check boxes or table entries simply adds none.
 */
const settingsOf = (category: SettingsCategoryKey): readonly LabelAndKeywords[] => [
  ...togglesOf(category).map(({ label, sub }) => [label, sub] as const),
  ...Object.values(CHECKS[category] ?? {}).flatMap((checks) =>
    checks.map(({ label, words = '' }) => [label, words] as const),
  ),
  ...(OTHERS[category] ?? []),
];

/** The settings that the search finds, with the words by which it does. */
export const SETTINGS_SEARCH_INDEX: readonly SettingsSearchRow[] = SETTINGS_CATS.flatMap(({ key: category }) =>
  settingsOf(category).map(([label, keywords]) => ({ category, label, keywords })),
);

/** The settings that every word of the query leads to, by their label, keywords or category, best first. */
export function searchSettings(query: string, limit = 12): FoundSetting[] {
  // `labelScore` compares plain strings, so the query has to be in lower case like the labels it
  // is held against.
  const wanted = query.trim().toLowerCase();
  // Every label starts with an empty string, so without this a blank query would score 60 on all
  // rows.
  if (!wanted) return [];
  // Made once for each query, so that its words are not split again for every row.
  const hasWords = wordFinderFor(wanted);
  // The label goes first because `||` moves on to the words only after a 0. For "change language",
  // the label "language" does not contain the whole query, but the word finder ignores "change"
  // and finds "language", which gives 10. For "language" alone the same row gets 100.
  const scoreOf = ({ label, keywords, category }: SettingsSearchRow): number =>
    labelScore(wanted, label.toLowerCase()) ||
    (hasWords(`${label} ${inAllLanguages(label)} ${keywords} ${catLabel(category)}`) ? 10 : 0);
  // Cutting comes after sorting, so the limit drops the weakest rows. Equal scores are ordered by
  // label.
  return SETTINGS_SEARCH_INDEX.map((row) => ({ row, score: scoreOf(row) }))
    .filter(({ score }) => score > 0)
    .map(({ row, score }) => ({ ...row, categoryLabel: catLabel(row.category), score }))
    .sort((a, b) => b.score - a.score || byLabel(a.label, b.label))
    .slice(0, limit);
}

/**
 * The strictest test comes first, since a label that equals the query also starts with it and
 * contains it. Against "tax group", the query "tax group" gives 100, "tax" gives 60 and "group"
 * gives 40.
 */
function labelScore(wanted: string, label: string): number {
  if (label === wanted) return 100;
  if (label.startsWith(wanted)) return 60;
  return label.includes(wanted) ? 40 : 0;
}
