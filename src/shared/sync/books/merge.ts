// Two tills may edit one item or party before they hear of each other. Both edits hold where they changed other fields, and
// the later one where they changed the same.
import type { ErpExecutor } from '../../db/executor';
import { FORM } from './forms';
import { pack, type Body, type Known, type SharedRecord } from './pack';

/** The record with both edits in it, or the one that came if nothing else is in it. Undefined unless both have edited it. */
export async function joinEdits(exec: ErpExecutor, known: Known, theirs: SharedRecord): Promise<Body | undefined> {
  const { together } = FORM[known.record_table];
  const last = Math.abs(known.told);
  if (!together || !known.base || !theirs.body || known.version === last || theirs.version <= last) return undefined;
  const own = (await pack(exec, [known]))[0]?.body;
  if (!own) return undefined;
  const base: Body = JSON.parse(known.base);
  const { body } = theirs;
  const joined: Body = { ...body };
  let isOtherwise = false;
  const fields = new Set([own, body, base].flatMap((one) => Object.keys(one)).filter((field) => field !== 'counted'));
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
  return isOtherwise ? joined : body;
}

const isEqual = (one: Body[string] | undefined, other: Body[string] | undefined): boolean =>
  one === other || JSON.stringify(one) === JSON.stringify(other);
