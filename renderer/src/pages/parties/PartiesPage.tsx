/*
 * Shows the parties list together with the statement of the selected party, on phones and on wider
 * layouts alike. usePartiesScreen keeps the selection; the selected party feeds useStatement,
 * whose state serves both the Statement in the detail and the export menu. Menu entries and party
 * actions change nothing themselves: they navigate, export, or call show, which opens one of the
 * dialogs rendered after the list. The user's rights decide which handlers exist, so a missing
 * right leaves a handler undefined or an entry out.
 */
import {
  ArrowDownloadRegular,
  ArrowUploadRegular,
  ChatRegular,
  ClockAlarmRegular,
  DeleteRegular,
  EditRegular,
  PersonRegular,
} from '@fluentui/react-icons';
import { setNavIntent } from '#data/navigation/intent';
import type { Navigate } from '#data/navigation/nav';
import { mayOpen } from '#data/rights/navRights';
import type { Rights } from '#data/rights/rights';
import { usePermissions } from '#data/rights/usePermissions';
import { RecordDetail, type RecordAction } from '#forms/lists/RecordDetail';
import { RecordsPage } from '#forms/lists/RecordsPage';
import { EmptyState, TONES, useResponsiveLayout } from '#kit';
import { exportGrid } from '#services/spreadsheets';
import type { PartyRow } from '#shared/records/parties';
import { usePartyDialogs, type PartyDialog } from './PartyDialogs';
import { PARTY_TABLE } from './partyList';
import { hasDues } from './reminders';
import { Statement, useStatement } from './Statement';
import { usePartiesScreen } from './usePartiesScreen';

/** Every customer and supplier with their balance, and the statement of the selected one. */
export function PartiesPage({ onNavigate }: { onNavigate: Navigate }) {
  const isPhone = useResponsiveLayout().layout === 'phone';
  const { can } = usePermissions();
  const { selected: party, rows, pane, isEmpty, detailOpen, closeDetail, goTo } = usePartiesScreen(isPhone);
  // The function rows.all is handed over uncalled, so the rows are gathered when somebody asks for
  // them, not on each render.
  const list = { title: 'Parties', columns: PARTY_TABLE.columns, rows: rows.all };
  // Runs even while no party is selected, since a hook may not be skipped; the statement then has
  // no rows.
  const statement = useStatement(party);
  // A party that was just added is opened by its id.
  const { show, dialogs } = usePartyDialogs({ isPhone, onAdded: ({ id }) => goTo(id) });
  const addLabel = 'Add Party';
  // The same handler serves the add button and the offer in an empty list, so without the right
  // both lose it together.
  const onAdd = can('parties', 'add') ? () => show({ kind: 'add' }) : undefined;
  const openSettings = (): void => {
    // The intent is set before navigating, so that it is already there when the settings page
    // opens.
    setNavIntent({ type: 'setting', category: 'party', label: '' });
    onNavigate('settings', 'Settings');
  };
  const importParties = {
    key: 'import',
    label: 'Import Parties',
    icon: <ArrowUploadRegular />,
    onClick: () => onNavigate('import-data', 'Import Data'),
  };
  // Only the import depends on a right here. The bar and the phone menu share this array, so a
  // change shows in both.
  const more = [
    ...(mayOpen('import-data', can) ? [importParties] : []),
    {
      key: 'export',
      label: 'Export to Excel',
      icon: <ArrowDownloadRegular />,
      // A phone exports the list of parties, other layouts the statement of the selected party.
      // Without a selection that statement has a title and columns but no rows.
      onClick: () => void exportGrid(isPhone ? list : statement.list),
    },
    {
      key: 'remindAll',
      label: 'Bulk Payment Reminder',
      icon: <ClockAlarmRegular />,
      onClick: () => show({ kind: 'remindAll' }),
    },
  ];

  return (
    <>
      <RecordsPage
        list={list}
        bar={{
          title: 'Parties',
          menuItems: more,
          gearTitle: 'Party Settings',
          onGear: mayOpen('settings', can) ? openSettings : undefined,
        }}
        phoneMenu={more}
        pane={{ ...pane, first: isEmpty && onAdd ? { label: addLabel, onAdd } : undefined }}
        add={{ addLabel, onAdd }}
        detail={
          party && (
            <RecordDetail
              title={party.name}
              subtitle={party.phone}
              meta={party.phone}
              menuLabel="Party actions"
              actions={actionsOf(party, isPhone, can, show)}
              onBack={closeDetail}
            >
              <Statement key={party.id} party={party} statement={statement} />
            </RecordDetail>
          )
        }
        detailOpen={detailOpen}
        hint={!isEmpty && <EmptyState text="Select a party to view its transactions" icon={<PersonRegular />} />}
      />
      {statement.dialog}
      {dialogs}
    </>
  );
}

/** A phone neither asks for a missing number nor reminds a single party. */
function actionsOf(
  party: PartyRow,
  isPhone: boolean,
  can: Rights['can'],
  show: (dialog: PartyDialog) => void,
): RecordAction[] {
  // Builds one action for the given party. The label doubles as the key, so two actions of a party
  // must not share a label.
  const action = (
    kind: 'edit' | 'delete' | 'message' | 'remind',
    look: Pick<RecordAction, 'label' | 'icon' | 'color'>,
  ): RecordAction => ({
    ...look,
    key: look.label,
    look: 'icon',
    group: kind === 'edit' || kind === 'delete' ? 'change' : 'reach',
    // The row is passed as it was when drawn; usePartyDialogs looks it up again by id, so the
    // dialog shows current data.
    onClick: () => show({ kind, party }),
  });
  const remove = action('delete', { label: 'Delete', icon: <DeleteRegular />, color: TONES.red });
  const message = action('message', { label: 'Message on WhatsApp', icon: <ChatRegular /> });
  const remind = action('remind', { label: 'Payment reminder', icon: <ClockAlarmRegular /> });
  // The order depends on the layout. With all rights, a phone gets Edit, Message, Delete;
  // elsewhere it is Edit, Delete, Message, and then Payment reminder if the party has dues.
  return [
    ...(can('parties', 'edit') ? [action('edit', { label: 'Edit', icon: <EditRegular /> })] : []),
    ...(isPhone ? [message] : []),
    ...(can('parties', 'delete') ? [remove] : []),
    ...(isPhone ? [] : [message]),
    ...(!isPhone && hasDues(party) ? [remind] : []),
  ];
}
