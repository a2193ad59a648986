/*
 * Sends a new ticket and picks its id out of the answer. The endpoints for filing and listing
 * share one path.
 */
import { isPlainObject } from '#shared/settings/merge';
import { acceptedResponseSchema, request, type ApiEndpoint } from '../account';

export interface NewTicket {
  type: 'issue' | 'feature';
  subject: string;
  message: string;
}

export const TICKET_ENDPOINTS = {
  list: { name: 'tickets.list', method: 'GET', path: '/api/tickets', requiresApiKey: true },
  create: { name: 'tickets.create', path: '/api/tickets', requiresApiKey: true },
} as const satisfies Record<string, ApiEndpoint>;

/** Files a ticket with the support team. Answers its id, if the service tells one. */
export async function createTicket({ type, subject, message }: NewTicket): Promise<string | number | undefined> {
  const { data } = await request(TICKET_ENDPOINTS.create, {
    json: { type, subject, message },
    schema: acceptedResponseSchema('Could not submit the ticket'),
  });
  // An answer without a usable id still means that the ticket was accepted, so undefined is no
  // sign of failure. A refusal throws in the request above.
  const id = isPlainObject(data) ? data.id : undefined;
  return typeof id === 'string' || typeof id === 'number' ? id : undefined;
}
