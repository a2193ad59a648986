import { str } from '#shared/records/values';
import type { Books, Row } from './books';

const keyOf = (name: string): string => `replace(lower(${name}), ' ', '')`;
const KEY = keyOf("json_extract(fields, '$.name')");

export const ITEM_NAMES_INDEX = `
  CREATE INDEX IF NOT EXISTS records_item_name ON records (shop, ${KEY}) WHERE kind = 'products';
`;

/** The items of this name, in any case and spacing. Several can have it: a shop may sell two kinds of tea as "Tea". */
export const itemsCalled = (books: Books, name: unknown): Row[] =>
  books.where(`kind = 'products' AND ${KEY} = ${keyOf('?')}`, str(name));
