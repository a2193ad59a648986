/** More than anything that the program makes. */
const MOST_LEVELS = 30;

/** Whether lists and records lie deeper in each other than any of the program's own, which no code could follow. */
export const isDeep = (value: unknown, levels = MOST_LEVELS): boolean =>
  typeof value === 'object' &&
  value !== null &&
  (levels === 0 || Object.values(value).some((one) => isDeep(one, levels - 1)));
