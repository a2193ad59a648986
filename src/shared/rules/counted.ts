/** A number with its noun: "1 record", "3 records", "5 parties". */
export const counted = (number: number, noun: string): string => `${number} ${number === 1 ? noun : pluralOf(noun)}`;

/** The first that fits holds. A heading such as "Details" or "Ref No." fits none, and stays as it is. */
const PLURAL_ENDINGS = [
  { ending: /(?<=[^aeiou])y$/, plural: 'ies' },
  { ending: /(ss|us|x|ch|sh)$/, plural: '$1es' },
  { ending: /[a-rt-z]$/i, plural: '$&s' },
];

function pluralOf(noun: string): string {
  const rule = PLURAL_ENDINGS.find(({ ending }) => ending.test(noun));
  return rule ? noun.replace(rule.ending, rule.plural) : noun;
}
