/*
 * Lets whoever is signed in file support tickets, list and read them, and add replies. Listing,
 * reading, replying and counting all start from the same filter on account and staff member, so
 * people of one shop don't see each other's tickets. Both ways of writing check the length and the
 * number of texts before they insert anything. The automatic reply is never stored: it is put in
 * front of the stored ones whenever the replies are gathered.
 */
import { Refusal, text, type CloudCall, type Endpoint } from './endpoint';

/** The one reply that every ticket gets. */
const NOBODY_READS =
  "This is an automatic reply. The accounts of this shop are kept by TAVO's own service on this computer, so nobody " +
  'reads this ticket. For help, ask whoever set TAVO up for you.';

/**
 * In characters as JavaScript counts them. For a new ticket, subject and message count together.
 */
const LONGEST_TEXT = 20_000;
/** Of one person. */
const MOST_TEXTS = 500;

interface Ticket {
  id: number;
  type: string;
  subject: string;
  message: string;
  status: string;
  /**
   * Starts at 0 and turns to 1 when the ticket is first opened. A reply leaves it alone, since it
   * comes from the reader.
   */
  is_read: 0 | 1;
  created_at: number;
  updated_at: number;
}

interface Reply {
  id: number;
  message: string;
  created_at: number;
}

/** Support tickets, each for who filed it, and usage events and version reports, which anybody may send. */
export const SUPPORT_ENDPOINTS: Endpoint[] = [
  { method: 'GET', path: '/api/tickets', needs: 'signedIn', run: listTickets },
  { method: 'POST', path: '/api/tickets', needs: 'signedIn', run: fileTicket },
  { method: 'GET', path: '/api/tickets/:id', needs: 'signedIn', run: readTicket },
  { method: 'POST', path: '/api/tickets/:id/reply', needs: 'signedIn', run: addReply },
  { method: 'POST', path: '/api/analytics/collect', needs: 'anybody', run: () => ({ success: true }) },
  { method: 'POST', path: '/api/desktop/version', needs: 'anybody', run: () => ({ success: true }) },
];

/**
 * An owner's tickets have NULL as staff_id. `IS` matches NULL with NULL, where `=` would find none
 * of them.
 */
const OWN_TICKETS = 'SELECT * FROM tickets WHERE account_id = ? AND staff_id IS ?';
/**
 * In the order of the two placeholders in OWN_TICKETS, so these values must come before any
 * further ones of a query.
 */
const authorOf = ({ account, staffId }: CloudCall) => [account?.id, staffId ?? null];

function listTickets(call: CloudCall): unknown {
  // The id decides between tickets written to at the same millisecond, the newer one first.
  // Reading doesn't change updated_at, so it doesn't move a ticket up.
  const tickets = call.store
    .prepare<unknown[], Ticket>(`${OWN_TICKETS} ORDER BY updated_at DESC, id DESC`)
    .all(...authorOf(call));
  const data = tickets.map((ticket) => ({
    ...headOf(ticket),
    reply_count: repliesTo(call, ticket).length,
    has_new_reply: !ticket.is_read,
  }));
  return { success: true, data };
}

function fileTicket(call: CloudCall): unknown {
  const { store, now, body } = call;
  const [subject, message] = [text(body.subject), text(body.message)];
  if (!subject || !message) throw new Refusal(422, 'Please describe your request.');
  // A subject of 5,000 characters with a message of 16,000 makes 21,000 and is refused, though
  // each alone would pass.
  assertRoom(call, subject + message);
  const { lastInsertRowid } = store
    .prepare(
      'INSERT INTO tickets (account_id, staff_id, type, subject, message, created_at, updated_at) VALUES (?, ?, ?, ?, ?, ?, ?)',
    )
    .run(...authorOf(call), text(body.type) === 'feature' ? 'feature' : 'issue', subject, message, now, now);
  return { success: true, data: { id: Number(lastInsertRowid) } };
}

function readTicket(call: CloudCall): unknown {
  const ticket = ownTicket(call);
  if (!ticket.is_read) call.store.prepare('UPDATE tickets SET is_read = 1 WHERE id = ?').run(ticket.id);
  return { success: true, data: { ...headOf(ticket), message: ticket.message, replies: repliesTo(call, ticket) } };
}

function addReply(call: CloudCall): unknown {
  const { store, now, body } = call;
  // Comes first, so that a ticket of somebody else answers 404 whatever the message is.
  const { id } = ownTicket(call);
  const message = text(body.message);
  if (!message) throw new Refusal(422, 'Please type a reply.');
  assertRoom(call, message);
  // Both or neither: a reply stored without the new updated_at would leave its ticket at the old
  // place in the list.
  store.transaction(() => {
    store.prepare('INSERT INTO ticket_replies (ticket_id, message, created_at) VALUES (?, ?, ?)').run(id, message, now);
    store.prepare('UPDATE tickets SET updated_at = ? WHERE id = ?').run(now, id);
  })();
  return { success: true };
}

/** The accounts and books of all shops share the disk with what anybody writes here. */
function assertRoom(call: CloudCall, written: string): void {
  if (written.length > LONGEST_TEXT) throw new Refusal(422, 'That is too long. Shorten it, then send it again.');
  // The LEFT JOIN keeps tickets without replies, as one row each. Two such tickets and one with
  // four replies give 6.
  const count = call.store
    .prepare<unknown[], number>(
      `SELECT count(*) FROM (${OWN_TICKETS}) AS own LEFT JOIN ticket_replies ON ticket_id = own.id`,
    )
    .pluck()
    .get(...authorOf(call));
  // With 499 counted, one more is taken. From 500 on, everything is refused.
  if ((count ?? 0) >= MOST_TEXTS)
    throw new Refusal(422, 'You have written as much as can be kept here. Ask whoever set TAVO up for you.');
}

/**
 * Gives the same 404 for a ticket that doesn't exist and for one of somebody else, so the answer
 * doesn't tell which ids are in use. An id that is no number, such as "abc", becomes 0, and SQLite
 * numbers the tickets from 1.
 */
function ownTicket(call: CloudCall): Ticket {
  const ticket = call.store
    .prepare<unknown[], Ticket>(`${OWN_TICKETS} AND id = ?`)
    .get(...authorOf(call), Number(call.params.id) || 0);
  if (!ticket) throw new Refusal(404, 'There is no such ticket.');
  return ticket;
}

function repliesTo({ store }: CloudCall, ticket: Ticket): unknown[] {
  const own = store
    .prepare<[number], Reply>('SELECT id, message, created_at FROM ticket_replies WHERE ticket_id = ? ORDER BY id')
    .all(ticket.id);
  // The automatic reply bears the time of the ticket itself. Its id 0 can't clash with a stored
  // reply, as those start at 1.
  return [
    { id: 0, sender: 'admin', message: NOBODY_READS, created_at: timeOf(ticket.created_at) },
    ...own.map((reply) => ({ ...reply, sender: 'user', created_at: timeOf(reply.created_at) })),
  ];
}

/**
 * For the list and for a single ticket alike. It picks its fields one by one, as the rows also
 * hold account_id and staff_id, which stay out of the answer.
 */
const headOf = ({ id, type, subject, status, created_at, updated_at }: Ticket) => ({
  id,
  type,
  subject,
  status,
  created_at: timeOf(created_at),
  updated_at: timeOf(updated_at),
});

const timeOf = (ms: number): string => new Date(ms).toISOString();
