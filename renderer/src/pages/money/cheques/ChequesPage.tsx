import { useMemo, useState } from 'react';
import { Tab, TabList } from '@fluentui/react-components';
import { CHEQUES, PARTIES, formatRs, getChequeById, removeChequeAction } from '#data/books';
import { useNavIntent } from '#data/navigation/intent';
import { usePermissions } from '#data/rights/usePermissions';
import { FAB_CLEARANCE, SummaryCard, SummaryListPage, useNamesVersion } from '#kit';
import { RecordList } from '../common/RecordList';
import { useDialog } from '../common/useDialog';
import { useMoneyBooks } from '../common/useMoneyBooks';
import { addCheque, withdrawCheque } from './chequeForms';
import { chequeTable, openTotals, tabOf, type ChequeTab } from './chequeTable';

const LIST_TITLES: Record<ChequeTab, string> = { open: 'Open Cheques', closed: 'Closed Cheques' };

/** Cheques received and issued. They move no money until they are withdrawn. */
export function ChequesPage() {
  useMoneyBooks('cheques', 'parties');
  const namesVersion = useNamesVersion(PARTIES);
  const { can } = usePermissions();
  const [dialogs, dialog] = useDialog();
  const [tab, setTab] = useState<ChequeTab>('open');
  const [search, setSearch] = useState('');
  useNavIntent('cheque', ({ id }) => {
    const cheque = getChequeById(id);
    if (!cheque) return;
    setTab(tabOf(cheque));
    setSearch(cheque.ref);
  });

  const table = useMemo(() => chequeTable(can, (id) => dialogs.ask(withdrawCheque(id))), [can, dialogs]);
  const { net, received, issued } = openTotals(CHEQUES);
  const parts = [
    { label: 'Received', value: formatRs(received) },
    { label: 'Issued', value: formatRs(issued) },
  ];

  return (
    <>
      <SummaryListPage
        tabs={
          <TabList selectedValue={tab} onTabSelect={(_, { value }) => setTab(value === 'open' ? 'open' : 'closed')}>
            <Tab value="open">Open</Tab>
            <Tab value="closed">Closed</Tab>
          </TabList>
        }
        addLabel="Add Cheque"
        onAdd={can('cashbank', 'add') ? () => dialogs.ask(addCheque(() => setTab('open'))) : undefined}
        summary={<SummaryCard label="Open Cheques" value={formatRs(net)} subs={parts} />}
      >
        <RecordList
          records={CHEQUES.filter((cheque) => tabOf(cheque) === tab)}
          table={table}
          namesVersion={namesVersion}
          scope={tab}
          title="Cheques"
          listTitle={LIST_TITLES[tab]}
          emptyText="No cheques found"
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
