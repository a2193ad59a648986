import { firstIndex } from '#basics/firstIndex';

/** Few enough to index within a millisecond after a sale. */
const KEYS_IN_A_BLOCK = 1024;

/**
 * Makes a way to cut a list, which stands in ascending order of its keys, into blocks of neighbouring rows. A block is made
 * again only when it holds other rows: the mirror replaces a record that changes, so `blockOf` may read nothing but the
 * rows. Blocks are cut by key, not by place, so a deleted row disturbs only its own.
 */
export function createBlocks<Row extends object, Block extends { rows: readonly Row[] }>(
  keyOf: (row: Row) => number,
  blockOf: (rows: readonly Row[]) => Block,
): (rows: readonly Row[]) => Block[] {
  // By its first row, so that a block is freed with its rows when the books are loaded anew.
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
  // `!==` fetches each row from memory to see what it is, which takes several times as long.
  for (let place = 0; place < part.length; place++) if (!Object.is(rows[start + place], part[place])) return false;
  return true;
}
