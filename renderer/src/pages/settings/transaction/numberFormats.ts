import { formatReference } from '#shared/rules/numbering';
import { DEFAULTS } from '#shared/settings/defaults';
import { docNumberFormat, type DocNumberFormat } from '#shared/settings/settings';

/** With 16 digits, adding 1 to a number can give the same number again. */
const LONGEST_START = 15;
const MOST_DIGITS = 8;

export function startNumberOf(typed: string): number {
  const digits = /^\s*\+?0*(\d+)/.exec(typed)?.[1] ?? '';
  return Math.max(1, Number(digits.slice(0, LONGEST_START)));
}

export const digitsOf = (typed: string): number => Math.min(startNumberOf(typed), MOST_DIGITS);

/** The prefix that is used while the setting is empty. */
export const defaultPrefix = (docKey: string): string => docNumberFormat(DEFAULTS, docKey).prefix;

export const previewOf = (
  docKey: string,
  { prefix, startNumber, digits }: DocNumberFormat,
  series: string | undefined,
): string => formatReference(prefix || defaultPrefix(docKey), startNumber || 1, digits, series);
