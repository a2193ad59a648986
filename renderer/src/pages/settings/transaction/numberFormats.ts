import { formatReference } from '#shared/rules/numbering';
import { DEFAULTS } from '#shared/settings/defaults';
import { LARGEST_NUMBER, MOST_DIGITS, docNumberFormat, type DocNumberFormat } from '#shared/settings/settings';

/** Why documents can't be counted from what was typed. An empty box stands for 1. */
export const startProblem = (typed: string): string | undefined =>
  isCount(typed, LARGEST_NUMBER) ? undefined : 'Write a whole number, such as 1000.';

export const digitsProblem = (typed: string): string | undefined =>
  isCount(typed, MOST_DIGITS) ? undefined : `Write 1 to ${MOST_DIGITS}.`;

const isCount = (typed: string, most: number): boolean =>
  /^\d*$/.test(typed) && Number(typed || 1) >= 1 && Number(typed) <= most;

/** The prefix that is used while the setting is empty. */
export const defaultPrefix = (docKey: string): string => docNumberFormat(DEFAULTS, docKey).prefix;

export const previewOf = (
  docKey: string,
  { prefix, startNumber, digits }: DocNumberFormat,
  series: string | undefined,
): string => formatReference(prefix || defaultPrefix(docKey), startNumber || 1, digits, series);
