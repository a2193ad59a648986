import type { Endpoint } from './endpoint';
import { TICKET_ENDPOINTS } from './tickets';

/** Support tickets, usage events and version reports. Nobody reads the last two here, and anybody may send them. */
export const SUPPORT_ENDPOINTS: Endpoint[] = [
  ...TICKET_ENDPOINTS,
  { method: 'POST', path: '/api/analytics/collect', needs: 'anybody', run: () => ({ success: true }) },
  { method: 'POST', path: '/api/desktop/version', needs: 'anybody', run: () => ({ success: true }) },
];
