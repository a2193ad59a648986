// The protocol extensions: what a cloud service may support beyond the plain requests and answers. TAVO's own
// (`src/cloud`) supports all of them and says so at sign-in. Any other service is sent none of these fields, and none
// of them can be expected of it.
//
// STAMPS AND `since`
// - Every change gets a stamp of the shop's own clock, `YYYY-MM-DD HH:MM:SS.ffffff` in UTC. No two are equal, and a
//   later one is greater as text. A row carries it as both `updated_at` and `last_updated`, whatever the till sent.
// - Every list, the deletion feed too, is in the order of the stamps and takes `since`: it then holds only rows with a
//   greater stamp. So with the newest stamp as cursor an idle cycle gets no row, also from the lists that another
//   service must be asked for whole (units, payments-out, cheques, expenses and their categories, bank entries).
// - Pages asked for one after the other leave no row out, whatever changes meanwhile; a row may come twice.
//   `total_pages` only tells whether one more follows. Without `page` and `limit` a list comes whole.
// - A row is stamped anew when what is computed of it changes: an item's stock, an account's balance, a document's
//   payments, a bill's `paid`, a payment's shares.
// - The feed holds the till's own deletions too. Roles and staff are not in it: a removed one is missing from the list,
//   which for that is asked for without `since`.
//
// WHAT TWO TILLS HAVE EACH MADE
// - A create of what another till has made too is answered with the id of the first record, which takes over what it has
//   empty. Neither letter case nor blanks count. An item is the same if name, base unit, all rates and any one
//   of its codes agree; its other codes become barcodes of the first record. A unit is, if its name agrees and no rate
//   contradicts; a category, expense category or brand, if its name does.
// - Such a record comes down with `shared` 1, and the answer to its create holds true at its place in the list `shared`.
//   A till that deletes a new record before it knows its id doesn't report that as a deletion of a shared one.
// - Codes agree if both stand for a piece, or both for a box.
// - No two items have one code. One that another item had first, for its box or as a further barcode, is missing in
//   what comes down of the later item until its holder gives it up.
// - Else a taken item code or brand name comes down as `<code>-R<id>`, until its holder gives it up, and a box of ten
//   pieces beside one of twelve as "Box (10 Piece)".
//
// THE NEXT SALE'S NUMBER
// - `GET /api/sync/sale-numbers` answers, as `last`, the largest number after each beginning of the sales' references, in
//   lower case: `{ "inv-": 51 }`. A till asks first of all, since it sells while the sales are still on their way.
//
// AFTER AN OLDER COPY OF THE SERVICE WAS PUT BACK
// - In that first question, `heard` is the latest stamp that the till knows. If the service has never given that one, it
//   answers as `lost` from where on it has lost what it was sent (`CloudLoss`). With `sends` it also answers a new `stamp`,
//   so that the till knows one from before what it is about to send.
// - `GET /api/sync/held-records` then lists what the service has of a `kind`, a page after the id `after` at a time
//   (`HeldRecord`). By that the till finds what to send again.
// - A lost record goes up as a new one whose `client_uid` is made from its former id, the same on every till. A lost edit
//   has "lost" as `edited_from`, and its `edit_uid` ends in the stamp that the version had. Of two tills' versions the later
//   one stays.
//
// RECORDS THAT ARE GONE
// - An id that the service never gave this shop is refused, as a record's own id or as a reference.
// - A deleted record's id is accepted. An update or a repeated create of it succeeds, changes nothing, and puts its
//   deletion into the feed once more. A reference to it comes down as none: 0 for a party, else null.
// - Where another record has replaced it, the feed names that one as `replaced_by`, and a repeated create replaces it in
//   turn if it was edited since. What payments to the supplier have set against a replaced bill counts for the new one,
//   under whichever of the two ids it was sent.
//
// Beyond the fields named here, the service keeps any text, number or null of a record or a line and gives it back.
//
// No code imports the types marked `@public`. They are here for whoever reads or writes a cloud service.

/** A field of the answers of `/api/login`, `/api/google-login` and `/api/validate-otp`, named `sync_additions`. */
export interface ProtocolExtensions {
  /**
   * The id of this shop's books at this service, the same for owner and staff. It never changes. Cloud ids and cursors
   * that a till got under another id are void here.
   */
  books_id: string;
}

/** The protocol extensions that a sign-in's answer announces; null from a service without the protocol extensions. */
export function extensionsOf(answer: object): ProtocolExtensions | null {
  const announced = 'sync_additions' in answer ? answer.sync_additions : null;
  if (typeof announced !== 'object' || announced === null || !('books_id' in announced)) return null;
  return typeof announced.books_id === 'string' && announced.books_id !== '' ? { books_id: announced.books_id } : null;
}

/**
 * Goes up with every create, of staff and roles too, and with each of a chunk of bank entries.
 * @public
 */
export interface CreateExtensions {
  /**
   * Names one record among those of its kind for ever: a row that is sent anew after its deletion needs another, and so
   * does a row that has the local id of an earlier one, after a reset or a restore. A known one is answered with its
   * first id and reference; if the record has changed since, it counts as an update, but for an item's `quantity`.
   */
  client_uid: string;
  /**
   * The cloud id of the record that this one replaces (an edited sale or purchase, a settled cheque, a quotation, a
   * payment in or out). The service deletes that record, and whatever another till has sent to replace it, so only one
   * is left. Don't report it as deleted: a deletion by any of these ids also deletes the replacement, whichever comes
   * first.
   */
  replaces?: number;
  /** The till has another record of this code or name, so this one is a record of its own. */
  apart?: true;
}

/**
 * In the answer to creates, as `differences`, for each record: the fields that the service holds otherwise than they
 * were sent, since the record became one with another till's, or its code was taken. Null when there are none.
 */
export type CreateDifferences = Partial<Record<string, { sent: unknown; held: unknown }>>;

/**
 * In the answer to the creates of items, for each: whether the stock holds that another till's record of it had. The till
 * then takes back its unsent adjustments of the item, since they led to its own count.
 * @public
 */
export interface ItemAnswerExtensions {
  stock_held: boolean[];
}

/** Goes up with creates and updates. */
export interface EditExtensions {
  /**
   * The id of this edit. An edit that comes twice, because its answer was lost, changes nothing the second time:
   * otherwise it would undo what another till has sent since.
   */
  edit_uid?: string;
  /**
   * In an update: the stamp of the copy that was edited, or the time in the till's last `edit_uid` if it has pulled none
   * since. Of an item or a party, fields that are as in that copy don't undo what another till has changed since. With
   * anything else, the whole record holds.
   */
  edited_from?: string;
}

/**
 * Goes up with creates, and with the updates that come out of a backup. Its books may have sent the same after it was
 * made, and another till may have changed it.
 */
export interface OriginExtensions {
  /**
   * The name of a record in all copies of the books that made it. A sale or purchase that is saved anew keeps it. The
   * service remembers it also of a deleted record.
   */
  made_as?: string;
  /**
   * Only of what comes out of a backup whose later changes are kept: the stamp under which the till last had the record,
   * or an empty text. A create of a known `made_as` then changes nothing. Neither does an edit if the record was edited
   * since. The till is answered with the id of the record, or with that of a deleted one if it has to take in a document
   * anew.
   */
  known_at?: string;
  /**
   * Only of a new record that comes out of a backup, which another till may send too: the form that the backup has of it.
   * That is the time of its latest edit, or for a record without one the highest key in the backup. The second create of
   * that `made_as` then makes no other record. It changes the first one if it has a later form than the backup.
   */
  in_backup?: string;
}

/**
 * Goes up inside a `bank_detail`, or an element of `bank_details`. The service takes the amount from the payment or
 * expense, and the sign from its kind and its document.
 */
export interface LegExtensions {
  /** The cloud id of the leg's account. Null where a sale's payment has no leg. */
  a_id: number | null;
  /** The leg's own `timestamp` and `notes`. Tills get them back under those names. */
  leg_timestamp: string | null;
  leg_notes: string | null;
}

/**
 * Further fields that go up in creates and updates, by the list that holds the record.
 * @public
 */
export interface SentExtensions {
  /** How many of other units one of a new unit makes, by their names. */
  units: { factors: { name: string; factor: number }[] };
  /**
   * `id`, the cloud's, in an update: with it the code can change. Units and pack go as stored, with no stand-ins.
   * A new item's `quantity` is its stock before all documents and adjustments that follow it. `adjusted` is what the
   * adjustments among them add, and `stock` what the till shows. `uncounted` is 1 if nobody has counted the item and no
   * bill has brought any of it, so the count of another till holds.
   * `barcodes` are those besides the code, one to a line: the one printed on the goods is usually among them.
   * `billed_cost` is the cost that a purchase bill gave the item, so that any till can correct it with the bill.
   */
  products: {
    id?: number;
    uncounted?: 0 | 1;
    adjusted?: number;
    stock?: number;
    barcodes: string;
    billed_cost: number | null;
    sale_unit: number | null;
    purchase_unit: number | null;
    pack_quantity: number | null;
  };
  /**
   * `opening` is the balance before all entries and legs. Without the field it stays. The `a_balance` of an update is
   * ignored.
   */
  accounts: { opening?: number };
  /** Null or missing when no account paid. An update replaces the leg; without the field, the leg keeps its account. */
  expenses: { bank_detail?: LegExtensions | null };
  /** With `id`, the cloud's, only the `note` is sent: the payment pays other bills than before. */
  deposits: { id?: number; bank_detail?: LegExtensions };
  /** For the payments of purchases and sales too. Null in an update deletes the leg. */
  payments: { bank_detail?: LegExtensions | null; cheque_no: string | null; note: string | null };
  /** `base_quantity` of a line is what it moves of its item's stock. Without it the service converts the `quantity`. */
  purchases: { purchase_items: { base_quantity: number | null }[] };
  /** What the line will move once the quotation is converted. */
  quotes: { items: { base_quantity: number | null }[] };
  sales: {
    note: string | null;
    order_tax_id: string | null;
    sale_items: ({ discount_percentage: number | null; base_quantity: number | null } & Record<
      'tax' | 'serial_no' | 'batch_no' | 'expiry_date' | 'mfg_date',
      string | null
    >)[];
    payments: { cheque_no: string | null; note: string | null }[];
    bank_details: LegExtensions[];
  };
  /** The id by which users refer to their role. Tills get it back. */
  roles: { local_id: string | null };
}

/**
 * In the answer to a sale's create, for each sale: the cloud ids of its `payments`, in their order.
 * @public
 */
export interface SaleAnswerExtensions {
  payment_ids: number[][];
}

/**
 * Comes down with every row, list header and document, and with a document's payments.
 * @public
 */
export interface PulledExtensions {
  /** The `client_uid` of the create that made the record. */
  client_uid: string | null;
  /** As it was sent. A till that has still to send the record under that name leaves this one until then. */
  made_as?: string;
  updated_at: string;
  last_updated: string;
}

/**
 * Comes down as `bank_go` of a payment, deposit or expense; null where there is none. The list of bank entries holds no
 * such legs: only entries that stand for themselves, and the legs of loan entries (`type` 1, `owner` "bank_go").
 */
export interface PulledLeg {
  owner: 'payments' | 'deposits' | 'expenses' | 'bank_go';
  /** The owner's cloud id. */
  item_id: number;
  /** As `bank_go.type` on a till, not a direction. */
  type: 1 | 2 | 3;
  a_id: number;
  /** Signed. */
  price: number;
  timestamp: string | null;
  notes: string | null;
  created_by: number | null;
  source: null;
}

/**
 * Further fields that come down, by list.
 * @public
 */
export interface ListedExtensions {
  /**
   * `a_balance` is `opening` plus the account's entries and legs. The balance of a loan is the sum of its entries
   * alone, as on a till.
   */
  accounts: { opening: number };
  /**
   * `image` is a path of the service, `/uploads/…`. It is stored and shown without the base URL, since the service's
   * port may change. `image_path` is the file name on the till that sent the picture, which keeps using that file.
   * `taken_codes` are the barcodes that the item lacks since another one has them, with that one's name.
   */
  products: { image: string | null; image_path: string | null; taken_codes?: { code: string; by: string }[] };
  /** Every conversion of this big unit, one for each small unit that was sent. `base_unit` holds only the latest. */
  units: { conversions: { base_unit: number; operation_value: number }[] };
  /**
   * The `note` of a payment to a supplier says how much of it pays which bill, by cloud id. Tills get these amounts cut
   * to what is unpaid of each bill, oldest payment first, and without deleted bills. A bill's `paid` is the sum of its
   * own payments and these amounts.
   */
  deposits: { note: string | null };
  /** The user's role as a sign-in tells it now. `permissions` is what came with the user, and may be older. */
  users: { tavo_role: string | null; tavo_permissions: object | null };
}
