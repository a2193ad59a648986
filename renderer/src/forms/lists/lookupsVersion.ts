import { ITEMS, PARTIES, isAutoRoundOffOn, useBooks } from '#data/books';
import { useSettings } from '#data/settings/settingsStore';
import { useNamesVersion } from '#kit';

/** A `version` for a list that shows parties, items and money beside its records. */
export function useLookupsVersion(): string {
  useBooks('parties', 'items');
  useSettings();
  return [useNamesVersion(PARTIES), useNamesVersion(ITEMS), isAutoRoundOffOn()].join();
}
