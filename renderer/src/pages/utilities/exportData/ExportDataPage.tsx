import { useEffect, useState } from 'react';
import { lookUpGoneItems, txnsBetween } from '#data/books';
import { Stack } from '#kit/page/cards';
import { DomainTabs } from '../exchange/DomainTabs';
import { getDomain } from '../exchange/domains';
import { AccountingExportTab } from './AccountingExportTab';
import { CombineCard } from './CombineCard';
import { DomainExportTab } from './DomainExportTab';

const ACCOUNTING = { key: 'accounting', label: 'Accounting Software' };

/** Takes the shop's data out: one kind of record, several in one file, or what an accountant's program reads. */
export function ExportDataPage({ initialTab = 'products' }: { initialTab?: string }) {
  const [tab, setTab] = useState(initialTab);
  useEffect(() => {
    // Bills name deleted items too.
    const bills = txnsBetween(['sale-invoices', 'purchase-bills'], {});
    void lookUpGoneItems(bills.flatMap(({ items }) => items.map(({ itemId }) => itemId)));
  }, []);
  return (
    <Stack>
      <CombineCard />
      <DomainTabs selected={tab} onSelect={setTab} last={ACCOUNTING} />
      {tab === ACCOUNTING.key ? <AccountingExportTab /> : <DomainExportTab key={tab} domain={getDomain(tab)} />}
    </Stack>
  );
}
