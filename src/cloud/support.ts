import { Refusal, record, text, type Endpoint } from './endpoint';
import { TICKET_ENDPOINTS } from './tickets';

/** Anybody may send usage events, and each is stored with its sender's id: unchecked, 64 KB would become 500 MB. */
const MOST_EVENTS = 100;
const LONGEST_CLIENT_ID = 100;

/** Support tickets, usage events and version reports. */
export const SUPPORT_ENDPOINTS: Endpoint[] = [
  ...TICKET_ENDPOINTS,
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
