import { chunksOf } from '#basics/parts';
import type { ErpExecutor } from '../../db/executor';
import type { TableName } from '../../db/rows';
import { num } from '../../records/values';
import { cloudId } from '../ids';
import { detailsOf, isUnimplementedBackendRoute, type SyncRun } from '../run';
import { readPath, rowsOf, type CloudRow } from './cloudRows';

const PULL_PAGE_LIMIT = 100;
/** The till can't save a sale during a turn, so each is kept short. */
const ROWS_PER_TURN = 20;

export interface CloudList {
  /** Where its rows are stored. */
  table: TableName;
  /** In the log, and the key of its cursor, unless that is the table. */
  name?: string;
  path: string;
  /** Where an answer has its rows, unless that is under the table's name. */
  responseKey?: string;
  /** The field that holds a row's id, unless that is `id`. */
  pk?: string;
  /** The first of these that a row has feeds the cursor. Without them the list is asked for whole each time. */
  cursorFields?: readonly string[];
  /** Where an answer has its number of pages. Without it the list comes in one request. */
  totalPagesPath?: readonly string[];
  /** What the log says of it, where that has words of its own. */
  lines?: { rowFailed(row: ListedRow): string; failed: string; notBuilt: string };
}

/** The cursor passes only `taken` rows. A `skipped` one wasn't stored, and a `provisional` one lacks something. */
export type Taking = 'taken' | 'provisional' | 'skipped';

export interface ListedRow {
  id: number;
  row: CloudRow;
}

type TakeRow = (exec: ErpExecutor, listed: ListedRow) => Promise<Taking>;

/** One pass over a list. */
interface Pass {
  /** The rows that changed since the cursor, a page at a time. */
  pages(): AsyncGenerator<ListedRow[]>;
  /** Takes rows in a few at a turn. One that fails is reported, and the others go on. */
  take(rows: readonly ListedRow[], takeRow: TakeRow): Promise<void>;
}

/** Runs one pass and answers how many rows it stored. The cursor then moves up to the oldest row not taken. */
export async function pullList(run: SyncRun, list: CloudList, work: (pass: Pass) => Promise<void>): Promise<number> {
  const { cursorFields, lines, table, name = table } = list;
  const since = cursorFields ? run.getCursor(name) : null;
  const stamps = new Map<number, string>();
  const open = new Set<number>();
  let pulled = 0;

  async function* pages() {
    for await (const rows of listPages(run, list, since)) {
      for (const { id, row } of rows) {
        stamps.set(id, stampOf(row, cursorFields));
        open.add(id);
      }
      yield rows;
    }
  }

  async function takeInTurn(exec: ErpExecutor, rows: readonly ListedRow[], takeRow: TakeRow) {
    for (const listed of rows) {
      try {
        const taking = await takeRow(exec, listed);
        if (taking === 'taken') open.delete(listed.id);
        if (taking !== 'skipped') pulled += 1;
      } catch (error) {
        run.failed(`${name} ${listed.id}`, error, lines && `${lines.rowFailed(listed)} ${detailsOf(error)}`);
      }
    }
  }

  async function take(rows: readonly ListedRow[], takeRow: TakeRow) {
    for (const few of chunksOf(rows, ROWS_PER_TURN)) await run.inTurn((exec) => takeInTurn(exec, few, takeRow));
  }

  try {
    await work({ pages, take });
    const cursor = cursorBefore(open, stamps);
    if (cursor > (since ?? '')) await run.setCursor(name, cursor);
  } catch (error) {
    if (isUnimplementedBackendRoute(error)) {
      const notBuilt = `sync: ${name} — ${list.path} isn't implemented on the backend yet (404), skipping`;
      run.log.warn(lines?.notBuilt ?? notBuilt);
      if (table !== 'deleted_tavo') run.unlisted.add(table);
    } else run.failed(name, error, lines && `${lines.failed} ${detailsOf(error)}`);
  }
  return pulled;
}

async function* listPages(run: SyncRun, list: CloudList, since: string | null): AsyncGenerator<ListedRow[]> {
  const { table, path, responseKey = table, totalPagesPath, pk } = list;
  const listed = new Set<number>();
  for (let page = 1; ; page++) {
    const query = new URLSearchParams({
      ...(totalPagesPath && { page: String(page), limit: String(PULL_PAGE_LIMIT) }),
      ...(since && { since }),
    }).toString();
    const answer = await run.request(query ? `${path}${path.includes('?') ? '&' : '?'}${query}` : path);
    const rows = rowsOf(readPath(answer, [responseKey]));
    const found = withIds(rows, pk);
    yield found;
    if (!totalPagesPath || rows.length === 0 || page >= num(readPath(answer, totalPagesPath))) return;
    // Rows may move between pages while other tills write, but never so that a whole page is one that was listed before.
    if (found.every(({ id }) => listed.has(id))) throw new Error('The service names page after page of the same rows.');
    for (const { id } of found) listed.add(id);
  }
}

/** Rows without an id are left out. */
export const withIds = (rows: readonly CloudRow[], pk = 'id'): ListedRow[] =>
  rows.flatMap((row) => {
    const id = cloudId(row[pk]);
    return id === null ? [] : [{ id, row }];
  });

const stampOf = (row: CloudRow, fields: readonly string[] = []): string =>
  fields.map((field) => row[field]).find((stamp): stamp is string => typeof stamp === 'string' && stamp !== '') ?? '';

/** The newest stamp that is older than those of all open rows; empty when there is none. */
function cursorBefore(open: ReadonlySet<number>, stamps: ReadonlyMap<number, string>): string {
  let limit: string | undefined;
  for (const [id, stamp] of stamps) if (open.has(id) && (limit === undefined || stamp < limit)) limit = stamp;
  let cursor = '';
  for (const stamp of stamps.values()) if (stamp > cursor && (limit === undefined || stamp < limit)) cursor = stamp;
  return cursor;
}
