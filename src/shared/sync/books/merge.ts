// Two tills may edit one item or party before they hear of each other. Both edits hold where they changed other fields, and
// the later one where they changed the same.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { FORM } from './forms';
import { pack, type Body, type Known, type SharedRecord } from './pack';
import { literally, withFittingBoxPrices } from './packs';

/** What an edit is compared with. It is stored as `base` of a record, where edits are joined. */
interface Base {
  /** The record as the service is known to have it. */
  told: Body;
  /** A later version that was sent. Without an answer nobody knows whether the service has it. */
  sent?: Pick<SharedRecord, 'version' | 'body'>;
}

export const baseOf = ({ table, body }: SharedRecord): string | null =>
  FORM[table].together && body ? JSON.stringify({ told: body } satisfies Base) : null;

/** An item or party as the service has it; also once it is deleted here, until the service has heard of that. */
export const toldBodyOf = ({ record_table: table, base }: Known): Body | null =>
  FORM[table].together && base ? (JSON.parse(base) as Base).told : null;

/** Runs before records are sent. */
export const noteSent = (records: readonly SharedRecord[]): SqlStatement[] =>
  records.flatMap(({ uid, table, version, body }) =>
    FORM[table].together && body
      ? [
          {
            sql: "UPDATE records SET base = json_set(base, '$.sent', json(?)) WHERE uid = ? AND base IS NOT NULL",
            params: [JSON.stringify({ version, body }), uid],
          },
        ]
      : [],
  );

/** The record with both edits in it, or the one that came if nothing else is in it. Undefined unless both have edited it. */
export async function joinEdits(exec: ErpExecutor, known: Known, theirs: SharedRecord): Promise<Body | undefined> {
  const { together } = FORM[known.record_table];
  const last = Math.abs(known.told);
  if (!together || !known.base || !theirs.body || known.version === last || theirs.version <= last) return undefined;
  const own = (await pack(exec, [known]))[0]?.body;
  if (!own) return undefined;
  const { body } = theirs;
  const { told, sent }: Base = JSON.parse(known.base);
  const isFromSent = sent?.body && (theirs.version === sent.version || Number(body.from) >= sent.version);
  const base = await literally(exec, known.record_table, isFromSent && sent.body ? sent.body : told);
  const joined: Body = { ...body };
  let isOtherwise = false;
  const fields = new Set(
    [own, body, base].flatMap((one) => Object.keys(one)).filter((field) => !NO_FIELDS.includes(field)),
  );
  const groups = [...together, ...[...fields].flatMap((field) => (together.flat().includes(field) ? [] : [[field]]))];
  for (const group of groups) {
    const isSame = (one: Body, other: Body) => group.every((field) => isEqual(one[field], other[field]));
    const holds = !isSame(own, base) && (isSame(body, base) || known.version > theirs.version);
    if (!holds || isSame(own, body)) continue;
    isOtherwise = true;
    for (const field of group) {
      delete joined[field];
      if (own[field] !== undefined) joined[field] = own[field];
    }
  }
  if (!isOtherwise) return body;
  return known.record_table === 'products' ? withFittingBoxPrices(joined, [own, body]) : joined;
}

/** What a record says of itself. */
const NO_FIELDS = ['counted', 'from', 'literal'];

const isEqual = (one: Body[string] | undefined, other: Body[string] | undefined): boolean =>
  one === other || JSON.stringify(one) === JSON.stringify(other);
