import { comparable } from '#basics/comparable';
import { withoutPunctuation } from '#basics/textSearch';
import {
  BANK_ACCOUNTS,
  CHEQUES,
  EXPENSE_CATEGORIES,
  ITEMS,
  ITEM_CATEGORIES,
  LOAN_ACCOUNTS,
  PARTIES,
  formatRs,
  getNonLedgerDocs,
  getPartyName,
  isLedgerDocKey,
  listedName,
  prepareWithHistory,
  priceRs,
  soughtName,
  txnsByKind,
} from '#data/books';
import { MAIN_NAV, SETTINGS_NAV_ITEM, type NavItem, type NavKey } from '#data/navigation/nav';
import { REPORT_GROUPS } from '#data/navigation/reportGroups';
import { inAllLanguages } from '#data/translations/translations';
import { soughtText } from '#shared/phoneNumbers/phoneNumbers';
import type { DocKey, LedgerTxnRow, NonLedgerDocRow } from '#shared/records/documents';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { PARTY_NUMBERS } from '#shared/rules/partyNumbers';
import { nameFinderFor } from './names';
import { OTHER_WORDS } from './otherWords';
import { createRanking } from './ranking';
import { searchSettings } from './searchSettings';
import { source, type IndexedSource, type Ranking, type SearchHit } from './source';
import { matchScore } from './textIndex';
import { wordFinderFor } from './words';

export type { SearchHit };

interface SearchResult extends SearchHit {
  /** The higher, the better. */
  score: number;
}

/** Whether the user may view a page. */
type MayOpen = (key: NavKey) => boolean;

const page = ({ key, label }: NavItem, section?: NavItem): SearchHit => ({
  group: 'Pages',
  label,
  navKey: key,
  navLabel: label,
  ...(section && { sub: section.label }),
});

const PAGE_ENTRIES: readonly SearchHit[] = [
  ...MAIN_NAV.flatMap((entry) => entry.submenu?.map((sub) => page(sub, entry)) ?? [page(entry)]),
  page(SETTINGS_NAV_ITEM),
];
const PAGE_BONUS = 8;

/** The names of the sections, each by its first page, to which it leads. */
const SECTIONS = new Map(MAIN_NAV.map(({ label, submenu }) => [submenu?.[0]?.key, label]));

/** By these, a page is found beside its name. The menu may show that and its section's in another language. */
const otherWordsFor = ({ navKey, label }: SearchHit): string =>
  `${inAllLanguages(label)} ${inAllLanguages(SECTIONS.get(navKey) ?? '')} ${OTHER_WORDS[navKey] ?? ''}`;

/** With shorter words nearly every page would be found by its other words. */
const TELLING = /[\p{L}\p{M}\p{N}]{3}/u;

/** Scores names for a query. Words in another order, or other words for it, count as if they stood inside it. */
function scorerFor(query: string) {
  const hasWords = TELLING.test(query) ? wordFinderFor(query) : () => false;
  return (name: string, otherWords = ''): number =>
    matchScore(query, name) || (hasWords(`${name} ${otherWords}`) ? 45 : 0);
}

const REPORTS: readonly SearchHit[] = REPORT_GROUPS.flatMap(({ reports }) =>
  reports.map(({ key, label, description }) => ({
    group: 'Reports',
    label,
    sub: description,
    navKey: 'reports',
    navLabel: 'Reports',
    intent: { type: 'report', key },
  })),
);

const everything: MayOpen = () => true;

/** The pages to offer before anything is typed. */
export const getSuggestedPages = (limit = 8, mayOpen: MayOpen = everything): SearchHit[] =>
  PAGE_ENTRIES.filter(({ navKey }) => mayOpen(navKey)).slice(0, limit);

/**
 * The best hits among pages, records, reports and settings. Pages that `mayOpen` refuses are left out with their
 * records. Without `withHistory`, documents, cheques and all balances are left out too.
 */
export function searchEverything(
  query: string,
  limit = 14,
  mayOpen: MayOpen = everything,
  withHistory = true,
): SearchResult[] {
  const wanted = comparable(query.trim());
  if (!wanted) return [];
  const ranking: Ranking = createRanking(limit);
  const offer = (score: number, hit: SearchHit): void => ranking.offer(score, hit.label, () => hit);

  const scoreOf = scorerFor(wanted);
  for (const entry of PAGE_ENTRIES) {
    const score = scoreOf(entry.label, otherWordsFor(entry));
    // Of two that match as well, the one in the upper section of the menu is needed more: "return" is one of a sale.
    const section = MAIN_NAV.findIndex(({ label }) => label === entry.sub);
    if (score > 0 && mayOpen(entry.navKey)) offer(score + PAGE_BONUS - Math.max(0, section) / 1000, entry);
  }
  for (const report of mayOpen('reports') ? REPORTS : []) {
    const { label, sub = '' } = report;
    // Other words count less than a setting of just that name: "tax rates".
    const score = Math.max(matchScore(wanted, label), scoreOf(label) - 12, scoreOf(sub, `${label} report`) - 20);
    if (score > 0) offer(score, report);
  }
  const sources = SOURCES.filter(({ navKey, isHistory }) => mayOpen(navKey) && (withHistory || !isHistory));
  const searches = sources.map(({ open }) => open());
  const findNames = nameFinderFor(wanted);
  for (const search of searches) search(wanted, findNames, ranking, withHistory);
  if (mayOpen('settings'))
    for (const found of searchSettings(wanted, 6)) offer(30 + found.score / 10, settingHit(found));

  return ranking.best.map(({ score, hit }) => ({ score, ...hit() }));
}

const settingHit = ({ category, categoryLabel, label }: ReturnType<typeof searchSettings>[number]): SearchHit => ({
  group: 'Settings',
  label,
  sub: `Settings · ${categoryLabel}`,
  navKey: 'settings',
  navLabel: 'Settings',
  intent: { type: 'setting', category, label },
});

const idOf = ({ id }: { id: number }): number => id;
const nameOf = ({ name }: { name: string }): string => name;

/** For records that are found by the name under which they show. */
const BY_NAME = { keyOf: idOf, label: nameOf, texts: [[nameOf, 0]] } as const;

/** The texts of records whose names are typed all day, also without the marks in their words: "lays" for "Lay's". */
const asTyped = <Row>(nameOf: (row: Row) => string) =>
  [
    [nameOf, 0],
    [(row: Row): string => withoutPunctuation(comparable(nameOf(row))), 0],
  ] as const;

type Doc = LedgerTxnRow | NonLedgerDocRow;
const partyOf = ({ partyId, partyName }: Doc): string => getPartyName(partyId) || partyName || '';
const withParty = (ref: string, party: string): string => `${ref} — ${party}`;

const documents = (docKey: DocKey) => {
  const { title, txnTitle } = DOC_KINDS[docKey];
  return source<Doc>({
    navKey: docKey,
    navLabel: title,
    group: title,
    isHistory: true,
    rows: () => (isLedgerDocKey(docKey) ? txnsByKind(docKey) : getNonLedgerDocs(docKey).toReversed()),
    keyOf: ({ __src }) => __src.pk,
    texts: [[({ ref }) => ref, 2]],
    names: [(doc) => doc, 2],
    label: (doc) => withParty(doc.ref, partyOf(doc)),
    sub: ({ total }) => `${txnTitle} · ${formatRs(total)}`,
    intent: ({ ref }) => ({ type: 'doc', docKey, ref }),
  });
};

const SOURCES: readonly IndexedSource[] = [
  source({
    navKey: 'party-details',
    group: 'Parties',
    rows: () => PARTIES,
    ...BY_NAME,
    texts: [...asTyped(nameOf), ...PARTY_NUMBERS.map((numberOf) => [numberOf, 0] as const)],
    sought: soughtText,
    sub: ({ type }) => (type === 'supplier' ? 'Supplier' : 'Customer'),
    figure: ({ balance }) => formatRs(balance),
    intent: ({ id }) => ({ type: 'party', id }),
  }),
  source({
    navKey: 'items',
    group: 'Items',
    rows: () => ITEMS,
    keyOf: idOf,
    label: listedName,
    texts: asTyped(listedName),
    sought: soughtName,
    sub: ({ kind, salePrice }) => `${kind === 'service' ? 'Service' : 'Product'} · ${priceRs(salePrice)}`,
    intent: ({ id, kind }) => ({ type: 'item', id, tab: kind === 'service' ? 'services' : 'products' }),
  }),
  source({
    navKey: 'items',
    group: 'Items',
    rows: () => ITEM_CATEGORIES,
    ...BY_NAME,
    texts: [[nameOf, 5]],
    sub: () => 'Item category',
    intent: ({ id }) => ({ type: 'item-category', id }),
  }),
  ...(Object.keys(DOC_KINDS) as DocKey[]).map(documents),
  source({
    navKey: 'expenses',
    group: 'Expenses',
    rows: () => EXPENSE_CATEGORIES,
    ...BY_NAME,
    texts: [[nameOf, 4]],
    sub: () => 'Expense category',
    figure: ({ total }) => formatRs(total),
    intent: ({ id }) => ({ type: 'expense-category', id }),
  }),
  source({
    navKey: 'bank-accounts',
    group: 'Cash & Bank',
    rows: () => BANK_ACCOUNTS,
    ...BY_NAME,
    sub: ({ balance }) => `Bank account · ${formatRs(balance)}`,
    intent: ({ id }) => ({ type: 'bank-account', id }),
  }),
  source({
    navKey: 'loan-accounts',
    group: 'Cash & Bank',
    rows: () => LOAN_ACCOUNTS,
    ...BY_NAME,
    sub: () => 'Loan account',
    figure: ({ balance }) => formatRs(balance),
    intent: ({ id }) => ({ type: 'loan-account', id }),
  }),
  source({
    navKey: 'cheques',
    group: 'Cash & Bank',
    isHistory: true,
    rows: () => CHEQUES.toReversed(),
    keyOf: idOf,
    texts: [[({ ref }) => ref, 4]],
    names: [(cheque) => cheque, 14],
    label: ({ ref, partyId }) => withParty(ref, getPartyName(partyId)),
    sub: ({ amount }) => `Cheque · ${formatRs(amount)}`,
    intent: ({ id }) => ({ type: 'cheque', id }),
  }),
];

prepareWithHistory(() => {
  for (const { open } of SOURCES) open();
});
