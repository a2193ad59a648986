// Made-up books that behave like the mirror: their lists are changed in place, and a version number tells that they
// were.
import { useSyncExternalStore } from 'react';
import { Listeners } from '#basics/listeners';
import { formatDMY } from '#shared/rules/dates';

export interface Party {
  id: number;
  name: string;
  balance: number;
}

export interface Sale {
  id: number;
  date: string;
  ref: string;
  partyId: number;
  total: number;
  balance: number;
}

const COUNT = Number(new URLSearchParams(location.search).get('rows') ?? 200);
const FIRST_NAMES = [
  'Noor',
  'Ahmed',
  'Madina',
  'Çelik',
  'عائشہ',
  'Bismillah',
  'Zubair',
  'Karim',
  'Hina',
  'Sadiq',
  'Ali',
];
const TRADES = ['Traders', 'General Store', 'Fabrics', 'Cash & Carry', 'Bakers', '& Sons', 'Medicos'];
const DAYS = 1000;

/** Record 123 of each list has a letter that no other has, so that a search for it finds one row. */
const numbered = (id: number, letter: string): string => (id === 123 ? id + letter : String(id));
const dayOf = (day: number): string => formatDMY(new Date(2023, 0, 1 + day));

export const PARTIES: Party[] = Array.from({ length: COUNT }, (_, index) => ({
  id: index + 1,
  name: `${FIRST_NAMES[index % FIRST_NAMES.length]} ${TRADES[index % TRADES.length]} ${numbered(index + 1, 'W')}`,
  balance: ((index % 3) - 1) * ((index * 7919) % 9000),
}));

export const partyName = (id: number): string => PARTIES[id - 1]?.name ?? '';
/** Another array only after a party got another name. */
let partyNames = PARTIES.map(({ name }) => name);

function saleOf(id: number, day: number): Sale {
  const total = ((id * 7919) % 90_000) + 120.5;
  const partyId = ((id * 31) % Math.min(COUNT, 2000)) + 1;
  return {
    id,
    date: dayOf(day),
    ref: `INV-${numbered(id, 'X')}`,
    partyId,
    total,
    balance: id % 4 === 2 ? total / 2 : 0,
  };
}

// Every tenth sale is dated 20 days before its neighbours, as if it had been entered late.
export const SALES: Sale[] = Array.from({ length: COUNT }, (_, index) =>
  saleOf(index + 1, Math.floor((index * DAYS) / COUNT) - (index % 10 === 3 ? 20 : 0)),
);

let version = 0;
const listeners = new Listeners();

export const useLongBooks = (): number => useSyncExternalStore(listeners.add, () => version);
export const usePartyNames = (): readonly string[] => useSyncExternalStore(listeners.add, () => partyNames);

function changed(): void {
  version++;
  listeners.tell();
}

export function addSale(): void {
  const id = (SALES.at(-1)?.id ?? 0) + 1;
  const sale = saleOf(id, DAYS + id - COUNT);
  SALES.push(sale);
  const party = PARTIES[sale.partyId - 1];
  if (party) PARTIES[sale.partyId - 1] = { ...party, balance: party.balance + sale.balance };
  changed();
}

export function renameParty(id: number, name: string): void {
  const party = PARTIES[id - 1];
  if (party) PARTIES[id - 1] = { ...party, name };
  partyNames = partyNames.with(id - 1, name);
  changed();
}

/** Some can't be deleted. */
export async function removeSale({ id, ref }: Sale): Promise<void> {
  await later();
  if (id % 10 === 9) throw new Error(`${ref} is used by a sale return. Delete that one first.`);
  SALES.splice(
    SALES.findIndex((sale) => sale.id === id),
    1,
  );
  changed();
}

/** Waits about as long as the host takes to store something. */
export const later = (): Promise<void> => new Promise((resolve) => setTimeout(resolve, 150));
