import { withEntry } from '#shared/records/changes';
import { CURRENCY_CATALOG } from './catalog';

export interface CurrencyRecord {
  id: string;
  code: string;
  symbol: string;
  rawName: string;
  /** Made of the code and the name. */
  name: string;
  isBase?: true;
  /** How many rupees one unit is worth, whichever currency is the base. The base itself has no rate. */
  exchangeRate?: number;
  setOnDate?: string;
}

/** The currencies are kept only while their page is open. Nothing else reads them. */
interface Currencies {
  isLive: boolean;
  base: CurrencyRecord;
  others: readonly CurrencyRecord[];
}

const DEFAULT_BASE_CURRENCY: CurrencyRecord = {
  id: 'base',
  code: 'PKR',
  symbol: 'Rs',
  rawName: 'Pakistani Rupee',
  name: 'PKR - Pakistani Rupee',
  isBase: true,
};

export const ONLY_RUPEES: Currencies = { isLive: false, base: DEFAULT_BASE_CURRENCY, others: [] };

const SAMPLE_RATES: Readonly<Record<string, number>> = {
  USD: 277.87,
  EUR: 316.69,
  GBP: 368.2,
  JPY: 1.7,
  AUD: 181.4,
  AED: 75.6,
  SAR: 74.1,
  INR: 3.32,
  CNY: 38.5,
};

/** Makes up a rate near the usual one. Nothing is fetched. */
const mockFetchRate = (code: string): number =>
  Number(((SAMPLE_RATES[code] ?? 100) + (Math.random() - 0.5) * 0.6).toFixed(10));

const ratedNow = (exchangeRate: number) => ({ exchangeRate, setOnDate: new Date().toISOString() });

export const withLiveRates = ({ base, others }: Currencies): Currencies => ({
  isLive: true,
  base,
  others: others.map((currency) => ({ ...currency, ...ratedNow(mockFetchRate(currency.code)) })),
});

export const without = (table: Currencies, id: string): Currencies => ({
  ...table,
  others: table.others.filter((currency) => currency.id !== id),
});

export const withCurrency = (table: Currencies, saved: CurrencyRecord): Currencies => ({
  ...table,
  others: withEntry(table.others, saved),
});

/** Makes a currency the base. The former base is removed, and the other rates stay as they are. */
export const withBase = (table: Currencies, { id, code, symbol, rawName, name }: CurrencyRecord): Currencies => ({
  ...without(table, id),
  base: { id, code, symbol, rawName, name, isBase: true },
});

/** What keeps a currency from being stored, and in which field. */
export interface CurrencyFault {
  field: 'code' | 'rate';
  error: string;
}

/** The record of a filled-in form, or what is wrong with it. */
export function recordOf(
  form: { id?: string; code: string; rate: string },
  isLive: boolean,
): CurrencyRecord | CurrencyFault {
  const entry = CURRENCY_CATALOG.find(({ code }) => code === form.code);
  if (!entry) return { field: 'code', error: 'Please select a currency code.' };
  const { code, label, suggestedSymbol, suggestedName } = entry;
  const rate = isLive ? mockFetchRate(code) : Number(form.rate);
  if (!(rate > 0 && Number.isFinite(rate))) return { field: 'rate', error: 'Please enter a valid exchange rate.' };
  return {
    id: form.id ?? `${code}-${Date.now()}`,
    code,
    symbol: suggestedSymbol,
    rawName: suggestedName,
    name: label,
    ...ratedNow(rate),
  };
}

export const formatDate = (time: string | undefined): string =>
  time ? new Date(time).toLocaleDateString('en-GB', { day: '2-digit', month: 'short', year: 'numeric' }) : '-';
