import {
  BANK_ACCOUNTS,
  CHEQUES,
  EXPENSE_CATEGORIES,
  ITEMS,
  ITEM_CATEGORIES,
  LOAN_ACCOUNTS,
  PARTIES,
  formatRs,
  getItemName,
  getNonLedgerDocs,
  getPartyName,
  isLedgerDocKey,
  subscribe,
  txnsForDocKey,
} from '#data/books';
import type { NavIntent } from '#data/navigation/intent';
import { MAIN_NAV, SETTINGS_NAV_ITEM, type NavItem, type NavKey } from '#data/navigation/nav';
import { REPORT_GROUPS } from '#data/navigation/reportGroups';
import type { DocKey, LedgerTxnRow, NonLedgerDocRow } from '#shared/records/documents';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { createRanking } from './ranking';
import { searchSettings } from './searchSettings';
import { createTextIndex, matchScore } from './textIndex';

/** What picking a hit does, and how the hit shows. */
export interface SearchHit {
  /** The heading under which it shows. */
  group: string;
  label: string;
  sub?: string;
  navKey: NavKey;
  navLabel: string;
  /** What the page should bring forward. */
  intent?: NavIntent;
}

export interface SearchResult extends SearchHit {
  /** The higher, the better. */
  score: number;
}

/** Whether the user may view a page. */
export type MayOpen = (key: NavKey) => boolean;

type Ranking = ReturnType<typeof createRanking<() => SearchHit>>;

/** One kind of record that can be found. All its hits lead to one page. */
interface Source<Row> {
  navKey: NavKey;
  navLabel: string;
  group: string;
  rows: () => readonly Row[];
  /** The texts by which a record is found, each with what a match in it counts less than others. */
  texts: readonly (readonly [text: (row: Row) => string, less: number])[];
  label: (row: Row) => string;
  sub: (row: Row) => string;
  intent: (row: Row) => NavIntent;
}

interface IndexedSource {
  navKey: NavKey;
  search: (query: string, ranking: Ranking) => void;
}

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

const everything: MayOpen = () => true;

/** The pages to offer before anything is typed. */
export const getSuggestedPages = (limit = 8, mayOpen: MayOpen = everything): SearchHit[] =>
  PAGE_ENTRIES.filter(({ navKey }) => mayOpen(navKey)).slice(0, limit);

/** The best hits among pages, records, reports and settings. What `mayOpen` refuses is left out. */
export function searchEverything(query: string, limit = 14, mayOpen: MayOpen = everything): SearchResult[] {
  const wanted = query.trim().toLowerCase();
  if (!wanted) return [];
  const ranking: Ranking = createRanking(limit);
  const offer = (score: number, hit: SearchHit): void => ranking.offer(score, hit.label, () => hit);

  for (const entry of PAGE_ENTRIES) {
    const score = matchScore(wanted, entry.label);
    if (score > 0 && mayOpen(entry.navKey)) offer(score + PAGE_BONUS, entry);
  }
  for (const { navKey, search } of currentIndex()) if (mayOpen(navKey)) search(wanted, ranking);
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

let index: readonly IndexedSource[] | undefined;
subscribe(() => void (index = undefined));
const currentIndex = (): readonly IndexedSource[] => (index ??= SOURCES.map((makeIndex) => makeIndex()));

/** Makes the index anew if the books have changed, so that the first key doesn't have to wait for it. */
export const prepareSearch = (): void => void currentIndex();

const source =
  <Row>({ navKey, navLabel, group, rows, texts, label, sub, intent }: Source<Row>) =>
  (): IndexedSource => {
    const indexed = [...rows()];
    const all: string[] = [];
    for (const row of indexed) for (const [text] of texts) all.push(text(row));
    const textIndex = createTextIndex(all);
    return {
      navKey,
      search(query, ranking) {
        const offer = (place: number, score: number): void => {
          const row = indexed[place];
          if (!row || !ranking.mayTake(score)) return;
          ranking.offer(score, label(row), () => ({
            group,
            label: label(row),
            sub: sub(row),
            navKey,
            navLabel,
            intent: intent(row),
          }));
        };
        let best = 0;
        let bestPlace = -1;
        textIndex.find(query, (textPlace, score) => {
          const place = Math.floor(textPlace / texts.length);
          const [, less] = texts[textPlace % texts.length] ?? [undefined, 0];
          const counted = score - less;
          if (place === bestPlace) {
            best = Math.max(best, counted);
          } else {
            offer(bestPlace, best);
            best = counted;
            bestPlace = place;
          }
        });
        offer(bestPlace, best);
      },
    };
  };

type Doc = LedgerTxnRow | NonLedgerDocRow;
const partyOf = ({ partyId, partyName }: Doc): string => getPartyName(partyId) || partyName || '';
const withParty = (ref: string, party: string): string => `${ref} — ${party}`;

const documents = (docKey: DocKey) => {
  const { title, txnTitle } = DOC_KINDS[docKey];
  return source<Doc>({
    navKey: docKey,
    navLabel: title,
    group: title,
    rows: () => (isLedgerDocKey(docKey) ? txnsForDocKey(docKey) : getNonLedgerDocs(docKey)),
    texts: [
      [({ ref }) => ref, 2],
      [partyOf, 2],
      [({ itemId }) => getItemName(itemId), 2],
    ],
    label: (doc) => withParty(doc.ref, partyOf(doc)),
    sub: ({ total }) => `${txnTitle} · ${formatRs(total)}`,
    intent: ({ ref }) => ({ type: 'doc', docKey, ref }),
  });
};

const SOURCES: readonly (() => IndexedSource)[] = [
  source({
    navKey: 'party-details',
    navLabel: 'Party Details',
    group: 'Parties',
    rows: () => PARTIES,
    texts: [
      [({ name }) => name, 0],
      [({ phone }) => phone, 0],
    ],
    label: ({ name }) => name,
    sub: ({ type, balance }) => `${type === 'supplier' ? 'Supplier' : 'Customer'} · ${formatRs(balance)}`,
    intent: ({ id }) => ({ type: 'party', id }),
  }),
  source({
    navKey: 'items',
    navLabel: 'Items',
    group: 'Items',
    rows: () => ITEMS,
    texts: [[({ name }) => name, 0]],
    label: ({ name }) => name,
    sub: ({ kind, salePrice }) => `${kind === 'service' ? 'Service' : 'Product'} · ${formatRs(salePrice)}`,
    intent: ({ id, kind }) => ({ type: 'item', id, tab: kind === 'service' ? 'services' : 'products' }),
  }),
  source({
    navKey: 'items',
    navLabel: 'Items',
    group: 'Items',
    rows: () => ITEM_CATEGORIES,
    texts: [[({ name }) => name, 5]],
    label: ({ name }) => name,
    sub: () => 'Item category',
    intent: ({ id }) => ({ type: 'item-category', id }),
  }),
  ...(Object.keys(DOC_KINDS) as DocKey[]).map(documents),
  source({
    navKey: 'reports',
    navLabel: 'Reports',
    group: 'Reports',
    rows: () => REPORT_GROUPS.flatMap(({ reports }) => reports),
    texts: [
      [({ label }) => label, 0],
      [({ description }) => description, 20],
    ],
    label: ({ label }) => label,
    sub: ({ description }) => description,
    intent: ({ key }) => ({ type: 'report', key }),
  }),
  source({
    navKey: 'expenses',
    navLabel: 'Expenses',
    group: 'Expenses',
    rows: () => EXPENSE_CATEGORIES,
    texts: [[({ name }) => name, 4]],
    label: ({ name }) => name,
    sub: ({ total }) => `Expense category · ${formatRs(total)}`,
    intent: ({ id }) => ({ type: 'expense-category', id }),
  }),
  source({
    navKey: 'bank-accounts',
    navLabel: 'Bank Accounts',
    group: 'Cash & Bank',
    rows: () => BANK_ACCOUNTS,
    texts: [[({ name }) => name, 0]],
    label: ({ name }) => name,
    sub: ({ balance }) => `Bank account · ${formatRs(balance)}`,
    intent: ({ id }) => ({ type: 'bank-account', id }),
  }),
  source({
    navKey: 'loan-accounts',
    navLabel: 'Loan Accounts',
    group: 'Cash & Bank',
    rows: () => LOAN_ACCOUNTS,
    texts: [[({ name }) => name, 0]],
    label: ({ name }) => name,
    sub: ({ balance }) => `Loan account · ${formatRs(balance)}`,
    intent: ({ id }) => ({ type: 'loan-account', id }),
  }),
  source({
    navKey: 'cheques',
    navLabel: 'Cheques',
    group: 'Cash & Bank',
    rows: () => CHEQUES,
    texts: [
      [({ ref }) => ref, 4],
      [({ partyId }) => getPartyName(partyId), 14],
    ],
    label: ({ ref, partyId }) => withParty(ref, getPartyName(partyId)),
    sub: ({ amount }) => `Cheque · ${formatRs(amount)}`,
    intent: ({ id }) => ({ type: 'cheque', id }),
  }),
];
