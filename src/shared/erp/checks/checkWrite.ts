import type { z } from 'zod';
import { isNameIn } from '#basics/isNameIn';
import type { ErpExecutor } from '../../db/executor';
import type { ErpWriteKind, ErpWriteOp, WriteFields } from '../writeOp';
import { checkNamedRows } from './namedRows';
import { WRITE_CHECKS, type WriteCheck } from './writeChecks';

const CHECKS: { [Kind in ErpWriteKind]: WriteCheck<WriteFields[Kind]> } = WRITE_CHECKS;

const UNKNOWN_KIND =
  "Nothing was saved: this version of TAVO can't store that. Close TAVO, start it again, and repeat it.";

/** Answers a write whose values and named rows are sound, or refuses it with a sentence about its first fault. */
export async function checkWrite<Kind extends ErpWriteKind>(
  exec: ErpExecutor,
  sent: ErpWriteOp<Kind>,
): Promise<ErpWriteOp<Kind>> {
  const op = checkValues(sent);
  for (const rows of CHECKS[op.kind].namedRows?.(op) ?? []) await checkNamedRows(exec, rows);
  return op;
}

/** The same for its values alone. */
export function checkValues<Kind extends ErpWriteKind>(sent: ErpWriteOp<Kind>): ErpWriteOp<Kind> {
  // An answer would say that it is stored.
  if (!isNameIn(CHECKS, sent.kind)) throw new Error(UNKNOWN_KIND);
  const { fields, rule } = CHECKS[sent.kind];
  const op = { ...sent };
  // By a field of another kind, some would take it for that.
  for (const field in sent) if (field !== 'kind' && !Object.hasOwn(fields, field)) Reflect.deleteProperty(op, field);
  for (const field in fields) Object.assign(op, { [field]: read(fields[field], sent[field]) });
  if (rule && !rule.holds(op)) throw new Error(rule.otherwise);
  return op;
}

function read<Value>(schema: z.ZodType<Value>, value: unknown): Value {
  const { success, data, error } = schema.safeParse(value);
  if (success) return data;
  throw new Error(error.issues.map(refusalOf)[0]);
}

function refusalOf({ path, message }: z.core.$ZodIssue): string {
  const place = path.find((step) => typeof step === 'number');
  return place === undefined ? message : `Row ${place + 1}: ${message}`;
}
