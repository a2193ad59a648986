// What the log says of the push. Whoever looks for a fault searches for these texts.
import type { Answer, RowTask } from './task';

/** In the check at the start, where a task isn't called by its name in small letters. */
const CHECKED_AS: Partial<Record<string, string>> = {
  'Bank & Cash Entries': 'bank entries',
  'Expense Categories': 'expense category',
  'Deleted Records': 'deleted_tavo',
  'Proforma Invoices': 'performa invoices',
  Quotations: 'quotes',
  'Quotation Updates': 'quote updates',
};

/**
 * A name that isn't in the table is only put in small letters: 'Sale Payments' gives 'sale
 * payments', while 'Quotations' gives 'quotes'.
 */
export const checkedAs = ({ name }: { name: string }): string => CHECKED_AS[name] ?? name.toLowerCase();

/** For each page of due rows, by the name of the task. The rows' keys follow. */
const FOUND: Partial<Record<string, string>> = {
  'Company Updates': 'sync: meta_company_updates detected <n> pending company update(s)',
  'Category Updates': 'sync: meta_category_updates detected <n> pending category update(s)',
  'Unit Updates': 'sync: meta_unit_updates detected <n> pending unit update(s)',
  'Account Updates': 'sync: meta_account_updates detected <n> pending account update(s)',
  'Expense Category Updates': 'sync: meta_expenseCategoryUpdates detected <n> pending expense category update(s)',
  'Brand Updates': 'sync: meta_brand_updates detected <n> pending brand update(s)',
  Products: 'sync: meta_products detected <n> pending product(s)',
  'Product Deletes': 'sync: meta_product_deletes detected <n>',
  'Deleted Records': 'sync: metadelete detected <n> pending delete-tracking row(s)',
  'Expense Updates': 'sync: meta_expenseUpdates detected <n> pending expense update(s)',
  'Shared User Updates': 'sync: meta_userUpdates detected <n> pending shared user update(s)',
  'Shared User Deletes': 'sync: meta_userDeletes detected <n> pending shared user delete(s)',
  'Custom Role Updates': 'sync: meta_roleUpdates detected <n> pending custom role update(s)',
  'Custom Role Deletes': 'sync: meta_roleDeletes detected <n> pending custom role delete(s)',
  Sales: 'sync:metasales ids',
  'Proforma Invoices': 'sync: meta_performaInvoice ids',
  Payments: 'sync: meta_payments detected <n> pending payment(s)',
  'Purchase Payments': 'sync: meta_purchase_payments detected <n> pending payment(s)',
  'Sale Payments': 'sync: meta_sale_payments detected <n> pending payment(s)',
  'Payment Updates': 'sync: meta_payment_updates detected <n> payment update(s)',
  'Quotation Updates': 'sync: meta_quoteUpdates detected <n> pending quote update(s)',
};

/** Each begins with "sync: " and the task's `logAs`. A missing one is not written. */
interface Lines {
  page?: string;
  /** The row as it is stored. */
  stored?: string;
  sent?: string;
  answered?: string;
  /**
   * `PLAIN` has none, so for most tasks an accepted row leaves no line of its own.
   */
  accepted?: string;
  /** Followed by the cloud's reason and its answer. */
  refused: string;
  /** Stands for a reason that the cloud didn't give. */
  unexplained?: string;
  /**
   * Required like `refused`, so the compiler rejects a set of lines that would pass over a failure
   * in silence.
   */
  failed: string;
  pageDone?: string;
}

/**
 * Without `sent` and `answered`, payloads and raw responses stay out of the log. The answer to a
 * refused row is still written, because `refusedLine` appends it.
 */
const QUIET: Lines = { refused: 'row not accepted <id>', failed: 'row failed <id>' };

/**
 * Also the fallback in `lineOf` for a `logAs` that `LINES` doesn't have.
 */
const PLAIN: Lines = { ...QUIET, sent: 'payload for row <id>', answered: 'raw response for row <id>' };

/**
 * Differs from the texts in `PLAIN` by the colon after the id. It isn't a whole `Lines`: whoever
 * spreads it must add `refused` and `failed`.
 */
const WITH_JSON = { sent: 'payload for row <id>:', answered: 'raw response for row <id>:' };

/**
 * `what` is filled in once, when `LINES` is built; the parts in angle brackets stay until
 * `written` replaces them for each event. So the facts need the keys `n`, `id`, `remote id`,
 * `accepted` and `others`, spelled just like that.
 */
const masterDataUpdates = (what: string): Lines => ({
  ...WITH_JSON,
  page: `— <n> ${what} update(s) detected for this chunk`,
  accepted: 'row <id> (remote_id <remote id>) — SUCCESS, server confirmed the update',
  refused: 'row <id> (remote_id <remote id>) — SKIPPED, server responded 200 with success=false',
  failed: 'row <id> (remote_id <remote id>) — FAILED: request threw',
  pageDone: '— chunk finished: detected=<n>, succeeded=<accepted>, skipped/failed=<others>',
});

/**
 * Only the refusal differs; a failure keeps the text 'row failed <id>' through the spread. The
 * override must come after the spread.
 */
const EXPENSE_UPDATE: Lines = { ...PLAIN, refused: 'row <id> — SKIPPED, success=false' };

const REPORT: Lines = { ...WITH_JSON, refused: 'row <id> — SKIPPED, not accepted', failed: 'row <id> — FAILED' };

/**
 * `unexplained` is put where the reason would be, between the text and the cloud's answer, which
 * is why it can point to the response.
 */
const STAFF_CREATE: Lines = {
  ...PLAIN,
  refused: 'row <id> not synced this cycle',
  unexplained: '(no remote id returned; see raw response above)',
};
const STAFF_UPDATE: Lines = { ...PLAIN, refused: 'row <id> SKIPPED, not applied', unexplained: 'success=false' };
const STAFF_DELETE: Lines = {
  ...PLAIN,
  refused: 'row <id> not deleted this cycle',
  unexplained: '(no success in response; see raw response above)',
};

/** By the `logAs` of a task. All others are `PLAIN`. */
const LINES: Partial<Record<string, Lines>> = {
  syncCompanyUpdates: masterDataUpdates('company'),
  syncCategoryUpdates: masterDataUpdates('category'),
  syncUnitUpdates: masterDataUpdates('unit'),
  syncBrandUpdates: masterDataUpdates('brand'),
  syncAccountUpdates: masterDataUpdates('account'),
  syncunits: QUIET,
  syncbrands: QUIET,
  syncaccounts: {
    ...WITH_JSON,
    page: '— <n> account(s) detected for this chunk',
    accepted: 'row <id> — SUCCESS, server confirmed the create',
    refused: 'row <id> — did not succeed',
    failed: 'row failed <id>',
  },
  syncbankentries: { refused: 'chunk not accepted <id>', failed: 'chunk failed' },
  syncExpenseCategoryUpdates: EXPENSE_UPDATE,
  syncExpenseUpdates: EXPENSE_UPDATE,
  syncproducts: { ...PLAIN, stored: 'payload for desktop <id>' },
  syncProductUpdates: { ...PLAIN, refused: 'row did not succeed <id>' },
  syncProductDeletes: REPORT,
  syncdelete: REPORT,
  syncusers: STAFF_CREATE,
  syncroles: STAFF_CREATE,
  syncUserUpdates: STAFF_UPDATE,
  syncRoleUpdates: STAFF_UPDATE,
  syncUserDeletes: STAFF_DELETE,
  syncRoleDeletes: STAFF_DELETE,
  syncpayments: REPORT,
  syncPurchasePayments: REPORT,
  syncSalePayments: REPORT,
  syncPaymentUpdates: {
    ...WITH_JSON,
    accepted: 'row <id> (remote_id <remote id>) — SUCCESS',
    refused: 'row <id> — SKIPPED',
    failed: 'row <id> — FAILED',
  },
  syncdeposits: {
    sent: 'payload for deposit <id>',
    answered: 'raw response for deposit <id>',
    refused: 'deposit <id> rejected —',
    unexplained: '(no message)',
    failed: 'deposit row failed <id>',
  },
  syncQuoteUpdates: {
    ...PLAIN,
    page: '— <n> quote update(s) detected for this chunk',
    sent: 'payload for row <id> (remote_id <remote id>)',
    refused: 'row did not succeed <id>',
    pageDone: '— chunk finished: detected=<n>, succeeded=<accepted>',
  },
};

/** What the placeholders of a text stand for. */
export type Facts = Readonly<Record<string, unknown>>;

/**
 * The keys go in as one value, so they are written as a JSON list. For 'Products' and the keys 4
 * and 9 the line ends in 'detected 2 pending product(s) [4,9]'.
 */
export function foundLine({ name }: RowTask, keys: readonly number[]): string | undefined {
  // Undefined for a task without an entry, such as 'Deposits'.
  const text = FOUND[name];
  return text && written(text, { n: keys.length }, keys);
}

/** The line for an event, with what belongs to it written after; undefined where the log says nothing of it. */
export function lineOf(
  { logAs }: RowTask,
  event: Exclude<keyof Lines, 'unexplained'>,
  facts: Facts,
  ...values: unknown[]
): string | undefined {
  // The fallback is for the whole set, not for a single event. 'syncbankentries' has its own set
  // without `sent`, so its payloads are not logged, though `PLAIN` has a text for them.
  const text = (LINES[logAs] ?? PLAIN)[event];
  return text && written(`sync: ${logAs} ${text}`, facts, ...values);
}

/**
 * For `logAs` 'syncdeposits', id 7 and no reason, the line is 'sync: syncdeposits deposit 7
 * rejected — (no message)' and then the answer as JSON.
 */
export function refusedLine(task: RowTask, facts: Facts, reason: string | undefined, answer: Answer): string {
  // Only a missing reason is replaced. An empty one stays empty and is then left out, so that no
  // gap appears before the answer.
  const said = reason ?? LINES[task.logAs]?.unexplained;
  // The empty string only satisfies the return type: `refused` is in every set, so `lineOf` finds
  // a text here.
  return lineOf(task, 'refused', facts, ...(said ? [said] : []), answer) ?? '';
}

/**
 * Placeholders are replaced in the text alone, before the values are joined on, so angle brackets
 * inside a payload stay as they are. Their names may have small letters and spaces only. A fact of
 * 0 is written as '0'; null or a missing one becomes 'unknown'.
 */
const written = (text: string, facts: Facts, ...values: unknown[]): string =>
  [text.replace(/<([a-z ]+)>/g, (_, name: string) => String(facts[name] ?? 'unknown')), ...values.map(forLog)].join(
    ' ',
  );

/**
 * A string is written without quotes. In anything else `JSON.stringify` calls `withoutSecrets` for
 * each nested field too, so a password deep inside a payload is masked as well.
 */
const forLog = (value: unknown): string => (typeof value === 'string' ? value : JSON.stringify(value, withoutSecrets));

/** Leaves out what nobody may read in a log, and the bytes of pictures, which would fill it. */
function withoutSecrets(name: string, value: unknown): unknown {
  // An empty or null password is kept as it is, so the log still shows whether one was set.
  if (name === 'password') return value && '••••';
  // Undefined makes `JSON.stringify` drop the field, name and all.
  if (name === 'cc_no' || name === 'cvv') return undefined;
  // Keeps the part up to the first comma, which tells the kind of picture:
  // 'data:image/png;base64,AAAA' becomes 'data:image/png;base64,…'. Without a comma only '…' is
  // left.
  return typeof value === 'string' && value.startsWith('data:') ? `${value.slice(0, value.indexOf(',') + 1)}…` : value;
}
