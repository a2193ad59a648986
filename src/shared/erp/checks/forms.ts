/*
 * Describes the forms for parties, expenses and deposits, field by field. Parties and expenses
 * each start from one shared set of fields, from which a strict form for new records and a looser
 * one for changes are made. Some fields are also converted on the way, so callers must go on with
 * the parsed values and not with what was sent.
 */
import { z } from 'zod';
import type { DepositForm, ExpenseForm } from '../../records/money';
import { PARTY_FIELDS, eachPartyText, type PartyChanges, type PartyForm } from '../../records/parties';
import { decodePurchaseAllocations } from '../notes';
import {
  LONGEST_NOTE,
  amount,
  cashOrBank,
  date,
  dateOrToday,
  id,
  idOrZero,
  optionalId,
  optionalText,
  paymentMethod,
  record,
  textOrEmptied,
  typedNumber,
  unreadable,
  type Fields,
} from './values';

/**
 * The opening balance may come as typed text: '-20.5' is taken, '1,500' is refused.
 */
const everyParty = {
  ...eachPartyText((field) => textOrEmptied(PARTY_FIELDS[field].label)),
  openingBalance: typedNumber('opening balance').optional(),
} satisfies Fields<PartyChanges>;

export const partyChanges = record('party', everyParty);

/**
 * A change may leave the name empty as null, but a new party needs a text, so null or undefined
 * becomes ''.
 */
export const partyForm = record('party', {
  ...everyParty,
  name: everyParty.name.transform((name) => name ?? ''),
} satisfies Fields<PartyForm>);

const everyExpense = {
  categoryId: id('expense category'),
  date: date('date'),
  ref: optionalText('expense’s number'),
  item: optionalText('expense’s item'),
  total: amount('amount'),
  paymentMethod: cashOrBank('payment method'),
  bankAccountId: optionalId('bank account'),
} satisfies Fields<ExpenseForm>;

/**
 * A new expense must name a real category; 0 is let in only for changes.
 */
export const newExpense = record('expense', everyExpense);

/** An expense that came without a category is listed under 0, and may stay there. */
export const expenseChanges = record('expense', {
  ...everyExpense,
  categoryId: idOrZero('expense category'),
}).partial();

/**
 * A date left empty becomes '' here, so that the result always holds a text.
 */
export const depositForm = record('deposit', {
  date: dateOrToday('date').transform((date) => date ?? ''),
  companyId: idOrZero('party'),
  amount: amount('amount'),
  paymentMethod: paymentMethod.optional(),
  bankAccountId: optionalId('bank account'),
  chequeNo: optionalText('cheque number'),
  ccNo: optionalText('card number'),
  ccHolder: optionalText('card holder'),
  ccMonth: optionalText('card’s month'),
  ccYear: optionalText('card’s year'),
  ccType: optionalText('kind of card'),
  // In this column the books note which purchases a payment is set against. By a typed one they would pay others back.
  note: optionalText('note', LONGEST_NOTE).refine(
    (note) => decodePurchaseAllocations(note).length === 0,
    unreadable('note'),
  ),
  type: z
    .number('Choose the kind of deposit.')
    .refine((type) => type === 0 || type === 1, 'Choose the kind of deposit.')
    .optional(),
  salesmanId: optionalId('salesman'),
  location: optionalText('location'),
  warehouseId: optionalId('warehouse'),
} satisfies Fields<DepositForm>);
