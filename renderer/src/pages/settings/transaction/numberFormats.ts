import { formatReference } from '#shared/rules/numbering';
import { DEFAULTS } from '#shared/settings/defaults';
import { docNumberFormat, type DocNumberFormat } from '#shared/settings/settings';

/** Why documents can't be counted from what was typed. An empty box stands for 1. */
export const startProblem = (typed: string): string | undefined =>
  // With 16 digits, adding 1 to a number can give the same number again.
  isCount(typed, 999_999_999_999_999) ? undefined : 'Write a whole number, such as 1000.';

export const digitsProblem = (typed: string): string | undefined => (isCount(typed, 8) ? undefined : 'Write 1 to 8.');

const isCount = (typed: string, most: number): boolean =>
  /^\d*$/.test(typed) && Number(typed || 1) >= 1 && Number(typed) <= most;

/** The prefix that is used while the setting is empty. */
export const defaultPrefix = (docKey: string): string => docNumberFormat(DEFAULTS, docKey).prefix;

export const previewOf = (
  docKey: string,
  { prefix, startNumber, digits }: DocNumberFormat,
  series: string | undefined,
): string => formatReference(prefix || defaultPrefix(docKey), startNumber || 1, digits, series);
