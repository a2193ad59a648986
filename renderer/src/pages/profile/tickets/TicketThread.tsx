/*
 * Shows one support ticket as a conversation, with a box to reply. useTicket owns the ticket and
 * its `load`, which runs when the thread opens, at intervals, on Refresh and after a reply. Loads
 * can overlap, so each has a number that decides whether its answer may still be shown. ReplyBox
 * keeps the unsent text to itself and reports a sent reply through `onSent`, which loads the
 * ticket again.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { Button, Field, Spinner, Textarea, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { ArrowClockwiseRegular, ArrowLeftRegular, SendRegular } from '@fluentui/react-icons';
import { ReasonButton, useAction, useBack, notifyFailure } from '#kit';
import {
  getTicket,
  replyToTicket,
  type TicketDetail,
  type TicketId,
  type TicketReply,
} from '#services/support/conversations';
import { useUnsavedPage } from '#services/updates/unsavedPage';
import { Caption, Panel, Row, Title } from '#kit/page/cards';
import { fmt } from '../parts/times';
import { StatusBadge, TYPE_LABEL, TicketBadge } from './labels';

/**
 * Thirty seconds between two silent loads.
 */
const REFRESH_MS = 30_000;

/**
 * A bubble looks like the user's own by default, at the end side in the brand colour. `support`
 * overrides the side and the colours, so it has to come after `bubble` in mergeClasses, where the
 * later class wins.
 */
const useStyles = makeStyles({
  buttons: { justifyContent: 'space-between' },
  conversation: {
    display: 'flex',
    flexDirection: 'column',
    gap: tokens.spacingHorizontalS,
    margin: 0,
    padding: 0,
    listStyleType: 'none',
  },
  bubble: {
    alignSelf: 'flex-end',
    boxSizing: 'border-box',
    maxWidth: '85%',
    padding: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalM}`,
    borderRadius: tokens.borderRadiusXLarge,
    backgroundColor: tokens.colorBrandBackground,
    color: tokens.colorNeutralForegroundOnBrand,
  },
  support: {
    alignSelf: 'flex-start',
    backgroundColor: tokens.colorNeutralBackground3,
    color: tokens.colorNeutralForeground1,
  },
  message: { whiteSpace: 'pre-wrap' },
  signature: { marginTop: tokens.spacingVerticalXS, fontSize: tokens.fontSizeBase200, opacity: 0.85 },
  send: { alignSelf: 'flex-end' },
});

/** One ticket's conversation with the support team. */
export function TicketThread({ id, onBack }: { id: TicketId; onBack: () => void }) {
  const styles = useStyles();
  const { ticket, load } = useTicket(id);
  // Stands before the early return, because React needs the same hooks in the same order on each
  // render.
  useBack(onBack);
  if (ticket === 'loading') return <Spinner label="Loading…" />;

  return (
    <>
      <Row className={styles.buttons}>
        <Button icon={<ArrowLeftRegular />} onClick={onBack}>
          Back to tickets
        </Button>
        {ticket !== 'missing' && (
          <Button icon={<ArrowClockwiseRegular />} onClick={() => void load('visible')}>
            Refresh
          </Button>
        )}
      </Row>
      {ticket === 'missing' ? (
        <Panel>Ticket not found.</Panel>
      ) : (
        <Panel>
          <Row wrap>
            <TicketBadge appearance="outline">{TYPE_LABEL[ticket.type] ?? ticket.type}</TicketBadge>
            <StatusBadge status={ticket.status} />
            <Caption>
              #{ticket.id} · {fmt(ticket.created_at)}
            </Caption>
          </Row>
          <Title>{ticket.subject}</Title>
          <ol aria-label="Conversation" className={styles.conversation}>
            <Bubble sender="user" sender_name="" message={ticket.message} created_at={ticket.created_at} />
            {ticket.replies?.map((reply, index) => (
              <Bubble key={index} {...reply} />
            ))}
          </ol>
          <ReplyBox id={id} isClosed={ticket.status === 'closed'} onSent={() => void load('silent')} />
        </Panel>
      )}
    </>
  );
}

/**
 * Also draws the ticket's opening message, which is not among the replies and is passed in with
 * the sender 'user'. Any sender other than 'admin' is signed "You".
 */
function Bubble({ sender, sender_name, message, created_at }: TicketReply) {
  const styles = useStyles();
  const isSupport = sender === 'admin';
  // A name 'Sara' gives "Support (Sara)"; an empty name gives plain "Support".
  const support = sender_name ? `Support (${sender_name})` : 'Support';
  return (
    <li className={mergeClasses(styles.bubble, isSupport && styles.support)}>
      <div dir="auto" className={styles.message}>
        {message}
      </div>
      <div className={styles.signature}>
        {isSupport ? support : 'You'} · {fmt(created_at)}
      </div>
    </li>
  );
}

function ReplyBox({ id, isClosed, onSent }: { id: TicketId; isClosed: boolean; onSent: () => void }) {
  const styles = useStyles();
  const [text, setText] = useState('');
  // Spaces alone do not count as unsaved text, just as they can't be sent.
  useUnsavedPage(text.trim() !== '');
  const { busy, run } = useAction();
  // Catches its own failure, so the text stays in the box for another try. The box is read-only
  // while `busy`, so nothing typed during the sending is lost when it is emptied.
  const send = async (): Promise<void> => {
    try {
      await replyToTicket(id, text.trim());
      // Must follow the awaited reply: emptied any sooner, the text would be gone if the sending
      // failed.
      setText('');
      // Brings the new reply into the conversation at once instead of at the next interval.
      onSent();
    } catch (thrown) {
      notifyFailure(thrown, 'Could not send the reply');
    }
  };
  return (
    <>
      <Field label={isClosed ? 'Reply (this will re-open the ticket)' : 'Reply'}>
        <Textarea value={text} rows={3} resize="vertical" readOnly={busy} onChange={(_, { value }) => setText(value)} />
      </Field>
      <ReasonButton
        appearance="primary"
        icon={<SendRegular />}
        className={styles.send}
        disabledFocusable={busy}
        whyNot={!busy && !text.trim() && 'Write your reply first.'}
        onClick={() => void run(send)}
      >
        {busy ? 'Sending…' : 'Send reply'}
      </ReasonButton>
    </>
  );
}

/** The ticket, loaded again at intervals while it is open. When a load fails, the ticket stays as it was. */
function useTicket(id: TicketId) {
  const [ticket, setTicket] = useState<TicketDetail | 'loading' | 'missing'>('loading');
  // Numbers of the latest load started and the latest one shown. They live in a ref, so counting
  // causes no render and `load` stays the same function for as long as the id does.
  const loads = useRef({ started: 0, shown: 0 });

  const load = useCallback(
    async (manner: 'visible' | 'silent'): Promise<void> => {
      // If load 1 is slow and load 2 answers first, `shown` becomes 2, and load 1 is then dropped
      // because 1 < 2. In the usual order load 2 finds `shown` at 1 and replaces it.
      const turn = ++loads.current.started;
      try {
        const found = await getTicket(id);
        // An answer that arrives after a newer one is ignored: it may lack the reply that was just sent.
        if (turn < loads.current.shown) return;
        loads.current.shown = turn;
        setTicket(found ?? 'missing');
      } catch (thrown) {
        // Nobody asked for a silent load, so its failure is not announced; the next interval tries
        // again.
        if (manner === 'silent') return;
        notifyFailure(thrown, 'Could not load the ticket');
        // Ends the spinner when there is no ticket to fall back on. A later silent load that
        // succeeds still replaces 'missing' with the ticket.
        setTicket((shown) => (shown === 'loading' ? 'missing' : shown));
      }
    },
    [id],
  );

  // `load` changes with the id, so another ticket gets a first load and a timer of its own, and
  // the old timer is cleared.
  useEffect(() => {
    void load('visible');
    const timer = setInterval(() => void load('silent'), REFRESH_MS);
    return () => clearInterval(timer);
  }, [load]);
  return { ticket, load };
}
