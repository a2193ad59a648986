/**
 * Whether a table has an entry of this name. Names that a page sends may be anything: what every object inherits, or a list
 * with a single name in it, which finds the entry too, but is equal to no name that it is compared with.
 */
export const isNameIn = <Table extends object>(table: Table, name: unknown): name is keyof Table & string =>
  typeof name === 'string' && Object.hasOwn(table, name);
