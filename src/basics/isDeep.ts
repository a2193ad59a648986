/** More than anything that the program makes. */
const MOST_LEVELS = 30;

/**
 * Whether lists and records lie deeper in each other than in anything of the program's own. Nobody can go through some
 * thousand levels, and with the blanks before its lines a short text of them fills a disk.
 */
export const isDeep = (value: unknown, levels = MOST_LEVELS): boolean =>
  typeof value === 'object' &&
  value !== null &&
  (levels === 0 || Object.values(value).some((one) => isDeep(one, levels - 1)));
