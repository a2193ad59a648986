import type { SqlParams, SqlValue } from '#shared/db/executor';

/** A statement's values as the database engines take them. An undefined one becomes NULL. */
export const bindParams = (params: SqlParams = []): SqlValue[] => params.map((value) => value ?? null);
