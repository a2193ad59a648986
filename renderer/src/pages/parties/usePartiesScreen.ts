import { useState } from 'react';
import { PARTIES, formatRs, getPartyById, useFromBooks } from '#data/books';
import { useNavIntent } from '#data/navigation/intent';
import { balanceColor } from '#forms/lists/columns';
import { useListRows, useListSort, type MasterListItem } from '#kit';
import type { PartyRow } from '#shared/records/parties';
import { soughtText } from '#shared/phoneNumbers/phoneNumbers';
import { ALL_PARTIES, DESKTOP_FILTERS, PARTY_COLUMNS, PHONE_FILTERS, filterParties, partyTable } from './partyList';

/** The party list and what is selected in it. */
export function usePartiesScreen(isPhone: boolean) {
  const [search, setSearch] = useState('');
  const [desktopFilters, setDesktopFilters] = useState<readonly string[]>(ALL_PARTIES);
  const [phoneFilter, setPhoneFilter] = useState('all');
  const { sort, sortButton } = useListSort();
  const [selection, setSelection] = useState(() => ({
    id: isPhone ? undefined : PARTIES[0]?.id,
    detailOpen: false,
  }));
  const [reveal, setReveal] = useState<{ id: number }>();

  const parties = useFromBooks(
    () =>
      isPhone
        ? filterParties(PARTIES, PHONE_FILTERS, [phoneFilter])
        : filterParties(PARTIES, DESKTOP_FILTERS, desktopFilters),
    [isPhone, phoneFilter, desktopFilters],
    'parties',
  );
  const isEmpty = useFromBooks(() => PARTIES.length === 0, [], 'parties');
  const table = useFromBooks(partyTable, [], 'roundOff');
  const rows = useListRows(parties, table, { search: soughtText(search), sort });
  const party = useFromBooks(() => getPartyById(selection.id), [selection.id], 'parties');

  /** Selects a party that the user didn't pick from the list, and brings it into view there. */
  const goTo = (id: number, detailOpen: boolean): void => {
    setSearch('');
    setDesktopFilters(ALL_PARTIES);
    setPhoneFilter('all');
    setSelection({ id, detailOpen });
    setReveal({ id });
  };
  useNavIntent('party', ({ id }) => goTo(id, true));

  const itemOf = ({ id, name, balance }: PartyRow): MasterListItem => ({
    id,
    name,
    right: formatRs(balance),
    rightColor: balanceColor(balance),
    selected: id === selection.id,
    onClick: () => setSelection({ id, detailOpen: true }),
  });

  return {
    /** Undefined when the selected party has been deleted. */
    party,
    /** Whether the shop has no party at all, whatever is filtered. */
    isEmpty,
    detailOpen: selection.detailOpen,
    closeDetail: () => setSelection({ ...selection, detailOpen: false }),
    showAdded: ({ id }: PartyRow) => goTo(id, false),
    /** The parties as they are listed now, to print, export or chart. */
    list: { title: 'Parties', columns: PARTY_COLUMNS, rows: rows.all },
    pane: {
      search,
      onSearchChange: setSearch,
      searchPlaceholder: 'Search Party Name',
      leftSort: sortButton('name', 'Party Name'),
      rightSort: sortButton('balance', 'Amount'),
      items: rows.shownAs(itemOf),
      reveal,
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
