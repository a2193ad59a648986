import { firstIndex } from '#basics/firstIndex';

/** Small enough that the block with a new sale is indexed again within a millisecond. */
const KEYS_IN_A_BLOCK = 1024;

/**
 * Makes a function that cuts a list, sorted by ascending key, into blocks of neighbouring rows. It caches what
 * `blockOf` makes of each block until the block's rows change. The mirror puts a new object in place of a record that
 * changes, so the cache compares only which objects a block holds, and `blockOf` may depend on nothing else. Blocks are
 * cut by key rather than by position, so that a deleted row changes only its own block.
 */
export function createBlocks<Row extends object, Block extends { rows: readonly Row[] }>(
  keyOf: (row: Row) => number,
  blockOf: (rows: readonly Row[]) => Block,
): (rows: readonly Row[]) => Block[] {
  // The key is the block's first row, so that a block is freed together with its rows when the books are loaded anew.
  const blocks = new WeakMap<Row, Block>();

  const numberOf = (row: Row | undefined): number => (row ? Math.floor(keyOf(row) / KEYS_IN_A_BLOCK) : Infinity);

  return (rows) => {
    const cut: Block[] = [];
    let start = 0;
    for (let first = rows[0]; first; first = rows[start]) {
      const number = numberOf(first);
      const known = blocks.get(first);
      const isKept = known && standsAt(rows, start, known.rows) && numberOf(rows[start + known.rows.length]) > number;
      const block = isKept
        ? known
        : blockOf(
            rows.slice(
              start,
              firstIndex(rows, (row) => numberOf(row) > number),
            ),
          );
      blocks.set(first, block);
      start += block.rows.length;
      cut.push(block);
    }
    return cut;
  };
}

function standsAt<Row>(rows: readonly Row[], start: number, part: readonly Row[]): boolean {
  // `Object.is` only compares the references. `!==` also reads each row from memory, which takes several times as long.
  for (let place = 0; place < part.length; place++) if (!Object.is(rows[start + place], part[place])) return false;
  return true;
}
