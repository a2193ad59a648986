import { z } from 'zod';
import type { StoredPaymentMethod } from '../../records/money';
import { LARGEST_NUMBER, tooLarge } from '../../rules/amounts';
import { balanceOrNothing } from '../../rules/balances';
import { dbDateToDisplay, displayDateToDb, isRealDate } from '../../rules/dates';
import { tidyName } from '../../rules/sameName';

// The values that writes are made of. Each is given the name by which a shopkeeper knows its field, for its refusals.

/** A schema for every field of a record, and for no other. */
export type Fields<T> = { [Field in keyof Required<T>]: z.ZodType<T[Field]> };

/** Quantities are divided by each other, and by the rate between two units. By a tiny one they would be endless, or not exact. */
const SMALLEST = 1e-6;

/** The refusal of a value that the form itself sends. The user never typed it and can't correct it. */
export const unreadable = (name: string): string => `The ${name} can’t be read. Open the form again, then save.`;

export const record = <Shape extends z.ZodRawShape>(name: string, shape: Shape) => z.object(shape, unreadable(name));

export const list = <Entry extends z.ZodType>(name: string, entry: Entry) => z.array(entry, unreadable(name));

/** A number of either sign. Null, which JSON makes of NaN and Infinity, must not pass for one left out. */
export const signed = (name: string) =>
  z.number(`Enter the ${name} as a number.`).refine((value) => Math.abs(value) <= LARGEST_NUMBER, tooLarge(name));

/** Zero or more. A full discount can leave a rounding error just below zero. */
export const amount = (name: string) =>
  signed(name).refine((value) => balanceOrNothing(value) >= 0, `The ${name} can’t be negative. Enter zero or more.`);

export const aboveZero = (name: string) =>
  signed(name)
    .gt(0, `The ${name} must be above zero.`)
    .min(SMALLEST, `The ${name} is too small. Enter at least ${SMALLEST}.`);

/** An amount of money that moves. Another field says in which direction. */
export const movedAmount = signed('amount').gt(0, 'Enter an amount above zero.');

export const percentOff = (name: string) => amount(name).max(100, `The ${name} can’t be more than 100%.`);

/** A number, or the text of a box that holds one or is empty. */
export const typedNumber = (name: string) =>
  z.preprocess((value) => (typeof value === 'string' ? Number(value) : value), signed(name));

/** Every window and till gets all texts of the books. */
const LONGEST_NAME = 1000;
/** Of a description or a note, as much as a cell of a spreadsheet holds. */
export const LONGEST_NOTE = 32_767;

const anyText = (name: string, otherwise: string, longest: number) =>
  z.string(otherwise).max(longest, `The ${name} is too long. Shorten it, then save.`);

export const text = (name: string, longest = LONGEST_NAME) => anyText(name, `Enter the ${name} as text.`, longest);

/** A text that is only compared with what is stored, so it may be one that is too long by now. */
export const storedText = (name: string) => z.string(unreadable(name));

export const optionalText = (name: string, longest?: number) =>
  text(name, longest)
    .nullish()
    .transform((value) => value ?? undefined);

/** A text of a record. An edit may leave it out, which keeps the stored one, or send null, which empties it. */
export const textOrEmptied = (name: string, longest?: number) =>
  text(name, longest)
    .nullish()
    .transform((value) => (value === null ? '' : value));

/** What a record is called. It takes any character. */
export const filledName = (name: string) =>
  anyText(name, `Enter the ${name}.`, LONGEST_NAME).regex(/\S/, `Enter the ${name}.`).transform(tidyName);

export const flag = (name: string) => z.boolean(unreadable(name)).optional();

export const choice = <const Words extends readonly string[]>(name: string, words: Words) =>
  z.enum(words, `Choose the ${name}.`);

/** What pays at once. Another way would move no money, and the drawer would seem to have too much. */
export const cashOrBank = (name: string) => choice(name, ['cash', 'bank']).optional();

/** Any word: an imported document or another device may know more ways to pay, which then move no account. */
export const paymentMethod = z.custom<StoredPaymentMethod>(
  (value) => typeof value === 'string' && value.trim() !== '' && value.length <= LONGEST_NAME,
  'Choose the payment method.',
);

const enterDate = (name: string): string => `Enter the ${name} as a day of the calendar, such as 31/12/2025.`;

/** As "DD/MM/YYYY". What stands behind the day could else make it another one to whoever reads it otherwise. */
export const date = (name: string) =>
  z
    .string(enterDate(name))
    .refine(isRealDate, enterDate(name))
    .transform((text) => dbDateToDisplay(displayDateToDb(text)));

/** Left out or empty, it stands for today. */
export const dateOrToday = (name: string) =>
  optionalText(name).refine((value) => !value || isRealDate(value), enterDate(name));

/** A row's id, or 0 for none. */
export const idOrZero = (name: string) => z.int(`Choose the ${name}.`).min(0, `Choose the ${name}.`);

export const id = (name: string) => idOrZero(name).min(1, `Choose the ${name}.`);

/** A row's id. None, however it is written, becomes 0. */
export const idOrNone = (name: string) =>
  idOrZero(name)
    .nullish()
    .transform((value) => value ?? 0);

/** A row's id. None, however it is written, is left out. */
export const optionalId = (name: string) =>
  idOrZero(name)
    .nullish()
    .transform((value) => value || undefined);

/** A row's id in a record. An edit may leave it out, which keeps the stored one. None, in any form, is null. */
export const idOrEmptied = (name: string) =>
  idOrZero(name)
    .nullish()
    .transform((value) => (value === undefined ? undefined : value || null));
