/*
 * Lists the user's support tickets, opens one in place of the list and files new ones. `openId`
 * decides which of the two views is drawn, while the loaded list stays in this component behind an
 * open thread. useTickets loads the list, and `reload` asks for it again after a thread is closed
 * or a ticket is created without a known id. Leaving a thread goes through `leave`, since a reply
 * may be half written.
 */
import { useEffect, useState } from 'react';
import { Button, Spinner, Text, makeStyles, tokens } from '@fluentui/react-components';
import { AddRegular, ChatHelpRegular } from '@fluentui/react-icons';
import { BARE_BUTTON, EmptyState, LINE, TONES, reasonOf } from '#kit';
import { listTickets, type TicketId, type TicketSummary } from '#services/support/conversations';
import { useLeavePage } from '#services/updates/useLeavePage';
import { Caption, Title, Panel, Row, Stack } from '#kit/page/cards';
import { counted } from '#shared/rules/counted';
import { fmt } from '../parts/times';
import { StatusBadge, TYPE_LABEL, TicketBadge } from './labels';
import { NewTicketDialog } from './NewTicketDialog';
import { TicketThread } from './TicketThread';

/**
 * The list hides its overflow to keep its corners clean, which would cut off an outline around a
 * row; the negative outline offset draws it inside the row instead.
 */
const useStyles = makeStyles({
  head: { justifyContent: 'space-between', alignItems: 'flex-start' },
  list: { gap: 0, padding: 0, overflow: 'hidden' },
  error: { margin: 0, padding: tokens.spacingHorizontalL, color: TONES.red },
  ticket: {
    display: 'grid',
    gap: tokens.spacingHorizontalXS,
    padding: `${tokens.spacingVerticalM} ${tokens.spacingHorizontalL}`,
    ...BARE_BUTTON,
    textAlign: 'start',
    outlineOffset: '-2px',
    ':hover': { backgroundColor: tokens.colorNeutralBackground1Hover },
    ':not(:first-child)': { borderTop: LINE },
  },
  subject: { flexGrow: 1, overflowWrap: 'anywhere' },
});

/** The user's support tickets: their list, or one of them in its place. */
export function TicketsPage() {
  const styles = useStyles();
  const [openId, setOpenId] = useState<TicketId>();
  const [isFiling, setFiling] = useState(false);
  const { tickets, error, reload } = useTickets();
  const { leave, question } = useLeavePage();

  // Comes after all the hooks, so their order is the same in both views.
  if (openId !== undefined) {
    // Reloads because the thread may have changed what a row shows, such as its reply count or
    // status. The old rows stay visible until the answer is there.
    const back = (): void => {
      setOpenId(undefined);
      reload();
    };
    return (
      <Stack>
        <TicketThread id={openId} onBack={() => leave(back)} />
        {question}
      </Stack>
    );
  }

  // With an id the new ticket opens straight away, and the list catches up when the user goes
  // back. Without one, the reloaded list is the place to find it.
  const showCreated = (id: TicketId | undefined): void => {
    setFiling(false);
    if (id === undefined) reload();
    else setOpenId(id);
  };
  return (
    <Stack>
      <Row wrap className={styles.head}>
        <div>
          <Title>Support Tickets</Title>
          <Caption>Report an issue or request a feature — replies from our team show up here.</Caption>
        </div>
        <Button appearance="primary" icon={<AddRegular />} onClick={() => setFiling(true)}>
          New ticket
        </Button>
      </Row>
      {tickets ? (
        <Panel aria-label="Tickets" className={styles.list}>
          {error && (
            <p role="alert" className={styles.error}>
              {error}
            </p>
          )}
          {!error && tickets.length === 0 && (
            <EmptyState
              text="No tickets yet. Use “New ticket” to send us a request or report a problem."
              icon={<ChatHelpRegular />}
              first={{ label: 'New ticket', onAdd: () => setFiling(true) }}
            />
          )}
          {tickets.map((ticket) => (
            <TicketRow key={ticket.id} ticket={ticket} onOpen={() => setOpenId(ticket.id)} />
          ))}
        </Panel>
      ) : (
        <Spinner label="Loading…" />
      )}
      <NewTicketDialog open={isFiling} onOpenChange={setFiling} onCreated={showCreated} />
    </Stack>
  );
}

function TicketRow({ ticket, onOpen }: { ticket: TicketSummary; onOpen: () => void }) {
  const styles = useStyles();
  const { id, type, subject, status, reply_count: replies, has_new_reply, updated_at } = ticket;
  // A type without a label is shown as the service sent it. For type 'feature' and id 12 the line
  // starts with "Feature request · #12".
  const facts = [TYPE_LABEL[type] ?? type, `#${id}`, counted(replies, 'reply'), `Updated ${fmt(updated_at)}`];
  return (
    <button type="button" className={styles.ticket} onClick={onOpen}>
      <Row>
        <Text weight="semibold" className={styles.subject}>
          {subject}
        </Text>
        {has_new_reply && <TicketBadge color="danger">New reply</TicketBadge>}
        <StatusBadge status={status} />
      </Row>
      <Caption>{facts.join(' · ')}</Caption>
    </button>
  );
}

/** The tickets are undefined until the first answer. When a later load fails, the list stays as it was. */
function useTickets(): { tickets?: TicketSummary[]; error?: string; reload: () => void } {
  const [list, setList] = useState<{ tickets?: TicketSummary[]; error?: string }>({});
  // The count itself is never shown: a new value makes the effect below run again.
  const [loads, setLoads] = useState(0);
  useEffect(() => {
    // Each run has its own flag, which the cleanup turns off. An answer to an older load, or one
    // that comes after the page is gone, is then ignored.
    let isCurrent = true;
    // A success replaces the whole state and so drops an old error. A failure of the first load
    // sets the tickets to [], which ends the spinner and lets the error show.
    listTickets().then(
      (tickets) => isCurrent && setList({ tickets }),
      (thrown: unknown) =>
        isCurrent &&
        setList(({ tickets = [] }) => ({ tickets, error: reasonOf(thrown, 'Could not load your tickets') })),
    );
    return () => {
      isCurrent = false;
    };
  }, [loads]);
  const reload = (): void => {
    // After a failed load with no rows this goes back to {}, so the spinner returns in place of an
    // empty panel. With rows on show they stay and only the error goes.
    setList(({ tickets, error }) => (error && tickets?.length === 0 ? {} : { tickets }));
    setLoads((count) => count + 1);
  };
  return { ...list, reload };
}
