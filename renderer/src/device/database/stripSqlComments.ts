/** One quoted run, one comment, or nothing of interest. A run or a comment that never closes goes on to the end. */
const PARTS = /(['"`])(?:(?!\1)[^]|\1\1)*(?:\1|$)|--[^\n]*|\/\*[^]*?(?:\*\/|$)/g;

/** A text without its comments, for databases that stumble over them. What stands in quotes stays. */
export const stripSqlComments = (text: string): string =>
  text.replace(PARTS, (part) => (part.startsWith('--') ? '' : part.startsWith('/*') ? ' ' : part));
