/*
 * Runs expense and category writes against a test shop and judges them by the money they move and
 * the rows they leave. `spend` stores an expense and returns its id, on which later edits and
 * deletions work. `moved` then tells how far cash and bank are from where the shop began. Most
 * refusals are followed by a look at the books, as a refused write may not leave half of itself
 * behind.
 */
import { describe, expect, it } from 'vitest';
import type { ExpenseForm } from '../../records/money';
import { BANK, RENT, USER, openTestShop, type TestShop } from './testShop';

/**
 * Also serves as the changes of an edit, so an edit made with it says `cash` and `EXP-7` even
 * where the stored expense says otherwise.
 */
const form = (fields: Partial<ExpenseForm> = {}): ExpenseForm => ({
  categoryId: RENT,
  date: '05/03/2025',
  ref: 'EXP-7',
  item: 'Shop',
  total: 500,
  paymentMethod: 'cash',
  ...fields,
});
const bank = { paymentMethod: 'bank', bankAccountId: BANK } as const;

/**
 * The highest id is that of the expense just stored, as nothing else is written in between.
 */
async function spend(shop: TestShop, fields?: Partial<ExpenseForm>): Promise<number> {
  await shop.write({ kind: 'createExpense', form: form(fields) });
  return shop.number('SELECT max(id) FROM expenses');
}
/**
 * The bank account starts at 5000 and the cash at 0, so [0, 0] means that no money has moved on
 * balance.
 */
const moved = (shop: TestShop) => [shop.cash(), shop.bank() - 5000];

describe('expenses', () => {
  // Each row has the form, the edit, and [cash, bank] after either. In the second row the edit
  // says `cash`, but the 800 still leaves the bank, because an edit keeps the account of the
  // stored entry. An expense of 0 has no entry, so its first real amount is paid by the stored
  // method.
  it.each<[string, Partial<ExpenseForm>, Partial<ExpenseForm>, number[], number[]]>([
    ['paid in cash', {}, { total: 800 }, [-500, 0], [-800, 0]],
    ['paid by bank, whatever the edit says', bank, { total: 800 }, [0, -500], [0, -800]],
    ['of nothing yet', { total: 0 }, {}, [0, 0], [-500, 0]],
    ['edited down to nothing', {}, { total: 0 }, [-500, 0], [0, 0]],
  ])('%s', async (_, first, edit, afterFirst, afterEdit) => {
    const shop = openTestShop();
    const id = await spend(shop, first);
    expect(moved(shop)).toEqual(afterFirst);
    await shop.write({ kind: 'updateExpense', id, changes: form(edit) });
    expect(moved(shop)).toEqual(afterEdit);
    await shop.write({ kind: 'deleteExpense', id });
    expect([moved(shop), shop.rows('SELECT * FROM bank_go'), shop.rows('SELECT * FROM expenses')]).toEqual([
      [0, 0],
      [],
      [],
    ]);
    // The deletion leaves a record with the expense's id, though the expense and its bank entry
    // are gone.
    expect(shop.rows('SELECT del_id, type FROM deleted_tavo')).toEqual([{ del_id: id, type: 8 }]);
  });

  it('moves no money through an edit when another program stored it on credit', async () => {
    const shop = openTestShop();
    const id = await spend(shop, { total: 0 });
    // Changed behind the writer's back, the expense has an amount but no money entry. The edit
    // finds no account to go on with, and credit names none.
    shop.db.exec("UPDATE expenses SET paid_by = 'credit', amount = 500");
    await shop.write({ kind: 'updateExpense', id, changes: form({ total: 800 }) });
    expect(moved(shop)).toEqual([0, 0]);
  });

  it('keeps its reference, method and note of the money through an edit', async () => {
    const shop = openTestShop();
    const id = await spend(shop, bank);
    // The new reference and the `cash` from `form` are ignored, as an edit maps only category,
    // date, total and item to columns. The empty item falls back to `Expense`.
    await shop.write({ kind: 'updateExpense', id, changes: form({ ref: 'X', item: '', date: '06/03/2025' }) });
    expect(shop.rows('SELECT * FROM expenses')).toMatchObject([
      {
        reference: 'EXP-7',
        paid_by: 'bank',
        note: 'Expense',
        date: '2025-03-06',
        category_id: RENT,
        created_by: String(USER),
      },
    ]);
    // The edit replaces the bank entry, but hands the old entry's notes on to the new one.
    expect(shop.rows('SELECT notes, type, item_id FROM bank_go')).toEqual([
      { notes: '{"t":"Expense","r":"EXP-7"}', type: 2, item_id: id },
    ]);
  });

  it('is not paid again once its entry is deleted, unless the edit names an account', async () => {
    const shop = openTestShop();
    const id = await spend(shop, bank);
    await shop.write({ kind: 'removeMoneyTxn', id: shop.number('SELECT id FROM bank_go') });
    // The stored 500 is above 0, so this is no first payment and a missing account is no error:
    // the amount changes and no money moves.
    await shop.write({ kind: 'updateExpense', id, changes: form({ total: 600 }) });
    expect(moved(shop)).toEqual([0, 0]);
    // With the account named, the whole 700 is taken, not just the difference of 100.
    await shop.write({ kind: 'updateExpense', id, changes: form({ total: 700, bankAccountId: BANK }) });
    expect(moved(shop)).toEqual([0, -700]);
  });

  it('pays in cash when no method is named, and refuses to edit what is gone', async () => {
    const shop = openTestShop();
    await shop.write({ kind: 'createExpense', form: { categoryId: RENT, date: '05/03/2025', total: 20 } });
    expect(shop.rows('SELECT paid_by, reference FROM expenses')).toEqual([
      { paid_by: 'cash', reference: `EXP-${RENT}` },
    ]);
    await expect(shop.write({ kind: 'updateExpense', id: 999, changes: form() })).rejects.toThrow('has been deleted');
    // Only the 20 has left the cash; the refused edit of 500 took nothing.
    expect(shop.cash()).toBe(-20);
  });
});

describe('expense categories', () => {
  // The two expenses differ in account and month: 500 in cash on 5 March and 500 by bank on 5
  // April. The closed year below depends on those dates.
  const openCategory = async () => {
    const shop = openTestShop();
    await shop.write({ kind: 'createExpenseCategory', name: 'Rent' });
    const id = shop.number("SELECT id FROM expense_categories WHERE name = 'Rent'");
    await spend(shop, { categoryId: id });
    await spend(shop, { categoryId: id, ...bank, date: '05/04/2025' });
    return { shop, id };
  };

  it('goes with its expenses only when told so', async () => {
    const { shop, id } = await openCategory();
    await expect(shop.write({ kind: 'deleteExpenseCategory', id })).rejects.toThrow(
      'This category has expenses recorded against it — delete or move them first',
    );
    expect(moved(shop)).toEqual([-500, -500]);
    await shop.write({ kind: 'deleteExpenseCategory', id, cascade: true });
    expect([moved(shop), shop.rows('SELECT * FROM expense_categories WHERE id = ?', id)]).toEqual([[0, 0], []]);
    // The expenses are recorded before their category, in the order in which the handler returns
    // its statements.
    expect(shop.rows('SELECT type FROM deleted_tavo')).toEqual([{ type: 8 }, { type: 8 }, { type: 9 }]);
  });

  it('is emptied whole, or not at all when one expense lies in a closed year', async () => {
    const { shop, id } = await openCategory();
    // Closes a period that holds the March expense but not the April one. All dates are checked
    // before a deletion is planned, so the open one stays, too.
    await shop.write({ kind: 'closeFiscalYear', periodStart: '01/01/2025', periodEnd: '31/03/2025' });
    await expect(shop.write({ kind: 'clearExpenseCategory', id })).rejects.toThrow('closed financial year');
    expect([moved(shop), shop.number('SELECT count(*) FROM expenses')]).toEqual([[-500, -500], 2]);

    // With the closed period ending in February, both expenses lie outside it and can go.
    await shop.write({ kind: 'closeFiscalYear', periodStart: '01/01/2025', periodEnd: '28/02/2025' });
    await shop.write({ kind: 'clearExpenseCategory', id });
    expect([moved(shop), shop.number('SELECT count(*) FROM expenses')]).toEqual([[0, 0], 0]);
    // The category itself outlives the clearing, and a new name becomes its code as well.
    await shop.write({ kind: 'updateExpenseCategory', id, name: 'Shop rent' });
    expect(shop.rows('SELECT code, name FROM expense_categories WHERE id = ?', id)).toEqual([
      { code: 'Shop rent', name: 'Shop rent' },
    ]);
  });
});
