/*
 * Places the list of parties on one side and the selected party's statement on the other, under a
 * header with the page's actions. The selection, the statement's state and show all come in as
 * props, so this component keeps no state of its own and renders no dialogs; it only asks for them
 * through show. PartyActions does the same for the buttons above the statement. Both read the
 * user's rights and leave out what is not allowed.
 */
import type { ReactElement } from 'react';
import { Button, makeStyles, tokens } from '@fluentui/react-components';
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
import { mayOpen } from '#data/rights/navRights';
import { usePermissions } from '#data/rights/usePermissions';
import {
  DetailHeader,
  EmptyState,
  GridVisualizeButton,
  ListDetailLayout,
  MasterListPane,
  Page,
  PageActionHeader,
  TONES,
  Tip,
} from '#kit';
import { GridPrintButton } from '#services/printing';
import { exportGrid } from '#services/spreadsheets';
import type { PartyRow } from '#shared/records/parties';
import { ADD_PARTY, type PartiesLayoutProps } from './layout';
import { hasPhone } from './reminders';
import { Statement } from './Statement';

/**
 * A flex item does not shrink below its content by default. With minHeight 0 a long statement
 * stays within the space it is given instead of stretching the pane.
 */
const useStyles = makeStyles({
  statement: { flex: '1 1 0', minHeight: 0, padding: tokens.spacingHorizontalM },
  divider: { width: '1px', height: '18px', backgroundColor: tokens.colorNeutralStroke2 },
});

/** The list beside the statement, on a desktop or tablet. */
export function PartiesPageDesktop({ screen, statement, show, onNavigate }: PartiesLayoutProps) {
  const styles = useStyles();
  const { can } = usePermissions();
  const { party, list, pane, isEmpty } = screen;
  // Undefined without the right to add, which also takes away the offer that an empty list makes.
  const onAdd = can('parties', 'add') ? () => show({ kind: 'add' }) : undefined;
  // The intent has to be set before the navigation, so that the settings page finds it on opening.
  const openSettings = (): void => {
    setNavIntent({ type: 'setting', category: 'party', label: '' });
    onNavigate('settings', 'Settings');
  };
  const importParties = {
    label: 'Import Parties',
    icon: <ArrowUploadRegular />,
    onClick: () => onNavigate('import-data', 'Import Data'),
  };
  // The header's chart and print buttons take the list of parties, while the export takes the
  // statement. The detail side has three cases: a selected party shows its statement, no selection
  // shows a hint, and with an empty list and no selection it stays blank, as there is nothing to
  // select. The party's id as key gives each party a fresh Statement.
  return (
    <Page>
      <PageActionHeader
        title="Parties"
        extraActions={
          <>
            <GridVisualizeButton {...list} size="medium" />
            <GridPrintButton {...list} />
          </>
        }
        menuItems={[
          ...(mayOpen('import-data', can) ? [importParties] : []),
          { label: 'Export to Excel', icon: <ArrowDownloadRegular />, onClick: () => void exportGrid(statement.list) },
          { label: 'Bulk Payment Reminder', icon: <ClockAlarmRegular />, onClick: () => show({ kind: 'remindAll' }) },
        ]}
        gearTitle="Party Settings"
        onGear={mayOpen('settings', can) ? openSettings : undefined}
        addLabel={ADD_PARTY}
        onAdd={onAdd}
      />
      <ListDetailLayout
        attachedTop
        list={<MasterListPane {...pane} first={isEmpty && onAdd ? { label: ADD_PARTY, onAdd } : undefined} />}
        detail={
          party ? (
            <>
              <DetailHeader title={party.name} actions={<PartyActions party={party} show={show} />} />
              <div className={styles.statement}>
                <Statement key={party.id} party={party} statement={statement} />
              </div>
            </>
          ) : (
            !isEmpty && <EmptyState text="Select a party to view its transactions" icon={<PersonRegular />} />
          )
        }
      />
    </Page>
  );
}

/**
 * The divider separates Edit and Delete from the buttons after it. It is drawn if at least one of
 * the two is allowed, so a user with neither right does not see a line at the start of the row.
 */
function PartyActions({ party, show }: { party: PartyRow; show: PartiesLayoutProps['show'] }) {
  const styles = useStyles();
  const { can } = usePermissions();
  // These buttons show only an icon, so the label reaches the user through the tip, which also
  // names the button for screen readers.
  const button = (label: string, icon: ReactElement, onClick: () => void) => (
    <Tip content={label} relationship="label">
      <Button appearance="subtle" size="small" icon={icon} onClick={onClick} />
    </Tip>
  );
  const handleWhatsAppClick = () => show({ kind: hasPhone(party) ? 'message' : 'askPhone', party });
  return (
    <>
      {can('parties', 'edit') && button('Edit', <EditRegular />, () => show({ kind: 'edit', party }))}
      {can('parties', 'delete') &&
        button('Delete', <DeleteRegular color={TONES.red} />, () => show({ kind: 'delete', party }))}
      {(can('parties', 'edit') || can('parties', 'delete')) && <span className={styles.divider} />}
      {button('Message on WhatsApp', <ChatRegular />, handleWhatsAppClick)}
      {party.balance > 0 && button('Payment reminder', <ClockAlarmRegular />, () => show({ kind: 'remind', party }))}
    </>
  );
}
