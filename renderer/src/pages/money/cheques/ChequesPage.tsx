/*
 * Lists the cheques of one tab, open or closed, under a summary of the open ones, and opens the
 * dialogs that add or withdraw a cheque. The tab decides which records are passed to RecordList,
 * and the search text, held here too, narrows them there. Both are state of this page so that a
 * navigation intent can set them to bring a certain cheque into view.
 */
import { useState } from 'react';
import { Tab } from '@fluentui/react-components';
import { CHEQUES, formatRs, getChequeById, removeChequeAction, useFromBooks } from '#data/books';
import { useNavIntent } from '#data/navigation/intent';
import { usePermissions } from '#data/rights/usePermissions';
import { FAB_CLEARANCE, SummaryCard, SummaryListPage, TabList, useDialog } from '#kit';
import { formDialog } from '../common/dialogs';
import { RecordList } from '../common/RecordList';
import { addCheque, withdrawCheque } from './chequeForms';
import { chequeTable, openTotals, tabOf, type ChequeTab } from './chequeTable';

const ADD_CHEQUE = 'Add Cheque';
const LIST_TITLES: Record<ChequeTab, string> = { open: 'Open Cheques', closed: 'Closed Cheques' };

/** Cheques received and issued. They move no money until they are withdrawn. */
export function ChequesPage() {
  const { can } = usePermissions();
  const { show, dialog } = useDialog();
  const [tab, setTab] = useState<ChequeTab>('open');
  const [search, setSearch] = useState('');
  // The tab has to follow the cheque's status, or the list would filter out the very cheque that
  // was asked for. A bounced cheque, for example, switches to the closed tab and puts its number
  // into the search. An unknown id leaves the page as it is.
  useNavIntent('cheque', ({ id }) => {
    const cheque = getChequeById(id);
    if (!cheque) return;
    setTab(tabOf(cheque));
    setSearch(cheque.ref);
  });

  // The table's cells and search text contain party names and formatted amounts, so it is built
  // again when those change, and not only when the rights do.
  const table = useFromBooks(
    () => chequeTable(can, (id) => show(formDialog(withdrawCheque(id)))),
    [can, show],
    'partyNames',
    'roundOff',
  );
  const cheques = useFromBooks(() => CHEQUES.filter((cheque) => tabOf(cheque) === tab), [tab], 'cheques');
  // Taken over all cheques and not over the tab's list, so the summary stays the same on both
  // tabs. openTotals leaves out the closed ones itself.
  const { net, received, issued } = useFromBooks(() => openTotals(CHEQUES), [], 'cheques');
  const hasCheques = useFromBooks(() => CHEQUES.length > 0, [], 'cheques');
  // After an add the page turns to the open tab, since the closed one wouldn't list the new
  // cheque. Without the right this is undefined, which also removes the offer for a first record.
  const onAdd = can('cashbank', 'add') ? () => show(formDialog(addCheque(() => setTab('open')))) : undefined;
  // A new cheque is open, so it doesn't fill the list of the closed ones.
  const isFirst = tab === 'open' || !hasCheques;
  const parts = [
    { label: 'Received', value: formatRs(received) },
    { label: 'Issued', value: formatRs(issued) },
  ];

  return (
    <>
      <SummaryListPage
        tabs={
          <TabList
            aria-label="Cheques"
            selectedValue={tab}
            onTabSelect={(_, { value }) => setTab(value === 'open' ? 'open' : 'closed')}
          >
            <Tab value="open">Open</Tab>
            <Tab value="closed">Closed</Tab>
          </TabList>
        }
        addLabel={ADD_CHEQUE}
        onAdd={onAdd}
        summary={<SummaryCard label="Open Cheques" value={formatRs(net)} subs={parts} />}
      >
        <RecordList
          records={cheques}
          table={table}
          scope={tab}
          title="Cheques"
          listTitle={LIST_TITLES[tab]}
          emptyText="No cheques found"
          first={isFirst && onAdd ? { label: ADD_CHEQUE, onAdd } : undefined}
          search={search}
          onSearchChange={setSearch}
          searchPlaceholder="Search cheques…"
          entityLabel="cheque"
          remove={can('cashbank', 'delete') ? removeChequeAction : undefined}
          listBottomSpace={FAB_CLEARANCE}
        />
      </SummaryListPage>
      {dialog}
    </>
  );
}
