/*
 * Fills a phone's screen with the list of parties and lays the selected party's statement over it.
 * The selection, the statement's state and show come from props, and closing the overlay goes back
 * through closeDetail. There are two menus: one for the whole list, and one in the overlay that
 * menuOf builds for the party on show.
 */
import {
  ArrowDownloadRegular,
  ArrowUploadRegular,
  ChatRegular,
  ClockAlarmRegular,
  DeleteRegular,
  EditRegular,
} from '@fluentui/react-icons';
import { mayOpen } from '#data/rights/navRights';
import { usePermissions } from '#data/rights/usePermissions';
import { PhoneListMenu } from '#forms/lists/PhoneListMenu';
import { FAB_CLEARANCE, MasterListPane, MobileDetailOverlay, PhonePage, TONES, type PageMenuItem } from '#kit';
import { exportGrid } from '#services/spreadsheets';
import type { PartyRow } from '#shared/records/parties';
import { ADD_PARTY, type PartiesLayoutProps } from './layout';
import { Statement } from './Statement';

/** The list alone on a phone; a party's statement opens over it. */
export function PartiesPageMobile({ screen, statement, show, onNavigate }: PartiesLayoutProps) {
  const { can } = usePermissions();
  // The overlay needs both party and detailOpen, so a party may stay selected while the list is in
  // view.
  const { party, list, pane, isEmpty, detailOpen, closeDetail } = screen;
  const onAdd = can('parties', 'add') ? () => show({ kind: 'add' }) : undefined;

  const importParties = {
    key: 'import',
    label: 'Import Parties',
    icon: <ArrowUploadRegular />,
    onClick: () => onNavigate('import-data', 'Import Data'),
  };
  // The export takes the list of parties here, even while a statement lies over it.
  const more = [
    ...(mayOpen('import-data', can) ? [importParties] : []),
    { key: 'export', label: 'Export to Excel', icon: <ArrowDownloadRegular />, onClick: () => void exportGrid(list) },
    {
      key: 'remindAll',
      label: 'Bulk Payment Reminder',
      icon: <ClockAlarmRegular />,
      onClick: () => show({ kind: 'remindAll' }),
    },
  ];

  // Called only while the overlay is open, so there is always a party to act on. With all rights
  // the order is Edit, Message, Delete.
  const menuOf = (shown: PartyRow): PageMenuItem[] => {
    // The kind serves as both the menu key and the dialog to open, which keeps the keys distinct
    // within the menu.
    const entry = (kind: 'edit' | 'message' | 'delete', look: Omit<PageMenuItem, 'key' | 'onClick'>) => ({
      ...look,
      key: kind,
      onClick: () => show({ kind, party: shown }),
    });
    const remove = entry('delete', { label: 'Delete', icon: <DeleteRegular />, color: TONES.red });
    return [
      ...(can('parties', 'edit') ? [entry('edit', { label: 'Edit', icon: <EditRegular /> })] : []),
      entry('message', { label: 'Message on WhatsApp', icon: <ChatRegular /> }),
      ...(can('parties', 'delete') ? [remove] : []),
    ];
  };

  // The list leaves FAB_CLEARANCE free at its end, so that the floating button does not cover the
  // last row.
  return (
    <PhonePage addLabel={ADD_PARTY} addTourAnchor="page-add" onAdd={onAdd}>
      <MasterListPane
        {...pane}
        first={isEmpty && onAdd ? { label: ADD_PARTY, onAdd } : undefined}
        noSelectedState
        rowInset={8}
        listBottomSpace={FAB_CLEARANCE}
      />
      {party && detailOpen && (
        <MobileDetailOverlay title={party.name} onBack={closeDetail} menuLabel="Party actions" menu={menuOf(party)}>
          <Statement key={party.id} party={party} statement={statement} />
        </MobileDetailOverlay>
      )}
      <PhoneListMenu list={list} more={more} />
    </PhonePage>
  );
}
