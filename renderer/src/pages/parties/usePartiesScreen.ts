/*
 * Filters the parties from the books, hands the result to the shared master list, and adds the
 * filter and sort controls to what that list returns. Phone and desktop keep separate filter
 * states, of which only the one for the current layout is applied.
 */
import { useMemo, useState } from 'react';
import { PARTIES, useFromBooks } from '#data/books';
import { useNavIntent } from '#data/navigation/intent';
import { balanceColor } from '#forms/lists/columns';
import { useMasterList } from '#forms/lists/useMasterList';
import { useListSort } from '#kit';
import { ALL_PARTIES, DESKTOP_FILTERS, PARTY_TABLE, PHONE_FILTERS, filterParties } from './partyList';

/** The party list with its filters, and what is selected in it. */
export function usePartiesScreen(isPhone: boolean) {
  const [desktopFilters, setDesktopFilters] = useState<readonly string[]>(ALL_PARTIES);
  const [phoneFilter, setPhoneFilter] = useState('all');
  const { sort, sortButton } = useListSort();
  // Copying gives a new array on each read, so the memo below, which compares by identity, filters
  // again even if PARTIES was changed in place.
  const all = useFromBooks(() => [...PARTIES], [], 'parties');
  // The phone has a single choice, wrapped in an array because filterParties takes a list of
  // choices.
  const parties = useMemo(
    () =>
      isPhone ? filterParties(all, PHONE_FILTERS, [phoneFilter]) : filterParties(all, DESKTOP_FILTERS, desktopFilters),
    [all, isPhone, phoneFilter, desktopFilters],
  );
  const list = useMasterList(parties, PARTY_TABLE, {
    all,
    amountOf: ({ balance }) => balance,
    colorOf: balanceColor,
    sort,
  });

  /** Selects a party that the user didn't pick from the list, and brings it into view there. */
  const goTo = (id: number, detailOpen = false): void => {
    // Both filters are cleared before the selection, since a filter could hide the very party that
    // is to be shown.
    setDesktopFilters(ALL_PARTIES);
    setPhoneFilter('all');
    list.goTo(id, detailOpen);
  };
  useNavIntent('party', ({ id }) => goTo(id, true));

  // The order matters: goTo and pane stand after the spread, so they replace the list's own
  // versions. The list's own goTo would leave the filters as they are.
  return {
    ...list,
    goTo,
    pane: {
      ...list.pane,
      searchPlaceholder: 'Search Party Name',
      leftSort: sortButton('name', 'Party Name'),
      rightSort: sortButton('balance', 'Amount'),
      emptyText: 'No parties found',
      ...(isPhone
        ? { filterOptions: PHONE_FILTERS, filterValue: phoneFilter, onFilterChange: setPhoneFilter }
        : {
            multiFilter: {
              label: 'Filter Parties',
              options: DESKTOP_FILTERS,
              applied: desktopFilters,
              onApply: setDesktopFilters,
            },
          }),
    },
  };
}
