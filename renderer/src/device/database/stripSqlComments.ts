/** Matches a quoted text or a comment. One that isn't closed runs to the end of the SQL. */
const PARTS = /(['"`])(?:(?!\1)[^]|\1\1)*(?:\1|$)|--[^\n]*|\/\*[^]*?(?:\*\/|$)/g;

/** Removes the comments from SQL, for databases that fail on them. What looks like a comment inside quotes stays. */
export const stripSqlComments = (text: string): string =>
  text.replace(PARTS, (part) => (part.startsWith('--') ? '' : part.startsWith('/*') ? ' ' : part));
