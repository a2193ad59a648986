const FILES = import.meta.glob<string>('../../../../node_modules/country-flag-icons/3x2/??.svg', {
  eager: true,
  query: '?url&no-inline',
  import: 'default',
});
const FLAGS = new Map(Object.entries(FILES).map(([path, url]) => [path.slice(-6, -4).toLowerCase(), url]));

/** Where the picture of a country's flag is. */
export const flagOf = (countryIso: string): string | undefined => FLAGS.get(countryIso);
