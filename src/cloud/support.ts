import { Refusal, record, text, type Endpoint } from './endpoint';

/** Anybody may send usage events, and each is stored with its sender's id: unchecked, 64 KB would become 500 MB. */
const MOST_EVENTS = 100;
const LONGEST_CLIENT_ID = 100;

/** Support tickets, usage events and version reports. */
export const SUPPORT_ENDPOINTS: Endpoint[] = [
  {
    method: 'POST',
    path: '/api/tickets',
    needsAccount: true,
    run({ store, now, body, account }) {
      const [type, subject, message] = [text(body.type), text(body.subject), text(body.message)];
      if (!subject || !message) throw new Refusal(422, 'Please describe your request.');
      const { lastInsertRowid } = store
        .prepare(
          'INSERT INTO tickets (account_id, type, subject, message, created_at, updated_at) VALUES (?, ?, ?, ?, ?, ?)',
        )
        .run(account?.id, type === 'feature' ? 'feature' : 'issue', subject, message, now, now);
      return { success: true, data: { id: Number(lastInsertRowid) } };
    },
  },
  {
    method: 'POST',
    path: '/api/analytics/collect',
    run({ store, now, body }) {
      const insert = store.prepare(
        'INSERT INTO usage_events (client_id, name, params, received_at) VALUES (?, ?, ?, ?)',
      );
      const events = Array.isArray(body.events) ? body.events.map(record) : [];
      const clientId = text(body.client_id);
      if (events.length > MOST_EVENTS || clientId.length > LONGEST_CLIENT_ID)
        throw new Refusal(413, 'That is too much at once.');
      store.transaction(() => {
        for (const { name, params } of events) insert.run(clientId, text(name), JSON.stringify(record(params)), now);
      })();
      return { success: true };
    },
  },
  { method: 'POST', path: '/api/desktop/version', run: () => ({ success: true }) },
];
