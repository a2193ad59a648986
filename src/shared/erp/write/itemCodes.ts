import type { ErpExecutor } from '../../db/executor';
import type { SerialLine } from '../../records/items';
import { codeIsTaken, codeKey, whyCodesClash, type ItemCodes } from '../../rules/itemCodes';

/**
 * Refuses codes that another item carries, as its own, for its box, as an extra one or for a single piece, and serial numbers
 * that are another's code. Two items may have had the same piece, such as a phone that was bought back.
 */
export async function assertCodesFree(
  exec: ErpExecutor,
  { codes, serials = [], ownId }: { codes: readonly string[]; serials?: readonly Serial[]; ownId?: number },
): Promise<void> {
  const pieces = await exec.query<CodeHolder>(
    `SELECT serial_no AS code, name, products.id FROM product_serials JOIN products ON products.id = product_id
      WHERE serial_no COLLATE NOCASE IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(codes)],
  );
  const wanted = [...codes, ...serials.map(({ serialNo }) => serialNo)];
  const holders = [...(await holdersOfCodes(exec, wanted)), ...pieces].filter(({ id }) => id !== ownId);
  for (const code of wanted) {
    const holder = holders.find((one) => codeKey(one.code) === codeKey(code));
    if (holder) throw new Error(codeIsTaken(code, holder.name));
  }
}

type Serial = Pick<SerialLine, 'serialNo'>;

interface CodeHolder {
  id: number;
  name: string;
  code: string;
}

/** The items that carry any of these codes, once for each, oldest first. */
export async function holdersOfCodes(exec: ErpExecutor, codes: readonly string[]): Promise<CodeHolder[]> {
  if (codes.length === 0) return [];
  const found = await exec.query<CodeHolder>(
    `WITH typed AS (SELECT value AS code FROM json_each(?)),
      held (code, item_id) AS (
        SELECT products.code, products.id FROM typed CROSS JOIN products ON products.code = typed.code COLLATE NOCASE
        UNION ALL
        SELECT box_barcode, products.id FROM typed CROSS JOIN products ON box_barcode = typed.code COLLATE NOCASE
        UNION ALL
        SELECT product_code, product_id FROM typed CROSS JOIN product_barcodes ON product_code = typed.code COLLATE NOCASE
      )
      SELECT held.code, name, item_id AS id FROM held JOIN products ON products.id = item_id ORDER BY item_id`,
    // SQLite knows the letter case of A to Z only.
    [JSON.stringify(codes.flatMap((code) => [code, code.toLowerCase(), code.toUpperCase()]))],
  );
  // Some letters have the capital of another one.
  const keys = new Set(codes.map(codeKey));
  return found.filter(({ code }) => keys.has(codeKey(code)));
}

/** Refuses a code that would stand for the item's box and for a single piece. */
export function assertCodesFit(codes: ItemCodes, stored?: ItemCodes): void {
  const clash = whyCodesClash(codes, stored);
  if (clash) throw new Error(clash.message);
}
