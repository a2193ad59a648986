/** Whether a table has an entry of this name. Pages may send what every object inherits, or a list with one name. */
export const isNameIn = <Table extends object>(table: Table, name: unknown): name is keyof Table & string =>
  typeof name === 'string' && Object.hasOwn(table, name);
