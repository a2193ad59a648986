// Two tills may edit one item, party or account before they hear of each other. Both edits hold where they changed other fields, and
// the later one where they changed the same.
import { isAlike } from '#basics/isAlike';
import { chunksOf } from '#basics/parts';
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { note } from '../../db/noted';
import { parseChequeStatus } from '../../erp/notes';
import { num, str } from '../../records/values';
import { codeKey } from '../../rules/itemCodes';
import { TAX_COLUMNS } from '../onlyHere';
import { FORM, RECORD_TABLES, isJoined } from './forms';
import { COPIED, bodyHere, pack, rowsIn, versionsIn, type Body, type Known, type SharedRecord } from './pack';
import { literally, withFittingBox } from './packs';

/** What an edit is compared with. It is stored as `base` of each record that others name. */
interface Base {
  /** The record as the service is known to have it. */
  told: Body;
  /** Of which version that is, where the service doesn't know the record. See `noteCopied`. */
  copied?: number;
  sent?: Sent;
  /** Of an edit in a backup: a later one may have been made in it, and have put back what it changed. */
  isDoubtful?: 1;
}

/** A later version that was sent. Without an answer nobody knows whether the service has it. Of bills only its version is noted. */
type Sent = Pick<SharedRecord, 'version'> & Partial<Pick<SharedRecord, 'body'>>;

/** With how the record was before, as another service may have been told of another edit that began there. */
export const baseOf = ({ table, body }: SharedRecord): string | null =>
  isJoined(table) && body ? JSON.stringify({ told: body }) : null;

const readBase = ({ base }: Known): Partial<Base> => (base ? (JSON.parse(base) as Partial<Base>) : {});

/** A record as the service has it; also once it is deleted here, until the service has heard of that. */
export const toldBodyOf = (known: Known): Body | null => readBase(known).told ?? null;

/** Whether a version was sent from here, and the answer was lost. */
export const isOwn = (known: Known, version: number): boolean => readBase(known).sent?.version === version;

/**
 * Runs in books that were copied to another computer. Both go on from here, though the service may not know the record yet. The copy
 * tells the other one where its edits began.
 */
export async function noteCopied(exec: ErpExecutor): Promise<void> {
  const [latest] = await exec.query<{ version: number }>('SELECT max(version) AS version FROM records');
  await exec.writeTx([note(COPIED, String(num(latest?.version)))]);
  const AT_ONCE = 500;
  for (const table of RECORD_TABLES.filter(isJoined)) {
    const sql = 'SELECT * FROM records WHERE told = 0 AND gone = 0 AND base IS NULL AND record_table = ?';
    const known = await exec.query<Known>(sql, [table]);
    for (const some of chunksOf(known, AT_ONCE)) {
      const records = await pack(exec, some);
      await exec.writeTx([
        {
          sql: 'UPDATE records SET base = value ->> 1 FROM json_each(?) WHERE uid = value ->> 0',
          params: [
            JSON.stringify(
              records.map(({ uid, version, body }) => [
                uid,
                body && JSON.stringify({ told: body, copied: version } satisfies Base),
              ]),
            ),
          ],
        },
      ]);
    }
  }
}

/** Runs before records are sent. */
export const noteSent = (records: readonly SharedRecord[]): SqlStatement[] =>
  records.flatMap(({ uid, table, version, body }) => {
    if (!body) return [];
    const sent: Sent = isJoined(table) ? { version, body } : { version };
    return {
      sql: `UPDATE records SET base = json_set(coalesce(base, '{}'), '$.sent', json(?))
        WHERE uid = ? ${isJoined(table) ? 'AND base IS NOT NULL' : ''}`,
      params: [JSON.stringify(sent), uid],
    };
  });

const isOpen = ({ note }: Body): boolean => parseChequeStatus(note) === 'open';

const isAnswered = ({ tax_authority_status }: Body): boolean =>
  tax_authority_status === 'synced' || tax_authority_status === 'failed';

/**
 * A bill with what became of its cheques, and of its report to the tax authority, by another version of it. Whoever has corrected
 * the bill meanwhile shows them as open, and means nothing by that.
 */
export function withOutcome(bill: Body, other: Body | null): Body {
  const settled = withSettledCheques(bill, other);
  if (!other || !isAnswered(other) || bill.tax_authority_status !== 'pending') return settled;
  return { ...settled, ...Object.fromEntries(TAX_COLUMNS.map((column) => [column, other[column] ?? null])) };
}

function withSettledCheques(bill: Body, other: Body | null): Body {
  const paid = rowsIn(bill.payments);
  const settled = rowsIn(other?.payments).filter((payment) => !isOpen(payment));
  const takeSame = (cheque: Body): Body | undefined => {
    const { paid_by, amount, cheque_no } = cheque;
    const at = settled.findIndex(
      (one) => one.paid_by === paid_by && one.amount === amount && one.cheque_no === cheque_no,
    );
    return at < 0 ? undefined : settled.splice(at, 1)[0];
  };
  for (const payment of paid) if (!isOpen(payment)) takeSame(payment);
  const payments = paid.map((payment) => (isOpen(payment) && takeSame(payment)) || payment);
  return payments.some((payment, at) => payment !== paid[at]) ? { ...bill, payments } : bill;
}

/**
 * Two versions of a bill, the one that holds first. That is the later one, unless it only says what became of a cheque or of the
 * report: by when its rows were stored, the other one is the later correction. That has to have the cheque, too, or its money would
 * be gone.
 */
export function heldFirst(later: Body, earlier: Body): [held: Body, other: Body] {
  const settledIn = ({ payments }: Body): number => rowsIn(payments).filter((payment) => !isOpen(payment)).length;
  const hasAll = settledIn(withSettledCheques(earlier, later)) >= settledIn(later);
  return (settledIn(later) > 0 || isAnswered(later)) && hasAll && rowsStoredAt(later) < rowsStoredAt(earlier)
    ? [earlier, later]
    : [later, earlier];
}

const rowsStoredAt = ({ sale_items, purchase_items }: Body): string =>
  [sale_items, purchase_items].flatMap(rowsIn).reduce((latest, { createdAt }) => {
    const time = str(createdAt);
    return time > latest ? time : latest;
  }, '');

/**
 * The latest version of a record that both tills have had. The other one may not know what this one was told last, if that service
 * was replaced since. Or it has edited the very version that is here, which a backup or a copied folder has brought.
 */
export function lastOfBoth(known: Known, heard: number, { body }: SharedRecord): number {
  const from = num(body?.from);
  return from === known.version || (from > 0 && from < heard && !body?.restored) ? from : heard;
}

export interface Joined {
  /** The record with both edits in it, or the one that came if nothing else is in it. */
  body: Body;
  own: Body;
  /** What both have edited. */
  base: Body;
}

/** Undefined unless both have edited it. */
export async function joinEdits(exec: ErpExecutor, known: Known, theirs: SharedRecord): Promise<Joined | undefined> {
  const { together = [], parts = {} } = FORM[known.record_table];
  if (!theirs.body) return undefined;
  const noted = readBase(known);
  const heard = Math.abs(known.told) || (noted.copied ?? 0);
  // An older copy of the service may tell again what was edited here.
  if ([heard, ...versionsIn(noted.told ?? {})].includes(theirs.version)) return undefined;
  const from = num(theirs.body.from);
  const inTheirs = [...versionsIn(theirs.body), from];
  // Theirs lacks an edit that only a replaced service was told. Then both go on from what that one began with.
  const earlier = num(noted.told?.from);
  const isLost = known.told < 0 && earlier > 0 && !inTheirs.includes(heard) && inTheirs.includes(earlier);
  const shared = isLost ? rowsIn(noted.told?.began)[0] : undefined;
  const common = shared ? earlier : lastOfBoth(known, heard, theirs);
  // Whoever began with an earlier version tells how the record was then.
  const began = !shared && (common < heard || from === 0) ? rowsIn(theirs.body.began)[0] : undefined;
  const { told, sent, isDoubtful }: Partial<Base> = shared || began ? { told: shared ?? began } : noted;
  const last = began ? from : common;
  if (known.version === last || theirs.version <= last) return undefined;
  const own = await bodyHere(exec, known);
  if (!own) return undefined;
  if (!told) {
    const [later, earlier] = known.version > theirs.version ? [own, theirs.body] : [theirs.body, own];
    const joined = withOutcome(...heldFirst(later, earlier));
    return joined === later ? undefined : { body: joined, own, base: own };
  }
  const { body } = theirs;
  // While they talked to two services, the other one may have begun with what this till never had.
  const areApart = began !== undefined && from > 0 && !versionsIn(own).includes(from);
  const isFromSent = sent?.body && (theirs.version === sent.version || versionsIn(body).includes(sent.version));
  const base = await literally(exec, known.record_table, isFromSent && sent.body ? sent.body : told);
  const joined: Body = { ...body };
  let isOtherwise = false;
  const fields = new Set(
    [own, body, base].flatMap((one) => Object.keys(one)).filter((field) => !NO_FIELDS.includes(field)),
  );
  const groups = [...together, ...[...fields].flatMap((field) => (together.flat().includes(field) ? [] : [[field]]))];
  for (const group of groups) {
    const isSame = (one: Body, other: Body) =>
      group.every((field) => isAlike(saidIn(one, field), saidIn(other, field)));
    const [list = ''] = group;
    // Of what a count has found, two tills may each take off as much: both had sold one before it.
    const isCount = list === 'adjustment_items';
    if ((!areApart && isSame(own, base)) || (!isCount && isSame(own, body))) continue;
    const isOwnLater = known.version > theirs.version;
    const called = Object.entries(parts).find(([part]) => part === list)?.[1].called;
    if (!called && !isCount && !isOwnLater && (areApart || isDoubtful || !isSame(body, base))) continue;
    isOtherwise = true;
    for (const field of group) {
      const lists = [own[field], areApart && called ? undefined : base[field], body[field]];
      const held = called ? joinLists(called, lists, isOwnLater) : isCount ? joinCounts(lists) : own[field];
      delete joined[field];
      if (held !== undefined) joined[field] = held;
    }
  }
  const isItem = known.record_table === 'products';
  const held = !isOtherwise ? body : isItem ? withFittingBox(joined, [own, body]) : joined;
  // Without what both began with, the user reads whatever differs.
  return { body: held, own, base: areApart ? held : base };
}

/** Each row is as whoever has changed it left it. Without a list that both began with, those of both are in it. */
export function joinLists(
  called: string,
  lists: readonly (Body[string] | undefined)[],
  isOwnLater: boolean,
): Body[] | undefined {
  const [own, base, theirs] = lists.map((list) => {
    const rows = new Map<string, Body>();
    for (const { sort_order: _, ...row } of rowsIn(list)) {
      let name = codeKey(str(row[called]));
      while (rows.has(name)) name += ' ';
      rows.set(name, row);
    }
    return rows;
  });
  const names = new Set([...(theirs?.keys() ?? []), ...(own?.keys() ?? [])]);
  const rows = [...names].flatMap((name): Body[] => {
    const [mine, before, other] = [own?.get(name), base?.get(name), theirs?.get(name)];
    const holds = !isAlike(mine, before) && (isAlike(other, before) || isOwnLater);
    const row = holds ? mine : other;
    return row ? [row] : [];
  });
  return rows.length > 0 ? rows.map((row, at) => (at > 0 ? { ...row, sort_order: at } : row)) : undefined;
}

/** What a count has found, but for what either till had moved before it. */
function joinCounts(lists: readonly (Body[string] | undefined)[]): Body[] {
  const [own = [], base = [], theirs = []] = lists.map(rowsIn);
  const foundIn = (row: Body | undefined): number => (row?.type === 'subtraction' ? -1 : 1) * num(row?.quantity);
  return (own.length > theirs.length ? own : theirs).map((row, at) => {
    const found = foundIn(own[at]) - foundIn(base[at]) + foundIn(theirs[at]);
    return { ...row, quantity: Math.abs(found), type: found < 0 ? 'subtraction' : 'addition' };
  });
}

/** What a record says of itself. */
const NO_FIELDS = ['began', 'counted', 'former_names', 'from', 'literal', 'past', 'rates', 'restored'];

/** A purchase price that nobody has typed follows from the bills, and is no edit. */
export const saidIn = (body: Body, field: string): Body[string] | undefined =>
  ['cost', 'billed_cost'].includes(field) && (!body.cost || body.cost === body.billed_cost) ? undefined : body[field];
