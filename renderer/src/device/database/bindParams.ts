import type { SqlParams, SqlValue } from '#shared/db/executor';

/** The values of a statement as a database takes them: an unset one is stored as NULL. */
export const bindParams = (params: SqlParams = []): SqlValue[] => params.map((value) => value ?? null);
