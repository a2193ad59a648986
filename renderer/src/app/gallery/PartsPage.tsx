/*
 * Shows a list of made-up sales, posing as parties, beside the detail of the selected one. The
 * filter narrows the records first, and useListRows then applies the search and the sort before
 * they become list items. The selected id decides both the highlighted item and the content of the
 * detail, while a separate flag says whether the detail is open. Buttons that would change
 * something only show a toast.
 */
import { useState } from 'react';
import { Button, makeStyles, tokens } from '@fluentui/react-components';
import { ArrowDownloadRegular, DeleteRegular, PrintRegular } from '@fluentui/react-icons';
import {
  DetailHeader,
  ListDetailLayout,
  MasterListPane,
  MobileDetailOverlay,
  Page,
  PageActionHeader,
  TavoDataGrid,
  TxnListToolbar,
  notify,
  useListRows,
  useListSort,
  useResponsiveLayout,
} from '#kit';
import { MADE_UP_SALES, SALE_COLUMNS, SALE_TABLE, withPaisa, type Sale } from './madeUpSales';

const PICTURE = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="600" height="400"><rect width="600" height="400" fill="teal"/><circle cx="300" cy="200" r="120" fill="gold"/></svg>')}`;

/**
 * A flex item won't normally shrink below its content; a minimum height of zero lets this column
 * do so when its parent is a flex box.
 */
const useStyles = makeStyles({
  pane: {
    display: 'flex',
    flexDirection: 'column',
    gap: tokens.spacingVerticalS,
    minHeight: 0,
    padding: tokens.spacingHorizontalM,
  },
});

/** A master list beside its detail. */
export function PartsPage() {
  const { layout } = useResponsiveLayout();
  const [search, setSearch] = useState('');
  // The list starts out sorted by party.
  const { sort, sortButton } = useListSort('party');
  const [filter, setFilter] = useState('all');
  const [selected, setSelected] = useState(2);
  const [detailOpen, setDetailOpen] = useState(false);
  const [overlay, setOverlay] = useState(false);
  // On a phone the list marks no selected item and the detail gets a back button.
  const phone = layout === 'phone';
  // Any filter but "all" means "due", which keeps balances above 0 and so drops those at 0 or
  // below.
  const listed = filter === 'all' ? MADE_UP_SALES : MADE_UP_SALES.filter(({ balance }) => balance > 0);
  // The id is added to the name, so sales with the same party can still be told apart in the list.
  const items = useListRows(listed, SALE_TABLE, { search, sort }).shownAs(({ id, party, balance }) => ({
    id,
    name: `${party} ${id}`,
    right: withPaisa(balance),
    rightColor: balance > 0 ? tokens.colorStatusDangerForeground1 : undefined,
    selected: id === selected,
    // Selecting alone would change the detail without opening it where the list and the detail
    // take turns, so a click does both.
    onClick: () => {
      setSelected(id);
      setDetailOpen(true);
    },
  }));
  // Picks the sales whose id leaves the same remainder by 9: for 2 these are 2, 11, 20 and so on.
  // It draws on all sales, not the listed ones, so a search or filter doesn't change the detail.
  const own = MADE_UP_SALES.filter(({ id }) => id % 9 === selected % 9);
  // Put together like the names in the list, so title and item agree. It looks among all sales,
  // since the selected one may be filtered out.
  const name = `${MADE_UP_SALES.find(({ id }) => id === selected)?.party ?? ''} ${selected}`;

  return (
    <Page>
      <PageActionHeader
        title="Parties"
        addLabel="Add party"
        onAdd={() => notify('Party added')}
        onGear={() => setOverlay(true)}
        gearTitle="Party settings"
        menuItems={[{ label: 'Export to Excel', icon: <ArrowDownloadRegular />, onClick: () => notify('Exported') }]}
        extraActions={<Button icon={<PrintRegular />}>Print</Button>}
      />
      <ListDetailLayout
        attachedTop
        detailOpen={detailOpen}
        list={
          <MasterListPane
            search={search}
            onSearchChange={setSearch}
            searchPlaceholder="Search parties…"
            leftSort={sortButton('party', 'Party name')}
            rightSort={sortButton('balance', 'Balance')}
            filterOptions={[
              { value: 'all', label: 'All' },
              { value: 'due', label: 'With a balance' },
            ]}
            filterValue={filter}
            onFilterChange={setFilter}
            items={items}
            noSelectedState={phone}
          />
        }
        detail={
          <>
            <DetailHeader
              title={name}
              image={PICTURE}
              showBack={phone}
              onBack={() => setDetailOpen(false)}
              actions={<Button size="small">Edit</Button>}
              meta={<span>Balance {withPaisa(1250)}</span>}
            />
            <PaneGrid sales={own} />
          </>
        }
      />
      {overlay && (
        <MobileDetailOverlay
          title="Party settings"
          subtitle="What the party form asks for"
          image={PICTURE}
          onBack={() => setOverlay(false)}
          menu={[
            {
              key: 'delete',
              label: 'Delete',
              icon: <DeleteRegular />,
              color: tokens.colorStatusDangerForeground1,
              // Only a toast: no sale is removed and the overlay stays open.
              onClick: () => notify('Deleted'),
            },
          ]}
        >
          The body of a phone's detail page.
        </MobileDetailOverlay>
      )}
    </Page>
  );
}

/**
 * Holds its own rows, without the search and sort of the master list, so those don't carry over
 * into the detail.
 */
function PaneGrid({ sales }: { sales: readonly Sale[] }) {
  const styles = useStyles();
  const rows = useListRows(sales, SALE_TABLE);
  return (
    <div className={styles.pane}>
      <TxnListToolbar onExport={() => notify('Exported')} />
      <TavoDataGrid name="Sales" columns={SALE_COLUMNS} rows={rows} />
    </div>
  );
}
