import { useBooks } from '#data/books';
import { useSettings } from '#data/settings/settingsStore';

/** As `useBooks`, for a page whose amounts also follow the round-off switch. */
export function useMoneyBooks(...domains: Parameters<typeof useBooks>): number {
  useSettings();
  return useBooks(...domains);
}
